using Engine;
using NimbraRenderer.RVT;

namespace NimbraRenderer;

/// <summary>
/// Marks a decal or a road: its mesh is painted into the tiles of the ground below it. Once it is moved, or gets another mesh or
/// material, it is drawn by itself, over the tiles.
/// </summary>
public sealed class BakeToRVTComponent : Component
{
    public RVTItemType m_ItemType;

    /// <summary>What the tiles show of it.</summary>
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
