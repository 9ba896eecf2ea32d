using Engine.Rendering;

namespace Engine;

/// <summary>A 2D texture whose texels can be read and set.</summary>
[ScriptApi]
public sealed class Texture2D : PixelTexture
{
    public Texture2D(int width, int height, GraphicsFormat format = GraphicsFormat.R8G8B8A8_SRGB, bool mipChain = false)
        : base(TextureDimension.Tex2D, width, height, 1, format, mipChain ? TextureStorage.GetFullMipCount(width, height) : 1) { }

    public static Texture2D whiteTexture => DefaultTextures.White;
    public static Texture2D blackTexture => DefaultTextures.Black;
    public static Texture2D grayTexture => DefaultTextures.Gray;

    /// <summary>Gets a normal map of a flat surface.</summary>
    public static Texture2D normalTexture => DefaultTextures.Normal;

    public Color GetPixel(int x, int y)
    {
        var codec = PixelCodec.For(graphicsFormat);
        return codec.Read(GetTexels(0)[(GetIndex(x, y) * codec.TexelSize)..]);
    }

    public void SetPixel(int x, int y, Color color)
    {
        var codec = PixelCodec.For(graphicsFormat);
        codec.Write(GetTexels(0)[(GetIndex(x, y) * codec.TexelSize)..], color);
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
    public void LoadRawTextureData(byte[] data, int mip = 0) => SetRawData(data, mip, slice: 0);

    public void LoadRawTextureData(ReadOnlySpan<byte> data, int mip = 0) => SetRawData(data, mip, slice: 0);

    /// <summary>
    /// Sets a region of the largest mip level in the texture's own format, in main memory and on the GPU. Only this region is
    /// uploaded, so a texture can be filled step by step.
    /// </summary>
    [NoVAzaviz]
    public void WriteRawTextureData(RectInt region, ReadOnlySpan<byte> data) => SetRegion(region, data);

    public byte[] GetRawTextureData(int mip = 0) => GetTexels(mip).ToArray();

    /// <summary>
    /// Loads an image file (PNG, JPEG and other formats), which replaces the size and content of the texture, and uploads it.
    /// Returns false without any change if the image is damaged or too large, or its format is not supported. If only the end
    /// of the image is missing, the part that exists is loaded.
    /// </summary>
    public bool LoadImage(byte[] file)
    {
        // Limit the size, because a small file from another user can claim to need gigabytes.
        const long MaxTexels = 8192 * 8192;
        if (ImageFile.GetSize(file) is not var (width, height))
            return false;
        if (Math.Max(width, height) > DeviceLimits.MaxTextureSize || (long)width * height > MaxTexels)
            return false;
        if (ImageFile.Decode(file) is not { } image)
            return false;
        GraphicsFormat format = graphicsFormat is GraphicsFormat.R8G8B8A8_UNorm ? graphicsFormat : GraphicsFormat.R8G8B8A8_SRGB;
        int mips = mipmapCount > 1 ? TextureStorage.GetFullMipCount(image.Width, image.Height) : 1;
        Reset(image.Width, image.Height, 1, format, mips);
        SetRawData(image.Texels, 0, 0);
        Apply();
        return true;
    }

    /// <summary>
    /// Copies a region of <see cref="RenderTexture.active"/> to this texture. Waits until the GPU has finished. The region is
    /// cropped to both textures. Call <see cref="PixelTexture.Apply"/> to upload the result.
    /// </summary>
    public void ReadPixels(Rect source, int destinationX = 0, int destinationY = 0)
    {
        RenderTexture sourceTexture = RenderTexture.active ?? Device.Screen;
        var (x, targetX, w) = GetCommonSection((int)source.x, sourceTexture.width, destinationX, width, (int)source.width);
        var (y, targetY, h) = GetCommonSection((int)source.y, sourceTexture.height, destinationY, height, (int)source.height);
        if (w == 0 || h == 0)
            return;
        int texelSize = FormatInfo.Get(graphicsFormat).BlockBytes;
        var texels = new byte[w * h * texelSize];
        TextureStorage.Read(sourceTexture.Use(), graphicsFormat, 0, (x, y, 0), (w, h, 1), texels);
        for (int row = 0; row < h; row++)
            texels
                .AsSpan(row * w * texelSize, w * texelSize)
                .CopyTo(GetTexels(0)[(GetIndex(targetX, targetY + row) * texelSize)..]);
    }

    /// <summary>Returns the section of a length that exists in both textures.</summary>
    static (int From, int To, int Length) GetCommonSection(int from, int fromSize, int to, int toSize, int length)
    {
        long skipped = Math.Max(0, -Math.Min((long)from, to));
        long end = Math.Min(length, Math.Min((long)fromSize - from, (long)toSize - to));
        return ((int)(from + skipped), (int)(to + skipped), (int)Math.Max(end - skipped, 0));
    }

    public byte[] EncodeToPNG() => ImageFile.EncodePng(width, height, GetPixels());

    int GetIndex(int x, int y) =>
        (uint)x < (uint)width && (uint)y < (uint)height
            ? y * width + x
            : throw new ArgumentOutOfRangeException(
                $"{this}: The texel ({x}, {y}) is outside of the texture, whose size is {width} x {height}."
            );
}
