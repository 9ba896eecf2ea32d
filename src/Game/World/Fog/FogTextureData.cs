using Engine;
using NimbraRenderer;
using ScriptHost;

namespace VoskEngine;

/// <summary>
/// The fog of war on the map. The map is divided into cells, stored in rows along the x axis, each with a fog value of one byte.
/// 0 means that there is no fog. Only the part around the last updated position is rendered; scripts can get the complete map as
/// a texture.
/// </summary>
[ScriptApi]
public sealed partial class FogTextureData
{
    public bool m_IsEnable = true;
    public bool m_IsInit;

    /// <summary>The fog value of unexplored cells.</summary>
    public int m_FogInitValue;

    // The position of the map's corner in the world.
    public float m_OriginX;
    public float m_OriginZ;

    // The size of the map.
    public float m_LengthX;
    public float m_LengthZ;

    // The number of cells.
    public int m_FogX;
    public int m_FogZ;

    /// <summary>The fraction of the visible radius within which the fog disappears completely.</summary>
    public float m_LerpPercent = 0.6f;

    byte[] fogValues = [];

    /// <summary>The minimum fog value of each cell. Cells of locked fog areas have a minimum above 0.</summary>
    byte[] minFogValues = [];

    Texture2D? fogTexture;

    /// <summary>Initializes the fog of a map.</summary>
    /// <param name="ptr">The initial fog values of all cells.</param>
    /// <param name="ptr_static">The minimum fog values of all cells.</param>
    public void InitFogData(
        int fog_init_value,
        float originX,
        float originZ,
        float lengthX,
        float lengthZ,
        int fogX,
        int fogZ,
        float fog_lerp_percent,
        byte[] ptr,
        byte[] ptr_static
    )
    {
        if (fogX < 1 || fogZ < 1 || ptr.Length != fogX * fogZ || ptr_static.Length != ptr.Length)
            throw new ArgumentException(
                $"Invalid fog data: {ptr.Length} and {ptr_static.Length} bytes for {fogX} x {fogZ} cells."
            );
        m_FogInitValue = fog_init_value;
        (m_OriginX, m_OriginZ, m_LengthX, m_LengthZ, m_FogX, m_FogZ) = (originX, originZ, lengthX, lengthZ, fogX, fogZ);
        m_LerpPercent = fog_lerp_percent;
        (fogValues, minFogValues) = (ptr, ptr_static);
        ReplaceTexture(ref fogTexture, GetTextureByData(fogX, fogZ, fogValues));
        InitRegions();
        InitWindow();
        m_IsInit = true;
    }

    /// <summary>Lets the render pipeline show this fog.</summary>
    public void SetGetTextureDelegate()
    {
        if (HotFix.Replaces(245, this))
            return;
        NBRPRenderConfigSetting.SetFogTexture = GetTexture64;
    }

    /// <summary>Stops rendering this fog. Its data is kept.</summary>
    public void Release()
    {
        if (HotFix.Replaces(246, this))
            return;
        // The fog of another map may already be set.
        if (NBRPRenderConfigSetting.SetFogTexture?.Target == this)
            NBRPRenderConfigSetting.SetFogTexture = null;
    }

    /// <summary>Creates a texture with one byte per cell.</summary>
    public Texture2D GetTextureByData(int x, int z, byte[] data)
    {
        if (HotFix.Replaces(247, out Texture2D result, this, x, z, data))
            return result;
        result = new(x, z, GraphicsFormat.R8_UNorm) { wrapMode = TextureWrapMode.Clamp };
        result.LoadRawTextureData(data);
        result.Apply();
        return result;
    }

    /// <summary>Returns the texture with the fog of the complete map.</summary>
    public Texture2D? GetTexture() => HotFix.Replaces(248, out Texture2D? texture, this) ? texture : fogTexture;

