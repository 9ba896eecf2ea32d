using Engine;

namespace NimbraRenderer.GlobalSDF;

/// <summary>
/// Adds the mesh of the object to the global distance field while the object is near the main camera. All positions are relative
/// to this camera.
/// </summary>
public sealed class GlobalSDFObject : Component
{
    const float RecordedMovement = 0.1f;
    const float CheckFrequecyTmp = 30f;
    const float RarestCheck = 160f;

    /// <summary>The fraction by which the object's bounds are enlarged on each side.</summary>
    const float Padding = 0.1f;

    /// <summary>
    /// Whether the object is part of the distance field. If false, it stays registered but is removed from the field.
    /// </summary>
    public bool ContributeGlobalSDF = true;

    /// <summary>The distance field of the mesh.</summary>
    public GlobalSDFBrickAsset? SDFBrickAsset;

    MeshFilter? MeshFilter;
    Renderer? Renderer;
    bool isReady;
    bool IncludedInScene;
    int chechTimer;
    float CheckFrequecy = CheckFrequecyTmp;
    bool ContributeGlobalSDFTmp = true;

    /// <summary>The position at which the last movement was detected.</summary>
    Vector3 PositionTmp;

    /// <summary>Gets or sets the bricks of the mesh in the atlas, or null if the object is not registered.</summary>
    internal MeshBricks? Bricks { get; set; }

    /// <summary>
    /// Gets the area of the field that the object has affected, or null if it has not been drawn to the field yet.
    /// </summary>
    internal SDFArea? Covered { get; private set; }

    /// <summary>Gets or sets the reason why the last registration failed, or null.</summary>
    internal string? Refusal { get; set; }

    internal bool HasShape => GetSharedMesh().Exists() && Renderer.Exists();

    public override void Start()
    {
        MeshFilter = GetComponent<MeshFilter>();
        Renderer = GetComponent<Renderer>();
        if (!MeshFilter.Exists() || !Renderer.Exists())
            Debug.Log("No find MeshFilter or renderer");
        else if (!LoadMeshSDFBricksAsset())
            Debug.LogError($"{sceneObject.name} load sdf asset failed");
        else
            isReady = true;
    }

    public override void Update()
    {
        if (!isReady || ++chechTimer < CheckFrequecy)
            return;
        chechTimer = 0;
        if (BelongsToField() != IncludedInScene)
            Include(!IncludedInScene);
        float steps = CheckFrequecyTmp * MathF.Log(GetPosition().magnitude, 8f);
        CheckFrequecy = steps > CheckFrequecyTmp ? MathF.Min(steps, RarestCheck) : CheckFrequecyTmp;
    }

    public override void OnDisable()
    {
        if (IncludedInScene)
            Include(false);
        (chechTimer, CheckFrequecy) = (0, CheckFrequecyTmp);
    }

    public Vector3 GetPosition() => transform.position - GlobalSDFScene.SceneInstance.Centre;

    public Vector3 GetRotation() => transform.rotation.eulerAngles;

    public Vector3 GetScale() => transform.lossyScale;

    public Mesh? GetSharedMesh()
    {
        if (!MeshFilter.Exists())
            MeshFilter = GetComponent<MeshFilter>();
        return MeshFilter.Exists() ? MeshFilter.sharedMesh : null;
    }

    /// <summary>Returns a key that all objects with the same mesh and brick asset share, or -1 without a mesh.</summary>
    public long GetMeshHashCode() =>
        GetSharedMesh() is { } mesh && mesh.Exists() && SDFBrickAsset.Exists()
            ? (long)mesh.GetInstanceID() << 32 | (uint)SDFBrickAsset.GetInstanceID()
            : -1;

    /// <summary>Returns the movement since the last call that returned a value other than zero. Small movements add up.</summary>
    public Vector3 GetMoveDirection()
    {
        Vector3 position = GetPosition();
        Vector3 moved = position - PositionTmp;
        if (moved.magnitude <= RecordedMovement)
            return Vector3.zero;
        PositionTmp = position;
        return moved;
    }

    public bool ContributeGlobalSDFChanged()
    {
        bool changed = ContributeGlobalSDF != ContributeGlobalSDFTmp;
        ContributeGlobalSDFTmp = ContributeGlobalSDF;
        return changed;
    }

    /// <summary>Returns the object's data for the kernels. The caller must set the position in the brick table.</summary>
    public SDFObjectData GetSDFData()
    {
        Bounds mesh = GetSharedMesh()!.bounds;
        Vector3 padded = mesh.extents * (1f + Padding);
        return new()
        {
            bound = new(mesh.center - padded, mesh.center + padded),
            sceenBound = BoxAround(1f),
            transform = new()
            {
                Position = GetPosition(),
                Rotation = GetRotation(),
                Scale = GetScale(),
            },
        };
    }

    /// <summary>
    /// Returns the area of the field that must be updated because of this object. All values are zero if nothing has changed.
    /// </summary>
    public SDFArea GetUpdateBound()
    {
        Vector3 moved = GetMoveDirection();
        bool toggled = ContributeGlobalSDFChanged();
        bool changed = transform.hasChanged;
        transform.hasChanged = false;
        if (!changed && !toggled && moved == Vector3.zero && Covered is not null)
            return default;
        SDFArea now = BoxAround(1f + Padding).Moved(GetPosition());
        SDFArea area = now;
        area.Union(Covered ?? now);
        Covered = now;
        return area;
    }

    /// <summary>
    /// Returns whether the object is within a clip map, or within the last one if the index is too high. Always false if the
    /// field is disabled.
    /// </summary>
    public bool InsideGlobalSDFi(uint clipMap)
    {
        float reach = GlobalSDFScene.SceneInstance.ReachOf((int)Math.Min(clipMap, 3));
        Vector3 place = GetPosition();
        return MathF.Abs(place.x) < reach && MathF.Abs(place.y) < reach && MathF.Abs(place.z) < reach;
    }

    public bool LoadMeshSDFBricksAsset()
    {
        if (SDFBrickAsset.Exists())
            return true;
        Debug.LogError("Can't find sdf texture");
        return false;
    }

    /// <summary>Resets the affected area after the field has been cleared.</summary>
    internal void Forget() => Covered = null;

    /// <summary>
    /// Returns whether the object should be registered. An object whose mesh has changed is removed and registered again with the
    /// new bricks.
    /// </summary>
    bool BelongsToField() => HasShape && InsideGlobalSDFi(3) && (Bricks is null || Bricks.Key == GetMeshHashCode());

    void Include(bool include)
    {
        if (include)
            IncludedInScene = GlobalSDFScene.SceneInstance.AddSDFObject(this);
        else
        {
            IncludedInScene = false;
            GlobalSDFScene.SceneInstance.RemoveSDFObject(this);
        }
    }

    /// <summary>Returns the renderer's bounds relative to the object's position, scaled by a factor.</summary>
    SDFArea BoxAround(float size)
    {
        Bounds world = Renderer!.bounds;
        Vector3 centre = world.center - transform.position;
        return new(centre - world.extents * size, centre + world.extents * size);
    }
}
