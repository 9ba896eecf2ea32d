using Engine;

namespace NimbraRenderer;

/// <summary>Knows all boxes of fog, and keeps the noises that make them patchy.</summary>
sealed class LocalVolumetricFogManager
{
    const int AtlasSize = 1024;

    readonly List<LocalVolumetricFog> m_Volumes = [];

    public static LocalVolumetricFogManager manager => field ??= new();

    public PictureAtlas noiseAtlas =>
        field ??= new(
            "Fog Noise Atlas",
            new(AtlasSize, AtlasSize),
            GraphicsFormat.R8G8B8A8_UNorm,
            "Fog noises atlas is extremely full! Some of the fog noises were discarded. Increase fog noises atlas space or "
                + "reduce the amount of unique fog noises."
        );

    public void RegisterVolume(LocalVolumetricFog volume) => m_Volumes.Add(volume);

    public void DeRegisterVolume(LocalVolumetricFog volume) => m_Volumes.Remove(volume);

    public List<LocalVolumetricFog> PrepareLocalVolumetricFogData() => m_Volumes;
}