    /// <summary>
    /// Clears the fog around a position, except in locked fog areas, and centers the visible window on the position.
    /// </summary>
    public void UpdatePosition(float x, float z, float radius)
    {
        if (HotFix.Replaces(250, this, x, z, radius) || !m_IsInit)
            return;
        int firstX = Math.Clamp(GetCellX(x - radius), 0, m_FogX - 1);
        int lastX = Math.Clamp(GetCellX(x + radius), 0, m_FogX - 1);
        int firstZ = Math.Clamp(GetCellZ(z - radius), 0, m_FogZ - 1);
        int lastZ = Math.Clamp(GetCellZ(z + radius), 0, m_FogZ - 1);
        double outerSquared = (double)radius * radius;
        double innerSquared = outerSquared * m_LerpPercent * m_LerpPercent;
        for (int iz = firstZ; iz <= lastZ; iz++)
        for (int ix = firstX; ix <= lastX; ix++)
        {
            GetFogPos(ix, iz, out float cornerX, out float cornerZ);
            double dx = (double)cornerX - x,
                dz = (double)cornerZ - z;
            double distanceSquared = dx * dx + dz * dz;
            if (!(distanceSquared < outerSquared + 0.0001))
                continue;
            int fog =
                distanceSquared < innerSquared + 0.0001
                    ? 0
                    : (int)((distanceSquared - innerSquared) / (outerSquared - innerSquared) * m_FogInitValue);
            int cell = ix + iz * m_FogX;
            fogValues[cell] = (byte)Math.Max(Math.Min(fogValues[cell], fog), minFogValues[cell]);
        }
        if (firstZ <= lastZ)
            Upload(fogTexture!, fogValues, firstZ, lastZ);
        UpdatePositionBy64(x, z);
    }

    public void OpenFogByPosition(Vector3 position, float radius)
    {
        if (HotFix.Replaces(254, this, position, radius))
            return;
        UpdatePosition(position.x, position.z, radius);
    }

    /// <summary>Returns whether there is fog at a position. Positions outside the map have fog.</summary>
    /// <param name="threshold">The minimum fog value that counts as fog, or 0 for the value of unexplored cells.</param>
    public bool HasFog(Vector3 position, int threshold)
    {
        if (HotFix.Replaces(259, out bool result, this, position, threshold))
            return result;
        if (!m_IsInit)
            return false;
        int cell = GetCellIndex(position);
        return cell < 0 || fogValues[cell] >= (threshold == 0 ? m_FogInitValue : threshold);
    }

    public void EnableFog(bool isEnable)
    {
        if (HotFix.Replaces(261, this, isEnable))
            return;
        m_IsEnable = isEnable;
    }

    /// <summary>Gets the position of a cell's corner in the world.</summary>
    public void GetFogPos(int index_x, int index_z, out float x, out float z)
    {
        x = m_OriginX + m_LengthX * index_x / m_FogX;
        z = m_OriginZ + m_LengthZ * index_z / m_FogZ;
    }

    int GetCellX(float x) => (int)MathF.Floor((x - m_OriginX) / m_LengthX * m_FogX);

    int GetCellZ(float z) => (int)MathF.Floor((z - m_OriginZ) / m_LengthZ * m_FogZ);

    bool IsInsideMap(int ix, int iz) => (uint)ix < (uint)m_FogX && (uint)iz < (uint)m_FogZ;

    /// <summary>Returns the index of the cell at a position, or -1 outside the map.</summary>
    int GetCellIndex(Vector3 position)
    {
        int ix = GetCellX(position.x),
            iz = GetCellZ(position.z);
        return IsInsideMap(ix, iz) ? ix + iz * m_FogX : -1;
    }

    /// <summary>Uploads rows of cells to the texture.</summary>
    void Upload(Texture2D texture, byte[] cells, int first, int last) =>
        texture.WriteRawTextureData(
            new(0, first, m_FogX, last - first + 1),
            cells.AsSpan(first * m_FogX, (last - first + 1) * m_FogX)
        );

    static void ReplaceTexture(ref Texture2D? texture, Texture2D next)
    {
        Engine.Object.Destroy(texture);
        texture = next;
    }
}
