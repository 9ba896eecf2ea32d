using Engine.Rendering;

namespace Engine;

/// <summary>A picture whose texels the program writes.</summary>
[ScriptApi]
public sealed class Texture2D : PixelTexture
{
    public Texture2D(int width, int height, GraphicsFormat format = GraphicsFormat.R8G8B8A8_SRGB, bool mipChain = false)
        : base(TextureDimension.Tex2D, width, height, 1, format, mipChain ? TextureStorage.FullMipCount(width, height) : 1) { }

    public static Texture2D whiteTexture => DefaultTextures.White;
    public static Texture2D blackTexture => DefaultTextures.Black;
    public static Texture2D grayTexture => DefaultTextures.Gray;

    /// <summary>A normal map without bumps.</summary>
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

    /// <summary>Replaces the texels of one level, row by row from the bottom.</summary>
    public void SetPixels(Color[] colors, int mip = 0) => SetPixels(colors, mip, slice: 0);

    /// <summary>Replaces the texels of one level by bytes in the texture's own format.</summary>
    public void LoadRawTextureData(byte[] data, int mip = 0) => SetRaw(data, mip, slice: 0);

    public void LoadRawTextureData(ReadOnlySpan<byte> data, int mip = 0) => SetRaw(data, mip, slice: 0);

    /// <summary>
    /// Replaces a part of the largest level by bytes in the texture's own format, here and on the device. What is not written is not
    /// sent either, so that a texture can be filled bit by bit.
    /// </summary>
    [NoVAzaviz]
    public void WriteRawTextureData(RectInt part, ReadOnlySpan<byte> data) => SetPart(part, data);

    public byte[] GetRawTextureData(int mip = 0) => Texels(mip).ToArray();

    /// <summary>
    /// Replaces size and texels by those of a picture file (PNG, JPEG and others) and brings them to the device; false,
    /// and nothing changes, when the bytes are no picture, or one that is too large to be shown.
    /// </summary>
    public bool LoadImage(byte[] file)
    {
        // A file of some bytes that a stranger has sent can ask for gigabytes.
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
    /// Copies a part of <see cref="RenderTexture.active"/> into this texture's pixels; waits for the device. What would lie outside of
    /// either is left out. The result reaches the device's copy with the next <see cref="PixelTexture.Apply"/>.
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

    /// <summary>What there is on both sides of a length to be copied.</summary>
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
            : throw new ArgumentOutOfRangeException($"{this}: no texel ({x}, {y}) in {width}x{height}");
}
