using System.Text.Json.Nodes;
using QSDK;
using SkiaSharp;

namespace Sdk.Desktop;

/// <summary>What the services do with picture files.</summary>
static class Pictures
{
    /// <summary>What answers say of a picture. Whatever is none is refused.</summary>
    public static JsonObject Describe(string path)
    {
        if (!File.Exists(path))
            throw new Refusal(ErrorCode.MediaUploadImageNotFound, $"There is no file {path}.");
        using FileStream file = File.OpenRead(path);
        using SKCodec codec =
            SKCodec.Create(file) ?? throw new Refusal(ErrorCode.MediaUploadImageFormatNotSupported, $"{path} is no picture.");
        var (width, height) = (codec.Info.Width, codec.Info.Height);
        // Phones store photos as they were held. These are to be turned by a quarter.
        if (codec.EncodedOrigin >= SKEncodedOrigin.LeftTop)
            (width, height) = (height, width);
        string format = codec.EncodedFormat.ToString().ToLowerInvariant();
        return new()
        {
            ["imageUri"] = new Uri(Path.GetFullPath(path)).AbsoluteUri,
            ["imagePath"] = path,
            ["imageWidth"] = width,
            ["imageHeight"] = height,
            ["mime"] = "image/" + format,
            ["format"] = format,
            ["fileSize"] = new FileInfo(path).Length,
        };
    }

    /// <summary>Cuts the middle out, in the shape of a rectangle with these sides.</summary>
    public static void Cut(string path, int x, int y, string target)
    {
        using SKImage picture = Read(path);
        double scale = Math.Min(picture.Width / (double)x, picture.Height / (double)y);
        int width = Math.Max((int)(x * scale), 1),
            height = Math.Max((int)(y * scale), 1);
        var part = SKRectI.Create((picture.Width - width) / 2, (picture.Height - height) / 2, width, height);
        Draw(picture, part, part.Size, target);
    }

    /// <summary>Makes it fit into a rectangle. It never grows.</summary>
    public static void Shrink(string path, int width, int height, string target)
    {
        using SKImage picture = Read(path);
        double scale = Math.Min(1.0, Math.Min(width / (double)picture.Width, height / (double)picture.Height));
        var size = new SKSizeI(Math.Max((int)(picture.Width * scale), 1), Math.Max((int)(picture.Height * scale), 1));
        Draw(picture, picture.Info.Rect, size, target);
    }

    /// <summary>The picture as it is seen, turned as its file says.</summary>
    static SKImage Read(string path) =>
        SKImage.FromEncodedData(path) ?? throw new Refusal(ErrorCode.MediaUploadImageFormatNotSupported, $"{path} is damaged.");

    static void Draw(SKImage picture, SKRectI part, SKSizeI size, string target)
    {
        using var surface = SKSurface.Create(new SKImageInfo(size.Width, size.Height));
        surface.Canvas.DrawImage(picture, part, SKRect.Create(size), new SKSamplingOptions(SKCubicResampler.Mitchell));
        using SKImage drawn = surface.Snapshot();
        using SKData data = drawn.Encode(SKEncodedImageFormat.Png, 100);
        using FileStream file = File.Create(target);
        data.SaveTo(file);
    }
}
