/*
 * Turns texture and image files into textures, and textures back into file content. Load handles
 * files that begin with a JSON header: it creates the texture from the header, then fills it with
 * raw texels or a decoded PNG. LoadImage handles plain images, which have no header, so the size
 * comes from the image and the sampling settings are fixed. Both share Decode, and both return
 * null if the requested type does not fit. The two format classes at the end connect file
 * extensions to these loaders.
 */
using Engine;
using Engine.Rendering;

[assembly: Feature(typeof(TextureFormat))]
[assembly: Feature(typeof(ImageFormat))]

namespace Engine.Rendering;

/// <summary>
/// Reads and writes texture files. 2D textures with four channels of 8 bits are stored as PNG, and their mip levels are
/// generated when they are loaded. Other textures are stored in their own format with all mip levels.
/// </summary>
static class TextureFile
{
    /// <summary>
    /// Write fills in every field, and Load starts from a new instance with the initial values
    /// below.
    /// </summary>
    [Stored]
    sealed class Header
    {
        public TextureDimension dimension = TextureDimension.Tex2D;
        public GraphicsFormat format;
        public int width;
        public int height;

        /// <summary>The depth of a 3D texture.</summary>
        public int depth = 1;
        public bool mips;
        public FilterMode filter = FilterMode.Bilinear;
        public TextureWrapMode wrap;
        public int anisotropy = 1;
        public float mipBias;
        /// <summary>
        /// Tells Load how to interpret the data after the header. The format alone cannot: a
        /// cubemap with four 8-bit channels is stored as raw texels, a 2D texture with the same
        /// format as PNG.
        /// </summary>
        public bool isPng;
    }

    public static Object? Load(string path, ReadOnlyMemory<byte> content, Type type)
    {
        var header = new Header();
        var data = JsonHeaderFile.Read(path, content, ref header);
        // Any dimension other than 3D or cube creates a 2D texture.
        PixelTexture texture = header.dimension switch
        {
            TextureDimension.Tex3D => new Texture3D(header.width, header.height, header.depth, header.format, header.mips),
            TextureDimension.Cube => new Cubemap(header.width, header.format, header.mips),
            _ => new Texture2D(header.width, header.height, header.format, header.mips),
        };
        if (!type.IsInstanceOfType(texture))
            return null;
        (texture.filterMode, texture.wrapMode, texture.anisoLevel) = (header.filter, header.wrap, header.anisotropy);
        texture.mipMapBias = header.mipBias;
        // Raw data holds the texels of all levels, as Write stores them. A PNG must match the
        // header exactly: a 256 by 128 image under a 256 by 256 header throws, and so does data
        // for which GetSize returns null.
        if (!header.isPng)
            texture.SetLoadedData(data.Span);
        else if (ImageFile.GetSize(data.Span) == (header.width, header.height))
            Decode(path, data, texture);
        else
            throw new InvalidDataException($"Cannot read {path}: the image does not have the size that the header specifies.");
        return texture;
    }

    /// <summary>Loads an image file as an sRGB texture that repeats and has mip levels.</summary>
    public static Object? LoadImage(string path, ReadOnlyMemory<byte> content, Type type)
    {
        // The type is tested before the image is examined. A request for a base type of Texture2D
        // also passes.
        if (!type.IsAssignableFrom(typeof(Texture2D)) || ImageFile.GetSize(content.Span) is not var (width, height))
            return null;
        var texture = new Texture2D(width, height, GraphicsFormat.R8G8B8A8_SRGB, mipChain: true)
        {
            filterMode = FilterMode.Trilinear,
        };
        Decode(path, content, texture);
        return texture;
    }

    /// <summary>
    /// The file is passed as memory because a lambda cannot capture a span. Incomplete data does
    /// not throw: the texture is marked as damaged, an error is logged, and the callers still
    /// return the texture.
    /// </summary>
    static void Decode(string path, ReadOnlyMemory<byte> file, PixelTexture texture) =>
        texture.SetLoadedData(texels =>
        {
            ImageFile.TryDecode(file.Span, texels, out bool isComplete);
            if (isComplete)
                return;
            texture.isDamaged = true;
            Debug.LogError($"The image file {path} is damaged.");
        });

    public static byte[] Write(PixelTexture texture)
    {
        // The "or" belongs to the pattern, so both formats also require a Texture2D.
        bool isPng =
            texture is Texture2D && texture.graphicsFormat is GraphicsFormat.R8G8B8A8_SRGB or GraphicsFormat.R8G8B8A8_UNorm;
        var header = new Header
        {
            dimension = texture.dimension,
            format = texture.graphicsFormat,
            width = texture.width,
            height = texture.height,
            depth = (texture as Texture3D)?.depth ?? 1,
            mips = texture.mipmapCount > 1,
            filter = texture.filterMode,
            wrap = texture.wrapMode,
            anisotropy = texture.anisoLevel,
            mipBias = texture.mipMapBias,
            isPng = isPng,
        };
        // A PNG receives only level 0, while raw data includes all levels.
        return JsonHeaderFile.Write(
            header,
            isPng ? ImageFile.EncodePng(texture.width, texture.height, texture.GetTexels(0).ToArray()) : texture.AllTexels
        );
    }
}

sealed class TextureFormat : IAssetFormat
{
    public string[] Extensions => [".texture"];

    public Object? Load(string path, ReadOnlyMemory<byte> content, Type type) => TextureFile.Load(path, content, type);
}

/// <summary>
/// Unlike a .texture file, an image cannot choose its own filter, wrap mode or format.
/// </summary>
sealed class ImageFormat : IAssetFormat
{
    public string[] Extensions => [".png", ".jpg", ".jpeg"];

    public Object? Load(string path, ReadOnlyMemory<byte> content, Type type) => TextureFile.LoadImage(path, content, type);
}
