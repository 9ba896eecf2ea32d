using Engine;

namespace NimbraRenderer.RVT;

/// <summary>
/// The heights of many terrain parts in a single asset, for scene authors. The game uses separate files instead.
/// </summary>
public sealed class EditorHeightData : SettingsAsset
{
    /// <summary>The key of each part (x), see <see cref="TerrainChunkMipKey"/>, and its index (y).</summary>
    public List<Vector2Int> m_HeightDataKeys = [];

    /// <summary>The number of bytes per part.</summary>
    public int m_HeightDataLen;
    public byte[] m_HeightDataValues = [];

    readonly List<byte[]> parts = [];
    Dictionary<int, int>? partIndices;

    /// <summary>Removes all parts.</summary>
    public void Init()
    {
        m_HeightDataKeys.Clear();
        parts.Clear();
        partIndices = null;
    }

    /// <summary>Adds a part. All parts must have the same length.</summary>
    public void AddHeightData(int x, int z, int mip, byte[] data)
    {
        if (parts.Count > 0 && data.Length != parts[0].Length)
            throw new ArgumentException(
                $"The part has {data.Length} bytes, but the others have {parts[0].Length}.",
                nameof(data)
            );
        m_HeightDataKeys.Add(new(TerrainChunkMipKey.Encode(x, z, mip), parts.Count));
        parts.Add([.. data]);
    }

    /// <summary>Combines all parts into the stored fields.</summary>
    public void FinalizeData()
    {
        m_HeightDataLen = parts.FirstOrDefault()?.Length ?? 0;
        m_HeightDataValues = [.. parts.SelectMany(part => part)];
    }

    /// <summary>Returns the heights of a part, or null if it does not exist.</summary>
    public byte[]? GetData(int key)
    {
        if (partIndices is null)
        {
            partIndices = [];
            foreach (Vector2Int entry in m_HeightDataKeys)
                partIndices.TryAdd(entry.x, entry.y);
        }
        return partIndices.TryGetValue(key, out int index)
            ? m_HeightDataValues.AsSpan(index * m_HeightDataLen, m_HeightDataLen).ToArray()
            : null;
    }
}

/// <summary>The header of an exported height map: its size in samples and the coordinates of its chunk.</summary>
public readonly record struct HeightDataHeader(int width, int height, int chunkOriginX, int chunkOriginZ)
{
    /// <summary>The size of the header in bytes.</summary>
    public const int size = 16;
}

/// <summary>Encodes the coordinates of an exported part as a number. Only unique for maps with at most 16 rows.</summary>
public static class TerrainChunkMipKey
{
    public static int Encode(int x, int z, int mip) => x + z * 1024 + mip * 16384;
}
