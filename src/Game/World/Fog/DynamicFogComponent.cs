using Engine;

namespace VoskEngine;

/// <summary>Marks an object of a scene as one of a dynamic fog.</summary>
public sealed class DynamicFogComponent : Component
{
    public int id;
    public bool isLock = true;

    public override void OnCreate() => sceneObject.layer = LayerMask.NameToLayer("DynamicFog");
}
