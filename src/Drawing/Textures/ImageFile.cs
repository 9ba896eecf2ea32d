using SkiaSharp;

namespace Engine.Rendering;

/// <summary>
/// Decodes and encodes image files. The rows are flipped, because files start with the top row and textures with the bottom row.
/// </summary>
static class ImageFile
{
    public sealed record Image(int Width, int Height, byte[] Texels);

    /// <summary>
    /// The options for fast compression, because the game is blocked while it saves an image. This takes a sixth of the time
    /// that the default options take, and the files are only slightly larger.
    /// </summary>
    static readonly SKPngEncoderOptions fastOptions = new(SKPngEncoderFilterFlags.Up, 1);

    /// <summary>
    /// Decodes an image to RGBA with 8 bits per channel and without premultiplied alpha. Returns null if the image is damaged
    /// or its format is not supported. If only the end of the image is missing, returns the part that exists.
    /// </summary>
    public static Image? Decode(ReadOnlySpan<byte> file)
    {
        if (GetSize(file) is not var (width, height))
            return null;
        var texels = new byte[width * height * 4];
        return TryDecode(file, texels, out _) ? new(width, height, texels) : null;
    }

    /// <summary>
    /// Decodes an image into existing memory, on any thread. Returns false if the image is damaged, but true if only its end is
    /// missing.
    /// </summary>
    /// <param name="isComplete">False if the image is damaged or its end is missing.</param>
    public static unsafe bool TryDecode(ReadOnlySpan<byte> file, Span<byte> texels, out bool isComplete)
    {
        SKImageInfo info;
        SKCodecResult result;
        fixed (byte* bytes = file)
        {
            using var data = SKData.Create((nint)bytes, file.Length);
            using var codec = SKCodec.Create(data);
            info = new(codec.Info.Width, codec.Info.Height, SKColorType.Rgba8888, SKAlphaType.Unpremul);
            texels = texels[..info.BytesSize];
            fixed (byte* pixels = texels)
                result = codec.GetPixels(info, (nint)pixels);
        }
        isComplete = result is SKCodecResult.Success;
        if (!isComplete && result is not SKCodecResult.IncompleteInput)
            return false;
        Flip(texels, info.RowBytes);
        return true;
    }

    /// <summary>Returns the size of an image, or null if the format is not supported.</summary>
    public static unsafe (int Width, int Height)? GetSize(ReadOnlySpan<byte> file)
    {
        fixed (byte* bytes = file)
        {
            using var data = SKData.Create((nint)bytes, file.Length);
            using var codec = SKCodec.Create(data);
            return codec is null ? null : (codec.Info.Width, codec.Info.Height);
        }
    }

    public static byte[] EncodePng(int width, int height, Color[] colors)
    {
        var rows = new byte[width * height * 4];
        for (int i = 0; i < colors.Length; i++)
            BitConverter.TryWriteBytes(rows.AsSpan(i * 4), colors[i].ToRgba32());
        return EncodePng(width, height, rows);
    }

    /// <param name="texels">
    /// The texels as RGBA with 8 bits per channel, starting with the bottom row. The method reverses the order of the rows in
    /// place.
    /// </param>
    public static unsafe byte[] EncodePng(int width, int height, byte[] texels)
    {
        Flip(texels, width * 4);
        var info = new SKImageInfo(width, height, SKColorType.Rgba8888, SKAlphaType.Unpremul);
        fixed (byte* pixels = texels)
        {
            using var pixmap = new SKPixmap(info, (nint)pixels);
            using var data = pixmap.Encode(fastOptions);
            return data!.ToArray();
        }
    }

    static void Flip(Span<byte> rows, int rowBytes)
    {
        int height = rows.Length / rowBytes;
        Span<byte> savedRow = new byte[rowBytes];
        for (int y = 0; y < height / 2; y++)
        {
            var top = rows.Slice(y * rowBytes, rowBytes);
            var bottom = rows.Slice((height - 1 - y) * rowBytes, rowBytes);
            top.CopyTo(savedRow);
            bottom.CopyTo(top);
            savedRow.CopyTo(bottom);
        }
    }
}
