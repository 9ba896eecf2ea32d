namespace Engine.Rendering;

/// <summary>Single-color textures that shaders read if no texture is set. They are created on first use.</summary>
static class DefaultTextures
{
    static readonly Dictionary<(TextureDimension, bool, bool, string), RenderTexture> plain = [];
    static readonly Dictionary<(TextureForm, string), RenderTexture> formed = [];
    static Texture2D? white,
        black,
        gray,
        normal,
        clear,
        colors,
        values;

    public static Texture2D White => Plain(ref white, Color.white);
    public static Texture2D Black => Plain(ref black, Color.black);
    public static Texture2D Gray => Plain(ref gray, Color.gray);
    public static Texture2D Clear => Plain(ref clear, Color.clear);
    public static Texture2D Normal => Map(ref normal, new(0.5f, 0.5f, 1f), GraphicsFormat.R8G8B8A8_UNorm);

    /// <summary>Returns the texture with a name that shaders can declare as a default, or null.</summary>
    public static Texture? Named(string name) =>
        name switch
        {
            "white" => White,
            "black" => Black,
            "gray" => Gray,
            "normal" => Normal,
            "clear" => Clear,
            "colors" => Map(ref colors, Color.white, GraphicsFormat.R8G8B8A8_SRGB),
            "values" => Map(ref values, Color.white, GraphicsFormat.R8G8B8A8_UNorm),
            _ => null,
        };

    /// <summary>
    /// Returns a texture that matches a sampler type. Its color is that of the named default; samplers with comparison get the
    /// maximum depth.
    /// </summary>
    public static Texture For(TextureDimension dimension, bool integers, bool compares, string name)
    {
        if (plain.TryGetValue((dimension, integers, compares, name), out var texture) && texture.Exists())
            return texture;
        GraphicsFormat format =
            compares ? GraphicsFormat.D16_UNorm
            : integers ? GraphicsFormat.R8G8B8A8_UInt
            : GraphicsFormat.R8G8B8A8_UNorm;
        texture = Make(new(1, 1, format, 0) { dimension = dimension }, name);
        return plain[(dimension, integers, compares, name)] = texture;
    }

    /// <summary>
    /// Returns a single-color texture with the same format as another texture, so that the driver does not have to compile
    /// shaders again.
    /// </summary>
    public static Texture Like(Texture other, string name)
    {
        TextureForm form = other.Form;
        // A compressed texture cannot be filled by rendering.
        if (FormatInfo.Of(form.Format).Compressed)
            return White;
        if (formed.TryGetValue((form, name), out var texture) && texture.Exists())
            return texture;
        var description = new RenderTextureDescription(form.IsOddWide ? 3 : 4, form.IsOddHigh ? 3 : 4, form.Format, 0)
        {
            dimension = form.Dimension,
            mipCount = form.HasLevels ? 2 : 1,
        };
        return formed[(form, name)] = Make(description, name);
    }

    static RenderTexture Make(in RenderTextureDescription description, string name)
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
    static Texture2D Map(ref Texture2D? texture, Color color, GraphicsFormat format)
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
    static Texture2D Plain(ref Texture2D? texture, Color color)
    {
        if (!texture.Exists())
        {
            texture = new(1, 1, GraphicsFormat.R8G8B8A8_UNorm) { name = color.ToString() };
            texture.SetPixel(0, 0, color);
        }
        return texture;
    }
}
