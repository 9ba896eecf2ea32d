using Engine;

namespace NimbraRenderer.RVT;

/// <summary>What lies on the ground and is painted into its tiles.</summary>
public enum RVTItemType
{
    Decal = 0,
    Road = 1,
}

/// <summary>One such thing.</summary>
public sealed class ItemRenderInfo : IComparable<ItemRenderInfo>
{
    public RVTItemType itemType;

    /// <summary>Tells the item from others where lists of them are merged.</summary>
    public int instanceID;
    public int renderQueue;
    public Matrix4x4 worldMat;
    public Mesh? mesh;
    public Material? material;

    /// <summary>In the order in which they are painted.</summary>
    public int CompareTo(ItemRenderInfo? other) => renderQueue.CompareTo(other?.renderQueue ?? int.MinValue);
}
