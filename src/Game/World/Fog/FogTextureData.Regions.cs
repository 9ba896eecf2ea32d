using System.Buffers.Binary;
using Engine;
using ScriptHost;

namespace VoskEngine;

// Fog areas that the game opens by their ID: dynamic fog, and regions. The fog of the regions is stored separately and has soft
// edges.
public sealed partial class FogTextureData
{
    /// <summary>The distance in cells over which the edge of a region is blurred to each side.</summary>
    const int RegionBlurDistance = 10;

    /// <summary>
    /// An offset in the values of the cells that change while a region is being opened. The renderer recognizes these cells by
    /// it.
    /// </summary>
    const int OpeningOffset = 70;

    byte[] regionValues = [];

    /// <summary>The blurred fog of the regions.</summary>
    byte[] blurredRegionValues = [];

    /// <summary>The current content of the region texture.</summary>
    byte[] displayedRegionValues = [];

    /// <summary>The value by which each cell is increased while a region is being opened.</summary>
    byte[] openingOffsets = [];
    bool isOpening;

    Dictionary<int, int[]> dynamicAreas = [];
    Dictionary<int, int[]> regionAreas = [];
    Texture2D? regionTexture;

    /// <summary>Reads the cells of the dynamic fog areas and of the regions.</summary>
    public void InitFogDynamicData(byte[] ptr_dynamic, int dynamic_data_size)
    {
        if (HotFix.Replaces(244, this, ptr_dynamic, dynamic_data_size) || dynamic_data_size == 0)
            return;
        var data = ptr_dynamic.AsSpan(0, dynamic_data_size);
        var fogs = ReadCells(ref data);
        var regions = data.Length > 0 ? ReadCells(ref data) : [];
        (dynamicAreas, regionAreas) = (fogs, regions);
    }

    public Texture2D? GetRegionTexture() => HotFix.Replaces(249, out Texture2D? texture, this) ? texture : regionTexture;

    /// <summary>Unlocks a dynamic fog area, so that units can clear it.</summary>
    public void UnlockFog(int id)
    {
        if (HotFix.Replaces(252, this, id))
            return;
        ClearArea(minFogValues, dynamicAreas, id);
    }

    /// <summary>Clears a dynamic fog area immediately.</summary>
    public void OpenFogById(int id)
    {
        if (HotFix.Replaces(253, this, id))
            return;
        if (ClearArea(minFogValues, dynamicAreas, id) && ClearArea(fogValues, dynamicAreas, id))
            Upload(fogTexture!, fogValues, 0, m_FogZ - 1);
    }

    /// <summary>
    /// Calculates the blurred fog of the regions. Each cell becomes the mean of the cells within the given distance.
    /// </summary>
    public void BlurRegionFog(int blur)
    {
        if (HotFix.Replaces(255, this, blur) || !m_IsInit)
            return;
        FogBlur.Blur(regionValues, blurredRegionValues, m_FogX, m_FogZ, blur);
        isOpening = false;
    }

    public void OpenRegionFog(int id)
    {
        if (HotFix.Replaces(256, this, id) || !ClearArea(regionValues, regionAreas, id))
            return;
        BlurRegionFog(RegionBlurDistance);
        UpdateRegionTexture();
    }

    /// <summary>Opens a region and marks the changing cells until <see cref="EndOpenRegionFog"/> is called.</summary>
    public void StartOpenRegionFog(int id)
    {
        if (HotFix.Replaces(257, this, id) || !ClearArea(regionValues, regionAreas, id))
            return;
        BlurRegionFog(RegionBlurDistance);
        isOpening = true;
        for (int i = 0; i < openingOffsets.Length; i++)
        {
            int next = blurredRegionValues[i],
                displayedValue = displayedRegionValues[i];
            int offset = next == displayedValue ? 0 : Math.Min(displayedValue + OpeningOffset, byte.MaxValue - next);
            openingOffsets[i] = (byte)offset;
            blurredRegionValues[i] = (byte)(next + offset);
        }
        UpdateRegionTexture();
    }

    public void EndOpenRegionFog(int id)
    {
        if (HotFix.Replaces(258, this, id) || !m_IsInit || !regionAreas.ContainsKey(id))
            return;
        for (int i = 0; i < openingOffsets.Length && isOpening; i++)
            blurredRegionValues[i] -= openingOffsets[i];
        isOpening = false;
        UpdateRegionTexture();
    }

    public bool IsRegionFogOpen(Vector3 position)
    {
        if (HotFix.Replaces(260, out bool result, this, position))
            return result;
        return m_IsInit && GetCellIndex(position) is >= 0 and var cell && regionValues[cell] == 0;
    }

    void InitRegions()
    {
        regionValues = new byte[fogValues.Length];
        Array.Fill(regionValues, (byte)m_FogInitValue);
        (blurredRegionValues, displayedRegionValues, openingOffsets, isOpening) = (
            [.. regionValues],
            [.. regionValues],
            new byte[regionValues.Length],
            false
        );
        ReplaceTexture(ref regionTexture, GetTextureByData(m_FogX, m_FogZ, regionValues));
    }

    void UpdateRegionTexture()
    {
        blurredRegionValues.CopyTo(displayedRegionValues, 0);
        Upload(regionTexture!, displayedRegionValues, 0, m_FogZ - 1);
    }

    /// <summary>Clears the cells of a fog area. Returns false if the ID is unknown.</summary>
    bool ClearArea(byte[] cells, Dictionary<int, int[]> fogs, int id)
    {
        if (!m_IsInit || !fogs.TryGetValue(id, out int[]? areaCells))
            return false;
        foreach (int cell in areaCells)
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
        for (int remaining = ReadInt32(ref data); remaining > 0; remaining--)
        {
            int id = ReadInt32(ref data);
            int count = ReadInt32(ref data);
            if (count < 0 || count > data.Length / sizeof(int))
                throw new InvalidDataException(
                    $"Invalid fog data: area {id} has {count} cells, but only {data.Length} bytes remain."
                );
            var cells = new int[count];
            foreach (ref int cell in cells.AsSpan())
                cell = ReadInt32(ref data);
            fogs[id] = cells;
        }
        return fogs;
    }

    static int ReadInt32(ref Span<byte> data)
    {
        if (data.Length < sizeof(int))
            throw new InvalidDataException("Invalid fog data: unexpected end.");
        int number = BinaryPrimitives.ReadInt32LittleEndian(data);
        data = data[sizeof(int)..];
        return number;
    }
}
