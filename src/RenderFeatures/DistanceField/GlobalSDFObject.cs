using Engine;

namespace NimbraRenderer.GlobalSDF;

/// <summary>
/// Puts the mesh of its object into the field of distances while the object is near the main camera. All positions are relative to that
/// camera.
/// </summary>
public sealed class GlobalSDFObject : Component
{
    const float RecordedMovement = 0.1f;
    const float CheckFrequecyTmp = 30f;
    const float RarestCheck = 160f;

    /// <summary>How much larger than the mesh its box is, in extents on each side.</summary>
    const float Padding = 0.1f;

    /// <summary>Off, the object stays where it is and the field forgets it.</summary>
    public bool ContributeGlobalSDF = true;

    /// <summary>The distances around its mesh.</summary>
    public GlobalSDFBrickAsset? SDFBrickAsset;

    MeshFilter? MeshFilter;
    Renderer? Renderer;
    bool isReady;
    bool IncludedInScene;
    int chechTimer;
    float CheckFrequecy = CheckFrequecyTmp;
    bool ContributeGlobalSDFTmp = true;

    /// <summary>Where the object was when it last was found to have moved.</summary>
    Vector3 PositionTmp;

    /// <summary>The object's share of the atlas, while it is registered.</summary>
    internal MeshBricks? Bricks { get; set; }

    /// <summary>The part of the field that the object may have changed; none before it is drawn there.</summary>
    internal SDFArea? Covered { get; private set; }

    /// <summary>Why it could not be registered when it last tried.</summary>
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

    /// <summary>Objects with the same number share their bricks; -1 without a mesh.</summary>
    public long GetMeshHashCode() =>
        GetSharedMesh() is { } mesh && mesh.Exists() && SDFBrickAsset.Exists()
            ? (long)mesh.GetInstanceID() << 32 | (uint)SDFBrickAsset.GetInstanceID()
            : -1;

    /// <summary>How far the object has moved since this last was not zero; small steps add up.</summary>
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

    /// <summary>The object as the kernels know it. Its place in the table of bricks is not filled in.</summary>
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

    /// <summary>The part of the field that has to be worked out anew because of this object; all zero when nothing has changed.</summary>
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

    /// <summary>Whether the object is within a clip map, or the last one that there is. Without a field it never is.</summary>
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

    /// <summary>The field has lost what it knew of the object.</summary>
    internal void Forget() => Covered = null;

    /// <summary>An object that gets another mesh leaves, and comes back with that one's bricks.</summary>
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

    /// <summary>The box of the picture of the object, so many times as large, seen from the object's own place.</summary>
    SDFArea BoxAround(float size)
    {
        Bounds world = Renderer!.bounds;
        Vector3 centre = world.center - transform.position;
        return new(centre - world.extents * size, centre + world.extents * size);
    }
}
