using Engine;
using ScriptHost;

namespace VoskEngine;

// The visible window: the part of the map around the last updated position.
public sealed partial class FogTextureData
{
    const int textureSize = 128;
    const int textureHalfSize = 64;

    readonly byte[] windowValues = new byte[textureSize * textureSize];

    /// <summary>Whether the part of the map in the window contains no fog.</summary>
    bool allVisibleInArea = true;

    Texture2D? windowTexture;
    float minX;
    float minZ;
    float maxX;
    float maxZ;

    /// <summary>Returns the texture of the window and its bounds in the world, or null if no fog is visible.</summary>
    public Texture2D? GetTexture64(out float minX, out float minZ, out float maxX, out float maxZ)
    {
        (minX, minZ, maxX, maxZ) = (this.minX, this.minZ, this.maxX, this.maxZ);
        return m_IsEnable && !allVisibleInArea ? windowTexture : null;
    }

    /// <summary>Centers the window on a position and updates its texture.</summary>
    public void UpdatePositionBy64(float x, float z)
    {
        if (HotFix.Replaces(251, this, x, z) || !m_IsInit)
            return;
        int left = GetCellX(x) - textureHalfSize;
        int bottom = GetCellZ(z) - textureHalfSize;
        GetFogPos(left, bottom, out minX, out minZ);
        GetFogPos(left + textureSize, bottom + textureSize, out maxX, out maxZ);

        // The columns of the window that are inside the map.
        int first = Math.Clamp(-left, 0, textureSize);
        int count = Math.Clamp(m_FogX - left, first, textureSize) - first;
        allVisibleInArea = true;
        Array.Fill(windowValues, (byte)m_FogInitValue);
        for (int v = 0; v < textureSize && count > 0; v++)
        {
            if ((uint)(bottom + v) >= (uint)m_FogZ)
                continue;
            var cells = fogValues.AsSpan((bottom + v) * m_FogX + left + first, count);
            allVisibleInArea = allVisibleInArea && !cells.ContainsAnyExcept((byte)0);
            cells.CopyTo(windowValues.AsSpan(v * textureSize + first));
        }
        if (!allVisibleInArea)
            windowTexture!.WriteRawTextureData(new(0, 0, textureSize, textureSize), windowValues);
    }

    void InitWindow()
    {
        Array.Clear(windowValues);
        allVisibleInArea = true;
        ReplaceTexture(ref windowTexture, GetTextureByData(textureSize, textureSize, windowValues));
    }
}
