using Engine;

namespace NimbraRenderer.GlobalSDF;

/// <summary>
/// Adds the mesh of the object to the global distance field while the object is near the main camera. All positions are relative
/// to this camera.
/// </summary>
public sealed class GlobalSDFObject : Component
{
    const float MinMovement = 0.1f;
    const float CheckFrequecyTmp = 30f;
    const float MaxCheckInterval = 160f;

    /// <summary>The fraction by which the object's bounds are enlarged on each side.</summary>
    const float Padding = 0.1f;

    /// <summary>
    /// Whether the object is part of the distance field. If false, it stays registered but is removed from the field.
    /// </summary>
    public bool ContributeGlobalSDF = true;

    /// <summary>The distance field of the mesh.</summary>
    public GlobalSDFBrickAsset? SDFBrickAsset;

    MeshFilter? MeshFilter;
    Renderer? renderer;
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
    internal SDFArea? CoveredArea { get; private set; }

    /// <summary>Gets or sets the reason why the last registration failed, or null.</summary>
    internal string? RejectionReason { get; set; }

    internal bool IsRenderable => GetSharedMesh().Exists() && renderer.Exists();

    public override void Start()
    {
        MeshFilter = GetComponent<MeshFilter>();
        renderer = GetComponent<Renderer>();
        if (!MeshFilter.Exists() || !renderer.Exists())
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
        if (ShouldBeRegistered() != IncludedInScene)
            SetIncluded(!IncludedInScene);
        float interval = CheckFrequecyTmp * MathF.Log(GetPosition().magnitude, 8f);
        CheckFrequecy = interval > CheckFrequecyTmp ? MathF.Min(interval, MaxCheckInterval) : CheckFrequecyTmp;
    }

    public override void OnDisable()
    {
        if (IncludedInScene)
            SetIncluded(false);
        (chechTimer, CheckFrequecy) = (0, CheckFrequecyTmp);
    }

    public Vector3 GetPosition() => transform.position - GlobalSDFScene.SceneInstance.Center;

    public Vector3 GetRotation() => transform.rotation.eulerAngles;

    public Vector3 GetScale() => transform.lossyScale;

    public Mesh? GetSharedMesh()
    {
        if (!MeshFilter.Exists())
            MeshFilter = GetComponent<MeshFilter>();
        return MeshFilter.Exists() ? MeshFilter.sharedMesh : null;
    }

    /// <summary>Returns a key that all objects with the same mesh and brick asset share, or -1 if either is missing.</summary>
    public long GetMeshHashCode() =>
        GetSharedMesh() is { } mesh && mesh.Exists() && SDFBrickAsset.Exists()
            ? (long)mesh.GetInstanceID() << 32 | (uint)SDFBrickAsset.GetInstanceID()
            : -1;

    /// <summary>
    /// Returns the movement relative to the main camera since the last call that returned a value other than zero. Small
    /// movements add up.
    /// </summary>
    public Vector3 GetMoveDirection()
    {
        Vector3 position = GetPosition();
        Vector3 movement = position - PositionTmp;
        if (movement.magnitude <= MinMovement)
            return Vector3.zero;
        PositionTmp = position;
        return movement;
    }

    public bool ContributeGlobalSDFChanged()
    {
        bool changed = ContributeGlobalSDF != ContributeGlobalSDFTmp;
        ContributeGlobalSDFTmp = ContributeGlobalSDF;
        return changed;
    }

    /// <summary>
    /// Returns the object's data for the kernels. The caller must set the fields that describe the cells of the mesh.
    /// </summary>
    public SDFObjectData GetSDFData()
    {
        Bounds meshBounds = GetSharedMesh()!.bounds;
        Vector3 extents = meshBounds.extents * (1f + Padding);
        return new()
        {
            bound = new(meshBounds.center - extents, meshBounds.center + extents),
            sceenBound = GetScaledBounds(1f),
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
        Vector3 movement = GetMoveDirection();
        bool toggled = ContributeGlobalSDFChanged();
        bool changed = transform.hasChanged;
        transform.hasChanged = false;
        if (!changed && !toggled && movement == Vector3.zero && CoveredArea is not null)
            return default;
        SDFArea currentArea = GetScaledBounds(1f + Padding).Translate(GetPosition());
        SDFArea area = currentArea;
        area.Union(CoveredArea ?? currentArea);
        CoveredArea = currentArea;
        return area;
    }

    /// <summary>
    /// Returns whether the object is within a clip map, or within the last one if the index is too high. Always false if the
    /// field is disabled.
    /// </summary>
    public bool InsideGlobalSDFi(uint clipMap)
    {
        float extent = GlobalSDFScene.SceneInstance.GetClipMapExtent((int)Math.Min(clipMap, 3));
        Vector3 position = GetPosition();
        return MathF.Abs(position.x) < extent && MathF.Abs(position.y) < extent && MathF.Abs(position.z) < extent;
    }

    public bool LoadMeshSDFBricksAsset()
    {
        if (SDFBrickAsset.Exists())
            return true;
        Debug.LogError("Can't find sdf texture");
        return false;
    }

    /// <summary>Resets the affected area after the field has been cleared.</summary>
    internal void ResetCoveredArea() => CoveredArea = null;

    /// <summary>
    /// Returns whether the object should be registered. An object whose mesh has changed is removed and registered again with the
    /// new bricks.
    /// </summary>
    bool ShouldBeRegistered() => IsRenderable && InsideGlobalSDFi(3) && (Bricks is null || Bricks.Key == GetMeshHashCode());

    void SetIncluded(bool isIncluded)
    {
        if (isIncluded)
            IncludedInScene = GlobalSDFScene.SceneInstance.AddSDFObject(this);
        else
        {
            IncludedInScene = false;
            GlobalSDFScene.SceneInstance.RemoveSDFObject(this);
        }
    }

    /// <summary>Returns the renderer's bounds relative to the object's position, scaled by a factor.</summary>
    SDFArea GetScaledBounds(float scale)
    {
        Bounds worldBounds = renderer!.bounds;
        Vector3 center = worldBounds.center - transform.position;
        return new(center - worldBounds.extents * scale, center + worldBounds.extents * scale);
    }
}
