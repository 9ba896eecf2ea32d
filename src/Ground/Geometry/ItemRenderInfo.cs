using Engine;

namespace NimbraRenderer.RVT;

/// <summary>The types of items that are painted into terrain tiles.</summary>
public enum RVTItemType
{
    Decal = 0,
    Road = 1,
}

/// <summary>An item that is painted into terrain tiles.</summary>
public sealed class ItemRenderInfo : IComparable<ItemRenderInfo>
{
    readonly MeshRenderer shown;
    readonly MeshFilter? shape;
    readonly bool wasOn;

    /// <summary>
    /// The movable terrain below the item and the inverse of its matrix at the time of painting, or null if the terrain is fixed.
    /// </summary>
    readonly (Transform Moving, Matrix4x4 Back)? ground;
    bool hasLeft;
    public readonly RVTItemType itemType;

    /// <summary>The instance ID of the object, which identifies the item when lists are merged.</summary>
    public readonly int instanceID;
    public readonly int renderQueue;
    public readonly Matrix4x4 worldMat;
    public readonly Mesh? mesh;
    public readonly Material material;

    /// <summary>The area that the item covers.</summary>
    public readonly OBB obb;

    ItemRenderInfo(SceneObject obj, MeshRenderer shown, Material material, Transform? ground)
    {
        (this.shown, wasOn) = (shown, obj.activeInHierarchy);
        this.ground = ground is null ? null : (ground, ground.worldToLocalMatrix);
        itemType = obj.GetComponent<BakeToRVTComponent>()?.m_ItemType ?? RVTItemType.Decal;
        instanceID = obj.GetInstanceID();
        shape = obj.GetComponent<MeshFilter>();
        mesh = shape?.sharedMesh;
        this.material = material;
        renderQueue = material.renderQueue;
        worldMat = obj.transform.localToWorldMatrix;
        obb = CoveredBy(obj.transform);
    }

    /// <summary>Gets whether the item can still be painted. Items that were destroyed are missing in new tiles.</summary>
    public bool IsThere => !hasLeft && shown.Exists() && mesh.Exists() && material.Exists();

    /// <summary>Gets whether the item was disabled after it had been painted.</summary>
    public bool IsSwitchedOff => wasOn && shown.Exists() && !shown.sceneObject.activeInHierarchy;

    /// <summary>Gets whether the item has moved relative to the terrain since it was painted.</summary>
    public bool HasMoved
    {
        get
        {
            Matrix4x4 now = shown.transform.localToWorldMatrix;
            if (now.Equals(worldMat))
                return false;
            return ground is not { } g || !g.Moving.Exists() || !IsNear(now, g.Moving.localToWorldMatrix * g.Back * worldMat);
        }
    }

    /// <summary>Gets whether the mesh or material has changed since the item was painted.</summary>
    public bool LooksOtherwise => shown.sharedMaterial != material || shape?.sharedMesh != mesh;

    /// <summary>
    /// Creates the item of an object and marks the object as painted. Returns null and logs an error if it has no material.
    /// </summary>
    /// <param name="ground">The terrain below the object, if it can be moved together with its items.</param>
    public static ItemRenderInfo? Of(SceneObject obj, Transform? ground = null)
    {
        if (obj.GetComponent<MeshRenderer>() is { sharedMaterial: { } material } shown && material.Exists())
        {
            shown.SetKeyword(TerrainInfo.InTiles);
            ItemRenderInfo item = new(obj, shown, material, ground);
            if (obj.GetComponent<BakeToRVTComponent>() is { } marked)
                marked.Painted = item;
            return item;
        }
        Debug.LogError($"Scene {obj.scene?.name} RVT Item {obj.name}'s Material is missing");
        return null;
    }

    /// <summary>Removes the item from new tiles and renders the object separately again.</summary>
    public void Leave()
    {
        hasLeft = true;
        shown.SetKeyword(null);
    }

    /// <summary>Sorts items in painting order.</summary>
    public int CompareTo(ItemRenderInfo? other) => renderQueue.CompareTo(other?.renderQueue ?? int.MinValue);

    /// <summary>Compares matrices with a tolerance for rounding errors.</summary>
    static bool IsNear(in Matrix4x4 a, in Matrix4x4 b)
    {
        const float Tolerance = 0.005f;
        for (int column = 0; column < 4; column++)
            if ((a.GetColumn(column) - b.GetColumn(column)).magnitude > Tolerance)
                return false;
        return true;
    }

    /// <summary>
    /// Returns the oriented rectangle that covers the item: its bounds before the rotation around the vertical axis, rotated by
    /// the same angle.
    /// </summary>
    OBB CoveredBy(Transform place)
    {
        Vector3 angles = place.eulerAngles;
        Vector3 at = place.position;
        Quaternion turnBack = Quaternion.Euler(angles.x, 0f, angles.z) * Quaternion.Inverse(place.rotation);
        Matrix4x4 unturned = Matrix4x4.Translate(at) * Matrix4x4.Rotate(turnBack) * Matrix4x4.Translate(at * -1f) * worldMat;
        Bounds box = mesh.Exists() ? mesh.bounds.Transform(unturned) : new(at, default);
        box.center = at + Quaternion.Euler(0f, angles.y, 0f) * (box.center - at);
        var ground = OBB.FromAABB(box);
        ground.rotation = -angles.y * Mathf.Deg2Rad;
        return ground;
    }
}
