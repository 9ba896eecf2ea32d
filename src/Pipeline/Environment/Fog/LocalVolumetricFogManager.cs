using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>Manages all fog boxes and the texture atlas with their noise textures.</summary>
sealed class LocalVolumetricFogManager
{
    const int AtlasSize = 1024;
    const int SmallestNoise = 4;

    /// <summary>
    /// The maximum divisor of the texture size. The divisor is increased until all noise textures fit into the atlas.
    /// </summary>
    const int k_MaxNoiseSizeDivisor = 16;

    /// <summary>Sorts by size in descending order, which packs the atlas tightly. Equal textures become adjacent.</summary>
    static readonly Comparison<FogNoiseMapping> s_CompareByNoiseSize = static (a, b) =>
        a.Pixels != b.Pixels ? b.Pixels.CompareTo(a.Pixels) : a.Noise.GetInstanceID().CompareTo(b.Noise.GetInstanceID());

    readonly List<LocalVolumetricFog> m_Volumes = [];
    int m_NoiseSizeDivisor = 1;

    /// <summary>The total number of requested pixels when the textures were last reduced in size.</summary>
    long m_PrevNoiseRequestPixelCount = long.MaxValue;
    bool isReported;

    public static LocalVolumetricFogManager manager => field ??= new();

    public Texture2DAtlas noiseAtlas => field ??= new(AtlasSize, AtlasSize, GraphicsFormat.R8G8B8A8_UNorm);

    public void RegisterVolume(LocalVolumetricFog volume) => m_Volumes.Add(volume);

    public void DeRegisterVolume(LocalVolumetricFog volume) => m_Volumes.Remove(volume);

    public List<LocalVolumetricFog> PrepareLocalVolumetricFogData() => m_Volumes;

    /// <summary>Sorts the noise textures and places them in the atlas. Returns the number of placed textures.</summary>
    public int UpdateNoisesAtlas(CommandBuffer cmd, List<FogNoiseMapping> mappings, List<Vector4> textureAtlasUVRects)
    {
        mappings.Sort(s_CompareByNoiseSize);
        long requested = 0;
        for (int i = 0; i < mappings.Count; i++)
            if (i == 0 || mappings[i].Noise != mappings[i - 1].Noise)
                requested += mappings[i].Pixels;
        int needed = Math.Max((int)MathF.Ceiling(MathF.Sqrt(requested / ((float)AtlasSize * AtlasSize))), 1);
        if (needed < m_NoiseSizeDivisor && requested < m_PrevNoiseRequestPixelCount)
        {
            noiseAtlas.Reset();
            m_NoiseSizeDivisor = needed;
        }
        if (FetchUVRects(cmd, mappings, textureAtlasUVRects))
            return textureAtlasUVRects.Count;
        // The noise textures of earlier frames may occupy the space.
        noiseAtlas.Reset();
        while (!FetchUVRects(cmd, mappings, textureAtlasUVRects))
        {
            noiseAtlas.Reset();
            m_NoiseSizeDivisor = Math.Max(m_NoiseSizeDivisor + 1, needed);
            m_PrevNoiseRequestPixelCount = requested;
        }
        return textureAtlasUVRects.Count;
    }

    /// <summary>
    /// Determines the atlas rectangles. Returns false if the textures must be reduced in size. Textures that do not fit at the
    /// smallest size are omitted.
    /// </summary>
    bool FetchUVRects(CommandBuffer cmd, List<FogNoiseMapping> mappings, List<Vector4> rectangles)
    {
        rectangles.Clear();
        foreach (FogNoiseMapping mapping in mappings)
        {
            int width = Math.Max(mapping.Noise.width / m_NoiseSizeDivisor, SmallestNoise);
            int height = Math.Max(mapping.Noise.height / m_NoiseSizeDivisor, SmallestNoise);
            if (noiseAtlas.Find(mapping.Noise, out Vector4 place))
                noiseAtlas.Refresh(cmd, mapping.Noise);
            else if (!noiseAtlas.Add(cmd, mapping.Noise, width, height, out place))
            {
                if (m_NoiseSizeDivisor <= k_MaxNoiseSizeDivisor)
                    return false;
                if (!isReported)
                    Debug.LogWarning(
                        "Fog noises atlas is extremely full! Some of the fog noises were discarded. Increase fog noises atlas space or "
                            + "reduce the amount of unique fog noises."
                    );
                isReported = true;
                return true;
            }
            // Inset the rectangle by half a texel, so that texture filtering does not include adjacent textures.
            const float Texel = 1f / AtlasSize;
            rectangles.Add(new(place.x - Texel, place.y - Texel, place.z + Texel * 0.5f, place.w + Texel * 0.5f));
        }
        return true;
    }
}

/// <summary>The noise texture of a fog box. The index refers to the list of visible boxes.</summary>
readonly record struct FogNoiseMapping(ushort visibleVolumetricFogIndex, Texture2D Noise)
{
    public long Pixels => (long)Noise.width * Noise.height;
}
