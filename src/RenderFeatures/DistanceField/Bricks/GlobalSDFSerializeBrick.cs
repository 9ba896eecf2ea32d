using Engine;

namespace NimbraRenderer.GlobalSDF;

/// <summary>The bricks of a mesh as their file holds them.</summary>
public sealed class GlobalSDFSerializeBrick
{
    /// <summary>The grid of bricks.</summary>
    public V3? Dimensions;

    /// <summary>The voxels of a brick along each axis.</summary>
    public V3? Resolution;
    public int BricksCount;

    /// <summary>Two voxels each, the earlier one in the low byte; brick after brick, x before y before z.</summary>
    public short[]? Datas;

    /// <summary>The values that hold one brick.</summary>
    internal long ValuesPerBrick => Resolution is { } size ? (long)size.x * size.y * size.z / 2 : 0;

    /// <summary>Takes over bricks that lie in textures, by their red.</summary>
    public void ConvertToBinary(List<Texture3D>? bricks, V3 dimensions)
    {
        if (bricks is not [var first, ..])
            return;
        Dimensions = dimensions;
        BricksCount = bricks.Count;
        Resolution = new(first.width, first.height, first.depth);
        var values = new List<short>();
        int low = -1;
        foreach (Texture3D brick in bricks)
        foreach (Color color in brick.GetPixels())
        {
            int voxel = ToVoxel(color.r);
            if (low >= 0)
                values.Add((short)(low | voxel << 8));
            low = low >= 0 ? -1 : voxel;
        }
        Datas = [.. values];
    }

    /// <summary>A texture for each brick.</summary>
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
