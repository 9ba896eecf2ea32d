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
    readonly MeshRenderer shown;
    readonly MeshFilter? shape;
    readonly bool wasOn;

    /// <summary>Where the ground was that moves the item along with it; null for ground that stays.</summary>
    readonly (Transform Moving, Matrix4x4 Back)? ground;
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

    /// <summary>It can still be painted. What has gone since leaves no trace in the next tiles.</summary>
    public bool IsThere => !hasLeft && shown.Exists() && mesh.Exists() && material.Exists();

    /// <summary>Somebody has switched it off since.</summary>
    public bool IsSwitchedOff => wasOn && shown.Exists() && !shown.sceneObject.activeInHierarchy;

    /// <summary>It lies elsewhere on the ground than the tiles show.</summary>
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

    /// <summary>It has got another mesh or material than the tiles show.</summary>
    public bool LooksOtherwise => shown.sharedMaterial != material || shape?.sharedMesh != mesh;

    /// <summary>From now on the tiles show the object. Null, and a line in the log, for one without a material.</summary>
    /// <param name="ground">What the object lies on, where that may be moved with all that lies on it.</param>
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

    /// <summary>The next tiles do not show it any more: it is drawn by itself.</summary>
    public void Leave()
    {
        hasLeft = true;
        shown.SetKeyword(null);
    }

    /// <summary>In the order in which they are painted.</summary>
    public int CompareTo(ItemRenderInfo? other) => renderQueue.CompareTo(other?.renderQueue ?? int.MinValue);

    /// <summary>But for what is lost on the way from one place to the other.</summary>
    static bool IsNear(in Matrix4x4 a, in Matrix4x4 b)
    {
        const float Tolerance = 0.005f;
        for (int column = 0; column < 4; column++)
            if ((a.GetColumn(column) - b.GetColumn(column)).magnitude > Tolerance)
                return false;
        return true;
    }

    /// <summary>The box around the item before it was turned about the vertical axis, turned with it.</summary>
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
