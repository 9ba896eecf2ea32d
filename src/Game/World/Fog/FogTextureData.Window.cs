using Engine;
using ScriptHost;

namespace VoskEngine;

// The visible window: the part of the map around the last updated position.
public sealed partial class FogTextureData
{
    const int textureSize = 128;
    const int textureHalfSize = 64;

    readonly byte[] m_Colors64 = new byte[textureSize * textureSize];

    /// <summary>Whether the part of the map in the window contains no fog.</summary>
    bool allVisibleInArea = true;

    Texture2D? m_Texture64;
    float minX;
    float minZ;
    float maxX;
    float maxZ;

    /// <summary>Returns the texture of the window and its bounds in the world, or null if no fog is visible.</summary>
    public Texture2D? GetTexture64(out float minX, out float minZ, out float maxX, out float maxZ)
    {
        (minX, minZ, maxX, maxZ) = (this.minX, this.minZ, this.maxX, this.maxZ);
        return m_IsEnable && !allVisibleInArea ? m_Texture64 : null;
    }

    /// <summary>Moves the window to a position.</summary>
    public void UpdatePositionBy64(float x, float z)
    {
        if (HotFix.Replaces(251, this, x, z) || !m_IsInit)
            return;
        int left = CellX(x) - textureHalfSize;
        int near = CellZ(z) - textureHalfSize;
        GetFogPos(left, near, out minX, out minZ);
        GetFogPos(left + textureSize, near + textureSize, out maxX, out maxZ);

        // The columns of the window that are inside the map.
        int first = Math.Clamp(-left, 0, textureSize);
        int count = Math.Clamp(m_FogX - left, first, textureSize) - first;
        allVisibleInArea = true;
        Array.Fill(m_Colors64, (byte)m_FogInitValue);
        for (int v = 0; v < textureSize && count > 0; v++)
        {
            if ((uint)(near + v) >= (uint)m_FogZ)
                continue;
            var cells = m_Colors.AsSpan((near + v) * m_FogX + left + first, count);
            allVisibleInArea = allVisibleInArea && !cells.ContainsAnyExcept((byte)0);
            cells.CopyTo(m_Colors64.AsSpan(v * textureSize + first));
        }
        if (!allVisibleInArea)
            m_Texture64!.WriteRawTextureData(new(0, 0, textureSize, textureSize), m_Colors64);
    }

    void InitWindow()
    {
        Array.Clear(m_Colors64);
        allVisibleInArea = true;
        Replace(ref m_Texture64, GetTextureByData(textureSize, textureSize, m_Colors64));
    }
}
