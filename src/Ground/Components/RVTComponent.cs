using Engine;
using NimbraRenderer.RVT;

namespace NimbraRenderer;

/// <summary>The ground of a scene, drawn from tiles. It stands on the root object "RVTVolume-" and the name of the scene.</summary>
[ScriptApi]
public abstract class RVTComponent : Component
{
    /// <summary>The component has switched its own object off, because its scene is not the active one.</summary>
    public bool m_Sleeping;

    public VirtualTextureSystem RVTSystem { get; } = new();

    /// <summary>Gives the tiles back.</summary>
    public void Dispose() => RVTSystem.Dispose();

    /// <summary>Paints everything anew.</summary>
    public void Refresh() => RVTSystem.Refresh();
}
