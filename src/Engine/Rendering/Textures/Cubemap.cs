/*
 * Declares the cube-shaped texture type, whose two setters each address one face at one mip level,
 * with level 0, the largest, as the default.
 */
namespace Engine;

/// <summary>Six square pictures around a point, read by direction.</summary>
public sealed class Cubemap : Texture
{
    public Cubemap(int size, GraphicsFormat format, bool mipChain = false) => throw new NotImplementedException();

    public void SetPixels(Color[] colors, CubemapFace face, int mip = 0) => throw new NotImplementedException();

    public void LoadRawTextureData(byte[] data, CubemapFace face, int mip = 0) => throw new NotImplementedException();

    public void Apply(bool updateMipmaps = true, bool makeNoLongerReadable = false) => throw new NotImplementedException();
}
