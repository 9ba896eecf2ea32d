using Engine;

namespace VoskEngine;

/// <summary>Marks an object of a scene as one of a fog region.</summary>
public sealed class RegionFogComponent : Component
{
    public int id;

    public override void OnCreate() => sceneObject.layer = LayerMask.NameToLayer("RegionFog");
}
