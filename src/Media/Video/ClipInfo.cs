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
    static readonly string[] question =
    [
        "-show_entries",
        "stream=codec_type,width,height,sample_aspect_ratio,avg_frame_rate,color_space:stream_side_data=rotation:format=duration",
        "-of",
        "json",
    ];

    /// <summary>Reads the properties with ffprobe. If the clip cannot be read, logs an error and returns null.</summary>
    public static ClipInfo? Read(string name, SafeFileHandle file)
    {
        using var decoder = Decoder.Start("ffprobe", question, file, []);
        if (decoder is null)
            return null;
        try
        {
            using var answer = JsonDocument.Parse(decoder.Output);
            if (Parse(answer.RootElement) is { } info)
                return info;
        }
        catch (JsonException) { }
        Debug.LogError($"{name} cannot be shown: {decoder.Complaint ?? "it contains no video"}");
        return null;
    }

    static ClipInfo? Parse(JsonElement answer)
    {
        if (!answer.TryGetProperty("streams", out JsonElement found))
            return null;
        var streams = found.EnumerateArray().ToList();
        JsonElement pictures = streams.Find(stream => Text(stream, "codec_type") == "video");
        if (pictures.ValueKind == JsonValueKind.Undefined)
            return null;
        double perSecond = Fraction(Text(pictures, "avg_frame_rate"), '/');
        int width = pictures.GetProperty("width").GetInt32(),
            height = pictures.GetProperty("height").GetInt32();
        // Old cameras have pixels that are not square.
        if (Fraction(Text(pictures, "sample_aspect_ratio"), ':') is > 0.1 and < 10.0 and var breadth)
            width = (int)Math.Round(width * breadth);
        if (IsOnItsSide(pictures))
            (width, height) = (height, width);
        if (width is < 1 or > 8192 || height is < 1 or > 8192)
            return null;
        return new(
            width,
            height,
            answer.TryGetProperty("format", out JsonElement format) ? Number(Text(format, "duration")) : 0.0,
            perSecond is >= 1.0 and <= 240.0 ? perSecond : 30.0,
            streams.Exists(stream => Text(stream, "codec_type") == "audio"),
            Text(pictures, "color_space")
        );
    }

    /// <summary>
    /// Returns whether the video must be rotated by 90 degrees. Phones store the rotation of an upright video as metadata, which
    /// the decoder applies.
    /// </summary>
    static bool IsOnItsSide(JsonElement pictures) =>
        pictures.TryGetProperty("side_data_list", out JsonElement notes)
        && notes
            .EnumerateArray()
            .Any(note => note.TryGetProperty("rotation", out JsonElement turn) && Math.Abs(turn.GetDouble()) is 90.0 or 270.0);

    /// <summary>Parses a fraction. Returns 0 if the text is invalid.</summary>
    static double Fraction(string text, char between) =>
        text.Split(between) is [var above, var below] && Number(below) > 0.0 ? Number(above) / Number(below) : 0.0;

    static string Text(JsonElement from, string name) =>
        from.TryGetProperty(name, out JsonElement value) && value.ValueKind == JsonValueKind.String ? value.GetString()! : "";

    static double Number(string text) => double.TryParse(text, CultureInfo.InvariantCulture, out double number) ? number : 0.0;
}
