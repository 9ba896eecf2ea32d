using Engine;

namespace VoskEngine;

/// <summary>Marks an object of a scene as one of a region of the map.</summary>
public sealed class SandboxRegionComp : Component
{
    public int id;
}
