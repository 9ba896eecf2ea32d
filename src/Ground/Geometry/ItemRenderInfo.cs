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
    readonly MeshRenderer renderer;
    readonly MeshFilter? meshFilter;
    readonly bool wasActive;

    /// <summary>
    /// The movable terrain below the item and the inverse of its matrix at the time of painting, or null if the terrain is fixed.
    /// </summary>
    readonly (Transform Transform, Matrix4x4 InitialInverse)? terrain;
    bool isExcluded;
    public readonly RVTItemType itemType;

    /// <summary>The instance ID of the object, which identifies the item when lists are merged.</summary>
    public readonly int instanceID;
    public readonly int renderQueue;
    public readonly Matrix4x4 worldMat;
    public readonly Mesh? mesh;
    public readonly Material material;

    /// <summary>The area that the item covers.</summary>
    public readonly OBB obb;

    ItemRenderInfo(SceneObject obj, MeshRenderer renderer, Material material, Transform? terrain)
    {
        (this.renderer, wasActive) = (renderer, obj.activeInHierarchy);
        this.terrain = terrain is null ? null : (terrain, terrain.worldToLocalMatrix);
        itemType = obj.GetComponent<BakeToRVTComponent>()?.m_ItemType ?? RVTItemType.Decal;
        instanceID = obj.GetInstanceID();
        meshFilter = obj.GetComponent<MeshFilter>();
        mesh = meshFilter?.sharedMesh;
        this.material = material;
        renderQueue = material.renderQueue;
        worldMat = obj.transform.localToWorldMatrix;
        obb = CalculateArea(obj.transform);
    }

    /// <summary>Gets whether the item can still be painted. Items that were destroyed are missing in new tiles.</summary>
    public bool CanBePainted => !isExcluded && renderer.Exists() && mesh.Exists() && material.Exists();

    /// <summary>Gets whether the item was disabled after it had been painted.</summary>
    public bool WasDisabled => wasActive && renderer.Exists() && !renderer.sceneObject.activeInHierarchy;

    /// <summary>Gets whether the item has moved relative to the terrain since it was painted.</summary>
    public bool HasMoved
    {
        get
        {
            Matrix4x4 currentMatrix = renderer.transform.localToWorldMatrix;
            if (currentMatrix.Equals(worldMat))
                return false;
            return terrain is not { } movable
                || !movable.Transform.Exists()
                || !AreAlmostEqual(currentMatrix, movable.Transform.localToWorldMatrix * movable.InitialInverse * worldMat);
        }
    }

    /// <summary>Gets whether the mesh or material has changed since the item was painted.</summary>
    public bool HasAppearanceChanged => renderer.sharedMaterial != material || meshFilter?.sharedMesh != mesh;

    /// <summary>
    /// Creates the item of an object and marks the object as painted. Returns null and logs an error if it has no material.
    /// </summary>
    /// <param name="terrain">The terrain below the object, if it can be moved together with its items.</param>
    public static ItemRenderInfo? Create(SceneObject obj, Transform? terrain = null)
    {
        if (obj.GetComponent<MeshRenderer>() is { sharedMaterial: { } material } renderer && material.Exists())
        {
            renderer.SetKeyword(TerrainInfo.TilesKeyword);
            ItemRenderInfo item = new(obj, renderer, material, terrain);
            if (obj.GetComponent<BakeToRVTComponent>() is { } component)
                component.PaintedItem = item;
            return item;
        }
        Debug.LogError($"Scene {obj.scene?.name} RVT Item {obj.name}'s Material is missing");
        return null;
    }

    /// <summary>Excludes the item from tiles that are painted later, and renders the object separately again.</summary>
    public void ExcludeFromTiles()
    {
        isExcluded = true;
        renderer.SetKeyword(null);
    }

    /// <summary>Compares the painting order of two items.</summary>
    public int CompareTo(ItemRenderInfo? other) => renderQueue.CompareTo(other?.renderQueue ?? int.MinValue);

    /// <summary>Compares matrices with a tolerance for rounding errors.</summary>
    static bool AreAlmostEqual(in Matrix4x4 a, in Matrix4x4 b)
    {
        const float Tolerance = 0.005f;
        for (int column = 0; column < 4; column++)
            if ((a.GetColumn(column) - b.GetColumn(column)).magnitude > Tolerance)
                return false;
        return true;
    }

    /// <summary>
    /// Returns the oriented rectangle that covers the item: the bounds that the item has without its rotation around the
    /// vertical axis, rotated by the angle of that rotation.
    /// </summary>
    OBB CalculateArea(Transform transform)
    {
        Vector3 angles = transform.eulerAngles;
        Vector3 position = transform.position;
        Quaternion yawRemoval = Quaternion.Euler(angles.x, 0f, angles.z) * Quaternion.Inverse(transform.rotation);
        Matrix4x4 matrixWithoutYaw =
            Matrix4x4.Translate(position) * Matrix4x4.Rotate(yawRemoval) * Matrix4x4.Translate(position * -1f) * worldMat;
        Bounds box = mesh.Exists() ? mesh.bounds.Transform(matrixWithoutYaw) : new(position, default);
        box.center = position + Quaternion.Euler(0f, angles.y, 0f) * (box.center - position);
        var area = OBB.FromAABB(box);
        area.rotation = -angles.y * Mathf.Deg2Rad;
        return area;
    }
}
