using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>Manages all fog boxes and the texture atlas with their noise textures.</summary>
sealed class LocalVolumetricFogManager
{
    const int AtlasSize = 1024;
    const int MinNoiseSize = 4;

    /// <summary>
    /// The maximum divisor with which noise textures are reduced in size to fit into the atlas. With a higher divisor, textures
    /// that do not fit are omitted.
    /// </summary>
    const int maxNoiseSizeDivisor = 16;

    /// <summary>Sorts by size in descending order, which packs the atlas tightly. Equal textures become adjacent.</summary>
    static readonly Comparison<FogNoiseMapping> compareByNoiseSize = static (a, b) =>
        a.PixelCount != b.PixelCount
            ? b.PixelCount.CompareTo(a.PixelCount)
            : a.Noise.GetInstanceID().CompareTo(b.Noise.GetInstanceID());

    readonly List<LocalVolumetricFog> volumes = [];
    int noiseSizeDivisor = 1;

    /// <summary>The total number of requested pixels when the textures were last reduced in size.</summary>
    long prevNoiseRequestPixelCount = long.MaxValue;
    bool isOverflowReported;

    public static LocalVolumetricFogManager Instance => field ??= new();

    public Texture2DAtlas noiseAtlas => field ??= new(AtlasSize, AtlasSize, GraphicsFormat.R8G8B8A8_UNorm);

    public void RegisterVolume(LocalVolumetricFog volume) => volumes.Add(volume);

    public void DeRegisterVolume(LocalVolumetricFog volume) => volumes.Remove(volume);

    public List<LocalVolumetricFog> PrepareLocalVolumetricFogData() => volumes;

    /// <summary>Sorts the noise textures and places them in the atlas. Returns the number of placed textures.</summary>
    public int UpdateNoisesAtlas(CommandBuffer cmd, List<FogNoiseMapping> mappings, List<Vector4> textureAtlasUVRects)
    {
        mappings.Sort(compareByNoiseSize);
        long requestedPixels = 0;
        for (int i = 0; i < mappings.Count; i++)
            if (i == 0 || mappings[i].Noise != mappings[i - 1].Noise)
                requestedPixels += mappings[i].PixelCount;
        int neededDivisor = Math.Max((int)MathF.Ceiling(MathF.Sqrt(requestedPixels / ((float)AtlasSize * AtlasSize))), 1);
        if (neededDivisor < noiseSizeDivisor && requestedPixels < prevNoiseRequestPixelCount)
        {
            noiseAtlas.Reset();
            noiseSizeDivisor = neededDivisor;
        }
        if (FetchUVRects(cmd, mappings, textureAtlasUVRects))
            return textureAtlasUVRects.Count;
        // The noise textures of earlier frames may occupy the space.
        noiseAtlas.Reset();
        while (!FetchUVRects(cmd, mappings, textureAtlasUVRects))
        {
            noiseAtlas.Reset();
            noiseSizeDivisor = Math.Max(noiseSizeDivisor + 1, neededDivisor);
            prevNoiseRequestPixelCount = requestedPixels;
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
            int width = Math.Max(mapping.Noise.width / noiseSizeDivisor, MinNoiseSize);
            int height = Math.Max(mapping.Noise.height / noiseSizeDivisor, MinNoiseSize);
            if (noiseAtlas.Find(mapping.Noise, out Vector4 uvRect))
                noiseAtlas.Refresh(cmd, mapping.Noise);
            else if (!noiseAtlas.Add(cmd, mapping.Noise, width, height, out uvRect))
            {
                if (noiseSizeDivisor <= maxNoiseSizeDivisor)
                    return false;
                if (!isOverflowReported)
                    Debug.LogWarning(
                        "Fog noises atlas is extremely full! Some of the fog noises were discarded. Increase fog noises atlas space or "
                            + "reduce the amount of unique fog noises."
                    );
                isOverflowReported = true;
                return true;
            }
            // Inset the rectangle by half a texel, so that texture filtering does not include adjacent textures.
            const float TexelSize = 1f / AtlasSize;
            rectangles.Add(
                new(uvRect.x - TexelSize, uvRect.y - TexelSize, uvRect.z + TexelSize * 0.5f, uvRect.w + TexelSize * 0.5f)
            );
        }
        return true;
    }
}

/// <summary>The noise texture of a fog box. The index refers to the list of visible boxes.</summary>
readonly record struct FogNoiseMapping(ushort visibleVolumetricFogIndex, Texture2D Noise)
{
    public long PixelCount => (long)Noise.width * Noise.height;
}
