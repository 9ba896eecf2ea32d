using Engine;

namespace NimbraRenderer.RVT;

/// <summary>For those who make scenes: the heights of many pieces of ground in one asset. The game reads a file for each.</summary>
public sealed class EditorHeightData : SettingsAsset
{
    /// <summary>The key of each piece (x), and its place among the values (y).</summary>
    public List<Vector2Int> m_HeightDataKeys = [];

    /// <summary>How many bytes a piece has.</summary>
    public int m_HeightDataLen;
    public byte[] m_HeightDataValues = [];

    readonly List<byte[]> m_HeightDataList = [];
    Dictionary<int, int>? m_HeightDataMap;

    /// <summary>Begins anew.</summary>
    public void Init()
    {
        m_HeightDataKeys.Clear();
        m_HeightDataList.Clear();
        m_HeightDataMap = null;
    }

    /// <summary>Adds a piece. All have the same length.</summary>
    public void AddHeightData(int x, int z, int mip, byte[] data)
    {
        if (m_HeightDataList.Count > 0 && data.Length != m_HeightDataList[0].Length)
            throw new ArgumentException($"{data.Length} bytes among pieces of {m_HeightDataList[0].Length}", nameof(data));
        m_HeightDataKeys.Add(new(TerrainChunkMipKey.Encode(x, z, mip), m_HeightDataList.Count));
        m_HeightDataList.Add([.. data]);
    }

    /// <summary>Takes together what has been added, so that it can be stored.</summary>
    public void FinalizeData()
    {
        m_HeightDataLen = m_HeightDataList.FirstOrDefault()?.Length ?? 0;
        m_HeightDataValues = [.. m_HeightDataList.SelectMany(piece => piece)];
    }

    /// <summary>The heights of a piece, or null when there is none of that key.</summary>
    public byte[]? GetData(int key)
    {
        if (m_HeightDataMap is null)
        {
            m_HeightDataMap = [];
            foreach (Vector2Int piece in m_HeightDataKeys)
                m_HeightDataMap.TryAdd(piece.x, piece.y);
        }
        return m_HeightDataMap.TryGetValue(key, out int index)
            ? m_HeightDataValues.AsSpan(index * m_HeightDataLen, m_HeightDataLen).ToArray()
            : null;
    }
}

/// <summary>Where the heights of an exported piece come from.</summary>
public readonly record struct HeightDataHeader(int width, int height, int chunkOriginX, int chunkOriginZ)
{
    /// <summary>In bytes.</summary>
    public const int size = 16;
}

/// <summary>One number for each piece of exported ground, good for maps of 16 rows.</summary>
public static class TerrainChunkMipKey
{
    public static int Encode(int x, int z, int mip) => x + z * 1024 + mip * 16384;
}
