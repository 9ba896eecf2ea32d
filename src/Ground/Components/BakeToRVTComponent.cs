using Engine;
using NimbraRenderer.RVT;

namespace NimbraRenderer;

/// <summary>Marks a decal or a road: its mesh is painted into the tiles of the ground below it.</summary>
public sealed class BakeToRVTComponent : Component
{
    public RVTItemType m_ItemType;
}
