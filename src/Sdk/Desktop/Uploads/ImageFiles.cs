using System.Text.Json.Nodes;
using QSDK;
using SkiaSharp;

namespace Sdk.Desktop;

/// <summary>Reads, crops and scales image files.</summary>
static class ImageFiles
{
    /// <summary>
    /// Returns the properties of an image file as JSON. Throws a <see cref="RequestException"/> if the file does not exist or
    /// is not a supported image.
    /// </summary>
    public static JsonObject Describe(string path)
    {
        if (!File.Exists(path))
            throw new RequestException(ErrorCode.MediaUploadImageNotFound, $"The file {path} does not exist.");
        using FileStream file = File.OpenRead(path);
        using SKCodec codec =
            SKCodec.Create(file)
            ?? throw new RequestException(ErrorCode.MediaUploadImageFormatNotSupported, $"{path} is not a supported image.");
        var (width, height) = (codec.Info.Width, codec.Info.Height);
        // Photos may be stored sideways, with the rotation as metadata.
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

    /// <summary>Crops an image to its center with the given aspect ratio, and saves it as a PNG file.</summary>
    public static void Crop(string path, int x, int y, string target)
    {
        using SKImage image = Read(path);
        double scale = Math.Min(image.Width / (double)x, image.Height / (double)y);
        int width = Math.Max((int)(x * scale), 1),
            height = Math.Max((int)(y * scale), 1);
        var area = SKRectI.Create((image.Width - width) / 2, (image.Height - height) / 2, width, height);
        SaveScaled(image, area, area.Size, target);
    }

    /// <summary>
    /// Scales an image down to fit into a rectangle, and saves it as a PNG file. Smaller images are not enlarged.
    /// </summary>
    public static void Shrink(string path, int width, int height, string target)
    {
        using SKImage image = Read(path);
        double scale = Math.Min(1.0, Math.Min(width / (double)image.Width, height / (double)image.Height));
        var size = new SKSizeI(Math.Max((int)(image.Width * scale), 1), Math.Max((int)(image.Height * scale), 1));
        SaveScaled(image, image.Info.Rect, size, target);
    }

    /// <summary>Reads an image and applies the rotation in its metadata.</summary>
    static SKImage Read(string path) =>
        SKImage.FromEncodedData(path)
        ?? throw new RequestException(ErrorCode.MediaUploadImageFormatNotSupported, $"{path} is damaged.");

    static void SaveScaled(SKImage image, SKRectI area, SKSizeI size, string target)
    {
        using var surface = SKSurface.Create(new SKImageInfo(size.Width, size.Height));
        surface.Canvas.DrawImage(image, area, SKRect.Create(size), new SKSamplingOptions(SKCubicResampler.Mitchell));
        using SKImage scaledImage = surface.Snapshot();
        using SKData data = scaledImage.Encode(SKEncodedImageFormat.Png, 100);
        using FileStream file = File.Create(target);
        data.SaveTo(file);
    }
}
