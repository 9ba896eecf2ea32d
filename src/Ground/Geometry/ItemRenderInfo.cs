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
    static readonly int isPainted = Shader.PropertyToID("_IsPainted");

    readonly MeshRenderer shown;
    readonly (Vector3, Quaternion, Vector3) place;
    bool hasLeft;
    public readonly RVTItemType itemType;

    /// <summary>Tells the item from others where lists of them are merged.</summary>
    public readonly int instanceID;
    public readonly int renderQueue;
    public readonly Matrix4x4 worldMat;
    public readonly Mesh? mesh;
    public readonly Material material;

    /// <summary>The ground that it covers.</summary>
    public readonly OBB obb;

    ItemRenderInfo(SceneObject obj, MeshRenderer shown, Material material)
    {
        (this.shown, place) = (shown, PlaceOf(obj.transform));
        itemType = obj.GetComponent<BakeToRVTComponent>()?.m_ItemType ?? RVTItemType.Decal;
        instanceID = obj.GetInstanceID();
        mesh = obj.GetComponent<MeshFilter>()?.sharedMesh;
        this.material = material;
        renderQueue = material.renderQueue;
        worldMat = obj.transform.localToWorldMatrix;
        obb = CoveredBy(obj.transform);
    }

    /// <summary>It can still be painted. What has gone since leaves no trace in the next tiles.</summary>
    public bool IsThere => !hasLeft && shown.Exists() && mesh.Exists() && material.Exists();

    /// <summary>It lies elsewhere on the ground than the tiles show. The ground may be moved with all that lies on it.</summary>
    public bool HasMoved => !place.Equals(PlaceOf(shown.transform));

    /// <summary>From now on the tiles show the object. Null, and a line in the log, for one without a material.</summary>
    public static ItemRenderInfo? Of(SceneObject obj)
    {
        if (obj.GetComponent<MeshRenderer>() is { sharedMaterial: { } material } shown && material.Exists())
        {
            SetPainted(shown, true);
            ItemRenderInfo item = new(obj, shown, material);
            if (obj.GetComponent<BakeToRVTComponent>() is { } marked)
                marked.Painted = item;
            return item;
        }
        Debug.LogError($"Scene {obj.scene?.name} RVT Item {obj.name}'s Material is missing");
        return null;
    }

    /// <summary>The next tiles do not show it any more: it is drawn by itself.</summary>
    public void Leave()
    {
        hasLeft = true;
        SetPainted(shown, false);
    }

    /// <summary>In the order in which they are painted.</summary>
    public int CompareTo(ItemRenderInfo? other) => renderQueue.CompareTo(other?.renderQueue ?? int.MinValue);

    static void SetPainted(MeshRenderer shown, bool painted)
    {
        MaterialPropertyBlock values = new();
        shown.GetPropertyBlock(values);
        values.SetFloat(isPainted, painted ? 1f : 0f);
        shown.SetPropertyBlock(values);
    }

    static (Vector3, Quaternion, Vector3) PlaceOf(Transform t) => (t.localPosition, t.localRotation, t.localScale);

    /// <summary>The box around the item before it was turned about the vertical axis, turned with it.</summary>
    OBB CoveredBy(Transform place)
    {
        Vector3 angles = place.eulerAngles;
        Vector3 at = place.position;
        Quaternion turnBack = Quaternion.Euler(angles.x, 0f, angles.z) * Quaternion.Inverse(place.rotation);
        Matrix4x4 unturned = Matrix4x4.Translate(at) * Matrix4x4.Rotate(turnBack) * Matrix4x4.Translate(at * -1f) * worldMat;
        Bounds box = mesh.Exists() ? mesh.bounds.Transform(unturned) : new(at, default);
        box.center = at + Quaternion.Euler(0f, angles.y, 0f) * (box.center - at);
        OBB ground = OBB.FromAABB(box);
        ground.rotation = -angles.y * Mathf.Deg2Rad;
        return ground;
    }
}
