namespace Engine.Rendering;

/// <summary>Single-color textures that shaders read if no texture is set. They are created on first use.</summary>
static class DefaultTextures
{
    static readonly Dictionary<(TextureDimension, bool, bool, string), RenderTexture> texturesBySampler = [];
    static readonly Dictionary<(TextureSignature, string), RenderTexture> texturesBySignature = [];
    static Texture2D? white,
        black,
        gray,
        normal,
        clear,
        colors,
        values;

    public static Texture2D White => GetSinglePixel(ref white, Color.white);
    public static Texture2D Black => GetSinglePixel(ref black, Color.black);
    public static Texture2D Gray => GetSinglePixel(ref gray, Color.gray);
    public static Texture2D Clear => GetSinglePixel(ref clear, Color.clear);
    public static Texture2D Normal => GetMipmapped(ref normal, new(0.5f, 0.5f, 1f), GraphicsFormat.R8G8B8A8_UNorm);

    /// <summary>Returns the texture with a name that shaders can declare as a default, or null.</summary>
    public static Texture? FindByName(string name) =>
        name switch
        {
            "white" => White,
            "black" => Black,
            "gray" => Gray,
            "normal" => Normal,
            "clear" => Clear,
            "colors" => GetMipmapped(ref colors, Color.white, GraphicsFormat.R8G8B8A8_SRGB),
            "values" => GetMipmapped(ref values, Color.white, GraphicsFormat.R8G8B8A8_UNorm),
            _ => null,
        };

    /// <summary>
    /// Returns a texture that matches a sampler type. Its color is that of the default "white", "gray" or "clear", and black
    /// for all other names. Samplers with comparison get the maximum depth.
    /// </summary>
    public static Texture GetForSampler(TextureDimension dimension, bool isInteger, bool hasComparison, string name)
    {
        if (texturesBySampler.TryGetValue((dimension, isInteger, hasComparison, name), out var texture) && texture.Exists())
            return texture;
        GraphicsFormat format =
            hasComparison ? GraphicsFormat.D16_UNorm
            : isInteger ? GraphicsFormat.R8G8B8A8_UInt
            : GraphicsFormat.R8G8B8A8_UNorm;
        texture = Create(new(1, 1, format, 0) { dimension = dimension }, name);
        return texturesBySampler[(dimension, isInteger, hasComparison, name)] = texture;
    }

    /// <summary>
    /// Returns a single-color texture with the same format as another texture, so that the driver does not have to compile
    /// shaders again. For compressed formats, returns <see cref="White"/>.
    /// </summary>
    public static Texture GetWithFormatOf(Texture other, string name)
    {
        TextureSignature signature = other.Signature;
        // A compressed texture cannot be filled by rendering.
        if (FormatInfo.Get(signature.Format).IsCompressed)
            return White;
        if (texturesBySignature.TryGetValue((signature, name), out var texture) && texture.Exists())
            return texture;
        var description = new RenderTextureDescription(
            signature.HasNonPow2Width ? 3 : 4,
            signature.HasNonPow2Height ? 3 : 4,
            signature.Format,
            0
        )
        {
            dimension = signature.Dimension,
            mipCount = signature.HasMips ? 2 : 1,
        };
        return texturesBySignature[(signature, name)] = Create(description, name);
    }

    static RenderTexture Create(in RenderTextureDescription description, string name)
    {
        var texture = new RenderTexture(description) { name = "Missing" };
        texture.Clear(
            name switch
            {
                "white" => Color.white,
                "gray" => Color.gray,
                "clear" => Color.clear,
                _ => Color.black,
            }
        );
        return texture;
    }

    // Use the most common texture format, because the software driver compiles a separate program for each format.
    static Texture2D GetMipmapped(ref Texture2D? texture, Color color, GraphicsFormat format)
    {
        if (!texture.Exists())
        {
            texture = new(2, 2, format, mipChain: true) { name = color.ToString(), filterMode = FilterMode.Trilinear };
            texture.SetPixels([color, color, color, color]);
            texture.SetPixels([color], mip: 1);
        }
        return texture;
    }

    // Not sRGB, because shaders must read exactly these values.
    static Texture2D GetSinglePixel(ref Texture2D? texture, Color color)
    {
        if (!texture.Exists())
        {
            texture = new(1, 1, GraphicsFormat.R8G8B8A8_UNorm) { name = color.ToString() };
            texture.SetPixel(0, 0, color);
        }
        return texture;
    }
}
