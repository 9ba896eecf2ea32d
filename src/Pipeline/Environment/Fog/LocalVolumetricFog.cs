using Engine;

namespace NimbraRenderer;

/// <summary>
/// A box of fog around the object. It is only visible while a volume has volumetric fog enabled. The densities of overlapping
/// boxes are added.
/// </summary>
public sealed class LocalVolumetricFog : Component
{
    public LocalVolumetricFogArtistParameters parameters = new(Color.white, 1f);

    public override void OnEnable() => LocalVolumetricFogManager.Instance.RegisterVolume(this);

    public override void OnDisable() => LocalVolumetricFogManager.Instance.DeRegisterVolume(this);
}
