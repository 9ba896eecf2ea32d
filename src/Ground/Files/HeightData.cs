using System.Runtime.InteropServices;
using Engine;

namespace NimbraRenderer.RVT;

/// <summary>The height map of an exported part of the terrain. The object can be reused for another part.</summary>
/// <param name="heightmapSize">The number of samples per row and the number of rows.</param>
public sealed class HeightData(int heightmapSize)
{
    byte[] heightData = [];
    ushort[]? heightValue;
    Texture2D? heightmap;
    bool heightMapDirty = true;

    /// <summary>Gets the x coordinate of the part, or -1 if there is no data yet.</summary>
    public int x { get; private set; } = -1;

    /// <summary>Gets the z coordinate of the part, or -1 if there is no data yet.</summary>
    public int z { get; private set; } = -1;

    /// <summary>Gets the mip level of the part, or -1 if there is no data yet.</summary>
    public int mip { get; private set; } = -1;

    /// <param name="data">The samples row by row, as 16-bit integers in little-endian order.</param>
    public void UpdateData(int x, int z, int mip, byte[] data)
    {
        if (data.Length != 2 * heightmapSize * heightmapSize)
            throw new InvalidDataException(
                $"{data.Length} bytes do not match a height map of {heightmapSize} x {heightmapSize} samples."
            );
        (this.x, this.z, this.mip) = (x, z, mip);
        heightData = data;
        heightValue = null;
        heightMapDirty = true;
    }

    /// <summary>Returns the heights as a texture with values from 0 to 1. Must be called on the main thread.</summary>
    public Texture2D Texture()
    {
        if (!heightmap.Exists())
            (heightmap, heightMapDirty) = (new(heightmapSize, heightmapSize, GraphicsFormat.R16_UNorm), true);
        if (heightMapDirty)
        {
            heightmap.LoadRawTextureData(heightData);
            heightmap.Apply(updateMipmaps: false);
            heightMapDirty = false;
        }
        return heightmap;
    }

    /// <summary>Returns the heights as numbers from 0 to 65535.</summary>
    public ushort[] GetHeightData() => heightValue ??= MemoryMarshal.Cast<byte, ushort>(heightData).ToArray();

    public void Dispose()
    {
        Engine.Object.DestroyImmediate(heightmap);
        heightmap = null;
        heightData = [];
        heightValue = null;
    }
}
