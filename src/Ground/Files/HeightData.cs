using System.Runtime.InteropServices;
using Engine;

namespace NimbraRenderer.RVT;

/// <summary>The heights of a piece of exported ground. It can be filled again for another piece.</summary>
/// <param name="heightmapSize">How many samples a row has, and how many rows there are.</param>
public sealed class HeightData(int heightmapSize)
{
    byte[] heightData = [];
    ushort[]? heightValue;
    Texture2D? heightmap;
    bool heightMapDirty = true;

    /// <summary>Which piece it is: its chunk, and how coarse it is; -1 before it has been filled.</summary>
    public int x { get; private set; } = -1;
    public int z { get; private set; } = -1;
    public int mip { get; private set; } = -1;

    /// <param name="data">Two bytes a sample, the low one first, row by row.</param>
    public void UpdateData(int x, int z, int mip, byte[] data)
    {
        if (data.Length != 2 * heightmapSize * heightmapSize)
            throw new InvalidDataException($"{heightmapSize} x {heightmapSize} heights cannot take {data.Length} bytes.");
        (this.x, this.z, this.mip) = (x, z, mip);
        heightData = data;
        heightValue = null;
        heightMapDirty = true;
    }

    /// <summary>Main thread: the heights as a picture, from 0 to 1.</summary>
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

    /// <summary>The heights as numbers, from 0 to 65535.</summary>
    public ushort[] GetHeightData() => heightValue ??= MemoryMarshal.Cast<byte, ushort>(heightData).ToArray();

    public void Dispose()
    {
        Engine.Object.DestroyImmediate(heightmap);
        heightmap = null;
        heightData = [];
        heightValue = null;
    }
}
