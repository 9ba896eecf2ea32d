using Engine;

namespace NimbraRenderer;

/// <summary>A box of fog around its object, seen while a volume has volumetric fog. Where boxes overlap, their fogs add up.</summary>
public sealed class LocalVolumetricFog : Component
{
    public LocalVolumetricFogArtistParameters parameters = new(Color.white, 1f);

    public override void OnEnable() => LocalVolumetricFogManager.manager.RegisterVolume(this);

    public override void OnDisable() => LocalVolumetricFogManager.manager.DeRegisterVolume(this);
}
