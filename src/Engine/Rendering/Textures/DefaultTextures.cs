namespace Engine.Rendering;

/// <summary>What shaders read where a texture is missing, one texel large; made when first asked for.</summary>
static class DefaultTextures
{
    static Texture2D? white,
        black,
        gray,
        normal,
        clear,
        integer;
    static Texture3D? black3D;
    static Cubemap? blackCube;
    static RenderTexture? farDepth;
    static RenderTexture? blackArray;

    public static Texture2D White => Plain(ref white, Color.white);
    public static Texture2D Black => Plain(ref black, Color.black);
    public static Texture2D Gray => Plain(ref gray, Color.gray);
    public static Texture2D Clear => Plain(ref clear, Color.clear);
    public static Texture2D Normal => Plain(ref normal, new(0.5f, 0.5f, 1f));

    /// <summary>The texture of that name in a shader's declaration.</summary>
    public static Texture? Named(string name) =>
        name switch
        {
            "white" => White,
            "black" => Black,
            "gray" => Gray,
            "normal" => Normal,
            "clear" => Clear,
            _ => null,
        };

    /// <summary>What a sampler of this kind can read without harm: zeros, and for comparisons the farthest depth.</summary>
    public static Texture For(TextureDimension dimension, bool integers, bool compares)
    {
        if (compares)
            return FarDepth;
        if (integers)
            return integer ??= new(1, 1, GraphicsFormat.R8G8B8A8_UInt) { name = "Zero" };
        return dimension switch
        {
            TextureDimension.Tex3D => black3D ??= new(1, 1, 1, GraphicsFormat.R8G8B8A8_UNorm) { name = "Black3D" },
            TextureDimension.Cube => blackCube ??= new(1, GraphicsFormat.R8G8B8A8_UNorm) { name = "BlackCube" },
            TextureDimension.Tex2DArray => blackArray ??= Array(),
            _ => Black,
        };
    }

    static RenderTexture FarDepth
    {
        get
        {
            if (farDepth is null)
            {
                farDepth = new(1, 1, 16, RenderTextureFormat.Shadowmap) { name = "FarDepth" };
                farDepth.Clear(default);
            }
            return farDepth;
        }
    }

    static RenderTexture Array()
    {
        var texture = new RenderTexture(
            new RenderTextureDescription(1, 1, GraphicsFormat.R8G8B8A8_UNorm, 0) { dimension = TextureDimension.Tex2DArray }
        )
        {
            name = "BlackArray",
        };
        texture.Clear(Color.black);
        return texture;
    }

    // Colours are meant as the shader shall read them, hence no sRGB.
    static Texture2D Plain(ref Texture2D? texture, Color color)
    {
        if (texture is null)
        {
            texture = new(1, 1, GraphicsFormat.R8G8B8A8_UNorm) { name = color.ToString() };
            texture.SetPixel(0, 0, color);
        }
        return texture;
    }
}
