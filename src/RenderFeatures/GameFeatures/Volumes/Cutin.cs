namespace Engine.Rendering;

/// <summary>Kept for stored profiles: <see cref="NimbraRenderer.CutinAsset"/> switches the effect.</summary>
[ScriptApi]
public sealed class Cutin : VolumeComponent
{
    public bool IsActive() => false;

    public bool IsTileCompatible() => false;
}
