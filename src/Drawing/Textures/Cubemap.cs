using Engine.Rendering;

namespace Engine;

/// <summary>A texture with six square faces that is sampled by direction.</summary>
[ScriptApi]
public sealed class Cubemap : PixelTexture
{
    public Cubemap(int size, GraphicsFormat format, bool mipChain = false)
        : base(TextureDimension.Cube, size, size, 6, format, mipChain ? TextureStorage.GetFullMipCount(size, size) : 1) { }

    public void SetPixels(Color[] colors, CubemapFace face, int mip = 0) => SetPixels(colors, mip, (int)face);

    /// <summary>Sets the texels of a face and mip level in the texture's own format.</summary>
    public void LoadRawTextureData(byte[] data, CubemapFace face, int mip = 0) => SetRawData(data, mip, (int)face);
}
