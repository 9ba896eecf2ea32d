/*
 * Declares the volume texture type, whose setters take a mip level but no slice index, unlike
 * those of Cubemap, which also name a face.
 */
namespace Engine;

/// <summary>A block of texels, x fastest, then y, then z.</summary>
public sealed class Texture3D : Texture
{
    public Texture3D(int width, int height, int depth, GraphicsFormat format, bool mipChain = false) =>
        throw new NotImplementedException();

    public int depth => throw new NotImplementedException();

    public void SetPixels(Color[] colors, int mip = 0) => throw new NotImplementedException();

    public void LoadRawTextureData(byte[] data, int mip = 0) => throw new NotImplementedException();

    public void Apply(bool updateMipmaps = true, bool makeNoLongerReadable = false) => throw new NotImplementedException();
}
