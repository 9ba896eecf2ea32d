using System.Globalization;
using System.Text.Json;
using Microsoft.Win32.SafeHandles;

namespace Engine.Video;

/// <summary>The properties of a video clip.</summary>
/// <param name="Rate">The number of frames per second.</param>
/// <param name="HasSound">Whether the clip contains sound.</param>
/// <param name="Matrix">The name of the color matrix by which RGB was converted to brightness and color differences.</param>
sealed record ClipInfo(int Width, int Height, double Length, double Rate, bool HasSound, string Matrix)
{
    static readonly string[] probeArguments =
    [
        "-show_entries",
        "stream=codec_type,width,height,sample_aspect_ratio,avg_frame_rate,color_space:stream_side_data=rotation:format=duration",
        "-of",
        "json",
    ];

    /// <summary>Reads the properties with ffprobe. If the clip cannot be read, logs an error and returns null.</summary>
    public static ClipInfo? Read(string name, SafeFileHandle file)
    {
        using var decoder = Decoder.Start("ffprobe", probeArguments, file, []);
        if (decoder is null)
            return null;
        try
        {
            using var result = JsonDocument.Parse(decoder.Output);
            if (Parse(result.RootElement) is { } info)
                return info;
        }
        catch (JsonException) { }
        Debug.LogError($"{name} cannot be shown: {decoder.ErrorMessage ?? "it contains no video"}");
        return null;
    }

    static ClipInfo? Parse(JsonElement result)
    {
        if (!result.TryGetProperty("streams", out JsonElement streamArray))
            return null;
        var streams = streamArray.EnumerateArray().ToList();
        JsonElement videoStream = streams.Find(stream => GetText(stream, "codec_type") == "video");
        if (videoStream.ValueKind == JsonValueKind.Undefined)
            return null;
        double frameRate = ParseFraction(GetText(videoStream, "avg_frame_rate"), '/');
        int width = videoStream.GetProperty("width").GetInt32(),
            height = videoStream.GetProperty("height").GetInt32();
        // Old cameras have pixels that are not square.
        if (ParseFraction(GetText(videoStream, "sample_aspect_ratio"), ':') is > 0.1 and < 10.0 and var pixelAspect)
            width = (int)Math.Round(width * pixelAspect);
        if (IsRotated(videoStream))
            (width, height) = (height, width);
        if (width is < 1 or > 8192 || height is < 1 or > 8192)
            return null;
        return new(
            width,
            height,
            result.TryGetProperty("format", out JsonElement format) ? ParseNumber(GetText(format, "duration")) : 0.0,
            frameRate is >= 1.0 and <= 240.0 ? frameRate : 30.0,
            streams.Exists(stream => GetText(stream, "codec_type") == "audio"),
            GetText(videoStream, "color_space")
        );
    }

    /// <summary>
    /// Returns whether the video must be rotated by 90 degrees. Phones store the rotation of an upright video as metadata, which
    /// the decoder applies.
    /// </summary>
    static bool IsRotated(JsonElement videoStream) =>
        videoStream.TryGetProperty("side_data_list", out JsonElement sideData)
        && sideData
            .EnumerateArray()
            .Any(entry =>
                entry.TryGetProperty("rotation", out JsonElement rotation) && Math.Abs(rotation.GetDouble()) is 90.0 or 270.0
            );

    /// <summary>Parses a fraction. Returns 0 if the text is invalid.</summary>
    static double ParseFraction(string text, char separator) =>
        text.Split(separator) is [var numerator, var denominator] && ParseNumber(denominator) > 0.0
            ? ParseNumber(numerator) / ParseNumber(denominator)
            : 0.0;

    static string GetText(JsonElement element, string name) =>
        element.TryGetProperty(name, out JsonElement value) && value.ValueKind == JsonValueKind.String ? value.GetString()! : "";

    static double ParseNumber(string text) =>
        double.TryParse(text, CultureInfo.InvariantCulture, out double number) ? number : 0.0;
}
