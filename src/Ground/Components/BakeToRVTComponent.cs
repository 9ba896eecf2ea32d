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

    /// <summary>
    /// Gets or sets the object's state when it was painted into the tiles, or null if the tiles do not contain it.
    /// </summary>
    internal ItemRenderInfo? PaintedItem { get; set; }

    public override void LateUpdate()
    {
        if (PaintedItem is null || !PaintedItem.HasMoved && !PaintedItem.HasAppearanceChanged)
            return;
        PaintedItem.ExcludeFromTiles();
        PaintedItem = null;
        foreach (RVTComponent terrain in SceneObject.FindComponents<RVTComponent>())
            terrain.Refresh();
    }
}
