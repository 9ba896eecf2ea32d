using Engine;

namespace VoskEngine;

/// <summary>Marks an object that belongs to a fog region.</summary>
public sealed class RegionFogComponent : Component
{
    public int id;

    public override void OnCreate() => sceneObject.layer = LayerMask.NameToLayer("RegionFog");
}
