using Engine;

namespace VoskEngine;

/// <summary>Marks an object that belongs to a region of the map.</summary>
public sealed class SandboxRegionComp : Component
{
    public int id;
}
