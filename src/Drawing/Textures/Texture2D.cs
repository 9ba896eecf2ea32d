using Engine.Rendering;

namespace Engine;

/// <summary>A 2D texture whose texels can be read and set.</summary>
[ScriptApi]
public sealed class Texture2D : PixelTexture
{
    public Texture2D(int width, int height, GraphicsFormat format = GraphicsFormat.R8G8B8A8_SRGB, bool mipChain = false)
        : base(TextureDimension.Tex2D, width, height, 1, format, mipChain ? TextureStorage.FullMipCount(width, height) : 1) { }

    public static Texture2D whiteTexture => DefaultTextures.White;
    public static Texture2D blackTexture => DefaultTextures.Black;
    public static Texture2D grayTexture => DefaultTextures.Gray;

    /// <summary>Gets a normal map of a flat surface.</summary>
    public static Texture2D normalTexture => DefaultTextures.Normal;

    public Color GetPixel(int x, int y)
    {
        var codec = PixelCodec.Of(graphicsFormat);
        return codec.Read(Texels(0)[(At(x, y) * codec.Bytes)..]);
    }

    public void SetPixel(int x, int y, Color color)
    {
        var codec = PixelCodec.Of(graphicsFormat);
        codec.Write(Texels(0)[(At(x, y) * codec.Bytes)..], color);
    }

    public Color[] GetPixels(int mip = 0)
    {
        var colors = new Color[WidthAt(mip) * HeightAt(mip)];
        GetPixels(colors, mip, slice: 0);
        return colors;
    }

    /// <summary>Sets the texels of a mip level, row by row from the bottom.</summary>
    public void SetPixels(Color[] colors, int mip = 0) => SetPixels(colors, mip, slice: 0);

    /// <summary>Sets the texels of a mip level in the texture's own format.</summary>
    public void LoadRawTextureData(byte[] data, int mip = 0) => SetRaw(data, mip, slice: 0);

    public void LoadRawTextureData(ReadOnlySpan<byte> data, int mip = 0) => SetRaw(data, mip, slice: 0);

    /// <summary>
    /// Sets a region of the largest mip level in the texture's own format, in main memory and on the GPU. Only this region is
    /// uploaded, so a texture can be filled step by step.
    /// </summary>
    [NoVAzaviz]
    public void WriteRawTextureData(RectInt part, ReadOnlySpan<byte> data) => SetPart(part, data);

    public byte[] GetRawTextureData(int mip = 0) => Texels(mip).ToArray();

    /// <summary>
    /// Loads an image file (PNG, JPEG and other formats), which replaces the size and content of the texture, and uploads it.
    /// Returns false without any change if the format is not supported or the image is too large.
    /// </summary>
    public bool LoadImage(byte[] file)
    {
        // Limit the size, because a small file from another user can claim to need gigabytes.
        const long MostTexels = 8192 * 8192;
        if (PictureFile.SizeOf(file) is not var (width, height))
            return false;
        if (Math.Max(width, height) > DeviceLimits.MaxTextureSize || (long)width * height > MostTexels)
            return false;
        if (PictureFile.Decode(file) is not { } picture)
            return false;
        GraphicsFormat format = graphicsFormat is GraphicsFormat.R8G8B8A8_UNorm ? graphicsFormat : GraphicsFormat.R8G8B8A8_SRGB;
        int mips = mipmapCount > 1 ? TextureStorage.FullMipCount(picture.Width, picture.Height) : 1;
        Reset(picture.Width, picture.Height, 1, format, mips);
        SetRaw(picture.Texels, 0, 0);
        Apply();
        return true;
    }

    /// <summary>
    /// Copies a region of <see cref="RenderTexture.active"/> to this texture. Waits until the GPU has finished. The region is
    /// cropped to both textures. Call <see cref="PixelTexture.Apply"/> to upload the result.
    /// </summary>
    public void ReadPixels(Rect source, int destinationX = 0, int destinationY = 0)
    {
        RenderTexture from = RenderTexture.active ?? Device.Screen;
        var (x, toX, w) = Common((int)source.x, from.width, destinationX, width, (int)source.width);
        var (y, toY, h) = Common((int)source.y, from.height, destinationY, height, (int)source.height);
        if (w == 0 || h == 0)
            return;
        int bytes = FormatInfo.Of(graphicsFormat).BlockBytes;
        var read = new byte[w * h * bytes];
        TextureStorage.Read(from.Use(), graphicsFormat, 0, (x, y, 0), (w, h, 1), read);
        for (int row = 0; row < h; row++)
            read.AsSpan(row * w * bytes, w * bytes).CopyTo(Texels(0)[(At(toX, toY + row) * bytes)..]);
    }

    /// <summary>Returns the section of a length that exists in both textures.</summary>
    static (int From, int To, int Length) Common(int from, int fromSize, int to, int toSize, int length)
    {
        long before = Math.Max(0, -Math.Min((long)from, to));
        long end = Math.Min(length, Math.Min((long)fromSize - from, (long)toSize - to));
        return ((int)(from + before), (int)(to + before), (int)Math.Max(end - before, 0));
    }

    public byte[] EncodeToPNG() => PictureFile.EncodePng(width, height, GetPixels());

    int At(int x, int y) =>
        (uint)x < (uint)width && (uint)y < (uint)height
            ? y * width + x
            : throw new ArgumentOutOfRangeException(
                $"{this}: The texel ({x}, {y}) is outside of the texture, whose size is {width} x {height}."
            );
}
