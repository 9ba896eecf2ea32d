using Engine;
using NimbraRenderer.RVT;

namespace NimbraRenderer;

/// <summary>
/// Marks a decal or a road whose mesh is painted into the terrain tiles below it. If the object moves or its mesh or material
/// changes, it is rendered separately, above the tiles.
/// </summary>
public sealed class BakeToRVTComponent : Component
{
    public RVTItemType m_ItemType;

    /// <summary>Gets or sets the state of the object as it is painted in the tiles.</summary>
    internal ItemRenderInfo? Painted { get; set; }

    public override void LateUpdate()
    {
        if (Painted is null || !Painted.HasMoved && !Painted.LooksOtherwise)
            return;
        Painted.Leave();
        Painted = null;
        foreach (RVTComponent ground in SceneObject.FindComponents<RVTComponent>())
            ground.Refresh();
    }
}
