using Engine.Rendering;

namespace Engine;

/// <summary>A 3D texture. The texels are ordered by z, then y, then x.</summary>
[ScriptApi]
public sealed class Texture3D : PixelTexture
{
    public Texture3D(int width, int height, int depth, GraphicsFormat format, bool mipChain = false)
        : base(
            TextureDimension.Tex3D,
            width,
            height,
            depth,
            format,
            mipChain ? TextureStorage.GetFullMipCount(width, height, depth) : 1
        ) { }

    public int depth => Slices;

    public void SetPixels(Color[] colors, int mip = 0)
    {
        int slice = WidthAt(mip) * HeightAt(mip);
        if (colors.Length != slice * Math.Max(depth >> mip, 1))
            throw new ArgumentException($"{this}: {colors.Length} colors do not match the size of mip level {mip}.");
        for (int z = 0; z * slice < colors.Length; z++)
            SetPixels(colors.AsSpan(z * slice, slice), mip, z);
    }

    /// <summary>Returns the texels of a mip level, ordered by z, then y, then x.</summary>
    public Color[] GetPixels(int mip = 0)
    {
        int slice = WidthAt(mip) * HeightAt(mip);
        var colors = new Color[slice * Math.Max(depth >> mip, 1)];
        for (int z = 0; z * slice < colors.Length; z++)
            GetPixels(colors.AsSpan(z * slice, slice), mip, z);
        return colors;
    }

    /// <summary>Sets the texels of a mip level in the texture's own format.</summary>
    public void LoadRawTextureData(byte[] data, int mip = 0)
    {
        int slices = Math.Max(depth >> mip, 1);
        for (int z = 0; z < slices; z++)
            SetRawData(data.AsSpan(data.Length / slices * z, data.Length / slices), mip, z);
    }
}
