using Engine;

namespace VoskEngine;

/// <summary>Marks an object that belongs to a dynamic fog area.</summary>
public sealed class DynamicFogComponent : Component
{
    public int id;
    public bool isLock = true;

    public override void OnCreate() => sceneObject.layer = LayerMask.NameToLayer("DynamicFog");
}
