using Engine;

namespace NimbraRenderer.GlobalSDF;

/// <summary>The content of a brick file.</summary>
public sealed class GlobalSDFSerializeBrick
{
    /// <summary>The number of bricks on each axis.</summary>
    public V3? Dimensions;

    /// <summary>The number of voxels of a brick on each axis.</summary>
    public V3? Resolution;
    public int BricksCount;

    /// <summary>
    /// The voxels of all bricks in succession, x first, then y, then z. Each element contains two voxels, the first one in the
    /// low byte.
    /// </summary>
    public short[]? Datas;

    /// <summary>Gets the number of elements per brick.</summary>
    internal long ValuesPerBrick => Resolution is { } size ? (long)size.x * size.y * size.z / 2 : 0;

    /// <summary>Stores the red channel of brick textures as voxels.</summary>
    public void ConvertToBinary(List<Texture3D>? bricks, V3 dimensions)
    {
        if (bricks is not [var first, ..])
            return;
        Dimensions = dimensions;
        BricksCount = bricks.Count;
        Resolution = new(first.width, first.height, first.depth);
        var values = new List<short>();
        int lowByte = -1;
        foreach (Texture3D brick in bricks)
        foreach (Color color in brick.GetPixels())
        {
            int voxel = ToVoxel(color.r);
            if (lowByte >= 0)
                values.Add((short)(lowByte | voxel << 8));
            lowByte = lowByte >= 0 ? -1 : voxel;
        }
        Datas = [.. values];
    }

    /// <summary>Creates a texture for each brick.</summary>
    public List<Texture3D> ConvertToTextures()
    {
        var textures = new List<Texture3D>();
        if (BricksCount <= 0 || Resolution is not { } size || Datas is null)
            return textures;
        var count = (int)ValuesPerBrick;
        for (int i = 0; i < BricksCount; i++)
        {
            byte[] voxels = new byte[size.x * size.y * size.z];
            for (int j = 0; j < count; j++)
            {
                short pair = Datas[i * count + j];
                voxels[2 * j] = (byte)pair;
                voxels[2 * j + 1] = (byte)(pair >> 8);
            }
            var texture = new Texture3D(size.x, size.y, size.z, GraphicsFormat.R8_UNorm);
            texture.LoadRawTextureData(voxels);
            textures.Add(texture);
        }
        return textures;
    }

    static int ToVoxel(float red)
    {
        float value = red * 255f;
        return float.IsFinite(value) ? (int)Math.Clamp(value, 0f, 255f) : 0;
    }
}
