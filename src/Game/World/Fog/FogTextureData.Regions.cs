using System.Buffers.Binary;
using Engine;
using ScriptHost;

namespace VoskEngine;

// Fog areas that the game opens by their ID: dynamic fog, and regions. The fog of the regions is stored separately and has soft
// edges.
public sealed partial class FogTextureData
{
    /// <summary>The distance in cells over which the edge of a region is blurred to each side.</summary>
    const int Softness = 10;

    /// <summary>
    /// The value that is added to the cells of a region while it is being opened, so that the renderer can recognize them.
    /// </summary>
    const int Mark = 70;

    byte[] m_Region = [];

    /// <summary>The blurred fog of the regions.</summary>
    byte[] m_RegionMask = [];

    /// <summary>The current content of the region texture.</summary>
    byte[] shown = [];

    /// <summary>The value by which each cell is increased while a region is being opened.</summary>
    byte[] raised = [];
    bool isOpening;

    Dictionary<int, int[]> m_DynamicFogDict = [];
    Dictionary<int, int[]> m_RegionFogDict = [];
    Texture2D? m_RegionTexture;

    /// <summary>Reads the cells of the dynamic fog areas and of the regions.</summary>
    public void InitFogDynamicData(byte[] ptr_dynamic, int dynamic_data_size)
    {
        if (HotFix.Replaces(244, this, ptr_dynamic, dynamic_data_size) || dynamic_data_size == 0)
            return;
        var data = ptr_dynamic.AsSpan(0, dynamic_data_size);
        var fogs = ReadCells(ref data);
        var regions = data.Length > 0 ? ReadCells(ref data) : [];
        (m_DynamicFogDict, m_RegionFogDict) = (fogs, regions);
    }

    public Texture2D? GetRegionTexture() => HotFix.Replaces(249, out Texture2D? texture, this) ? texture : m_RegionTexture;

    /// <summary>Unlocks a dynamic fog area, so that units can clear it.</summary>
    public void UnlockFog(int id)
    {
        if (HotFix.Replaces(252, this, id))
            return;
        Clear(m_Static, m_DynamicFogDict, id);
    }

    /// <summary>Clears a dynamic fog area immediately.</summary>
    public void OpenFogById(int id)
    {
        if (HotFix.Replaces(253, this, id))
            return;
        if (Clear(m_Static, m_DynamicFogDict, id) && Clear(m_Colors, m_DynamicFogDict, id))
            Upload(m_Texture!, m_Colors, 0, m_FogZ - 1);
    }

    /// <summary>
    /// Calculates the blurred fog of the regions. Each cell becomes the mean of the cells within the given distance.
    /// </summary>
    public void BlurRegionFog(int blur)
    {
        if (HotFix.Replaces(255, this, blur) || !m_IsInit)
            return;
        FogBlur.Blur(m_Region, m_RegionMask, m_FogX, m_FogZ, blur);
        isOpening = false;
    }

    public void OpenRegionFog(int id)
    {
        if (HotFix.Replaces(256, this, id) || !Clear(m_Region, m_RegionFogDict, id))
            return;
        BlurRegionFog(Softness);
        ShowRegions();
    }

    /// <summary>Opens a region and marks the changing cells until <see cref="EndOpenRegionFog"/> is called.</summary>
    public void StartOpenRegionFog(int id)
    {
        if (HotFix.Replaces(257, this, id) || !Clear(m_Region, m_RegionFogDict, id))
            return;
        BlurRegionFog(Softness);
        isOpening = true;
        for (int i = 0; i < raised.Length; i++)
        {
            int next = m_RegionMask[i],
                before = shown[i];
            int more = next == before ? 0 : Math.Min(before + Mark, byte.MaxValue - next);
            raised[i] = (byte)more;
            m_RegionMask[i] = (byte)(next + more);
        }
        ShowRegions();
    }

    public void EndOpenRegionFog(int id)
    {
        if (HotFix.Replaces(258, this, id) || !m_IsInit || !m_RegionFogDict.ContainsKey(id))
            return;
        for (int i = 0; i < raised.Length && isOpening; i++)
            m_RegionMask[i] -= raised[i];
        isOpening = false;
        ShowRegions();
    }

    public bool IsRegionFogOpen(Vector3 position)
    {
        if (HotFix.Replaces(260, out bool answer, this, position))
            return answer;
        return m_IsInit && CellAt(position) is >= 0 and var cell && m_Region[cell] == 0;
    }

    void InitRegions()
    {
        m_Region = new byte[m_Colors.Length];
        Array.Fill(m_Region, (byte)m_FogInitValue);
        (m_RegionMask, shown, raised, isOpening) = ([.. m_Region], [.. m_Region], new byte[m_Region.Length], false);
        Replace(ref m_RegionTexture, GetTextureByData(m_FogX, m_FogZ, m_Region));
    }

    void ShowRegions()
    {
        m_RegionMask.CopyTo(shown, 0);
        Upload(m_RegionTexture!, shown, 0, m_FogZ - 1);
    }

    /// <summary>Clears the cells of a fog area. Returns false if the ID is unknown.</summary>
    bool Clear(byte[] cells, Dictionary<int, int[]> fogs, int id)
    {
        if (!m_IsInit || !fogs.TryGetValue(id, out int[]? own))
            return false;
        foreach (int cell in own)
            if ((uint)cell < (uint)cells.Length)
                cells[cell] = 0;
        return true;
    }

    /// <summary>
    /// Reads fog areas. The data contains their number, followed by the ID, the cell count and the cells of each area.
    /// </summary>
    static Dictionary<int, int[]> ReadCells(ref Span<byte> data)
    {
        var fogs = new Dictionary<int, int[]>();
        for (int left = ReadNumber(ref data); left > 0; left--)
        {
            int id = ReadNumber(ref data);
            int count = ReadNumber(ref data);
            if (count < 0 || count > data.Length / sizeof(int))
                throw new InvalidDataException(
                    $"Invalid fog data: area {id} has {count} cells, but only {data.Length} bytes remain."
                );
            var cells = new int[count];
            foreach (ref int cell in cells.AsSpan())
                cell = ReadNumber(ref data);
            fogs[id] = cells;
        }
        return fogs;
    }

    static int ReadNumber(ref Span<byte> data)
    {
        if (data.Length < sizeof(int))
            throw new InvalidDataException("Invalid fog data: unexpected end.");
        int number = BinaryPrimitives.ReadInt32LittleEndian(data);
        data = data[sizeof(int)..];
        return number;
    }
}
