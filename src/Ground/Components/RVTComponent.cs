using Engine;
using NimbraRenderer.RVT;

namespace NimbraRenderer;

/// <summary>
/// The ground of a scene, drawn from tiles. It stands on the root object "RVTVolume-" and the name of the scene, and works while that
/// scene is the active one.
/// </summary>
[ScriptApi]
[UpdateOrder(UpdateOrderAttribute.Followers)]
public abstract class RVTComponent : Component
{
    public bool m_EnableRVT = true;

    /// <summary>The heights of the ground are painted too.</summary>
    public bool m_GenerateVirtualHeightmap;

    /// <summary>How much of the world a tile covers along a side, and how many texels.</summary>
    public int m_MapTileSize = 2;
    public int m_PhysicalTileSize = 128;

    /// <summary>For an open world: in which form the graphics device knows where its tiles are. One sees no difference.</summary>
    public PageTableType m_PageTableType;

    /// <summary>The lowest and the highest ground of each tile, row by row. Without it the ground is asked for a little too widely.</summary>
    public Vector2[]? m_TileHeightInfo;

    /// <summary>The component has switched its own object off, because its scene is not the active one.</summary>
    [NotStored]
    public bool m_Sleeping;

    Transform? m_MainPlayer;
    UpdateWorker? worker;

    [NoVAzaviz]
    public VirtualTextureSystem RVTSystem { get; } = new();

    /// <summary>Null until it is first needed.</summary>
    protected RVTVolumeBase? m_Volume { get; private set; }

    /// <summary>Made when it is first needed: whoever adds the component has set its fields by then.</summary>
    protected RVTVolumeBase? Volume => m_Volume ??= InitVolume();

    /// <summary>The ground gets its shape from here too, with or without tiles.</summary>
    protected virtual bool HasShape => false;

    protected bool IsInActiveScene => sceneObject.scene == SceneManager.activeScene;

    /// <summary>
    /// The lowest and the highest of some points of a tile, as rays from above find them on the layer "Terrain". A point without ground
    /// counts as 0.
    /// </summary>
    /// <param name="delta">How far the points are apart.</param>
    public static Vector2 GetMinMaxHeight(int tileX, int tileZ, int tileSize, Vector3 origin, float delta)
    {
        const int MostAlongSide = 4096;
        // With more points it would measure for minutes, or for ever.
        if (!(delta > 0f && tileSize / delta <= MostAlongSide))
            throw new ArgumentOutOfRangeException(nameof(delta), $"steps of {delta} are too small for a tile of {tileSize}");
        MeasureTile(tileX, tileZ, tileSize, origin, delta, out Vector2 range);
        return range;
    }

    /// <summary>Fine detail is needed around the player from now on, and no longer around the camera.</summary>
    public void SetMainPlayer(Transform? transform) => m_MainPlayer = transform;

    public void EnableRVT(bool enable) => m_EnableRVT = enable;

    /// <summary>Gives the tiles back.</summary>
    public void Dispose()
    {
        WaitForWorker();
        RVTSystem.Dispose();
    }

    /// <summary>Paints everything anew.</summary>
    public void Refresh() => RVTSystem.Refresh();

    /// <summary>Shows which detail each tile is asked for: see <see cref="CommonQuadTree.ShowLODInfo"/>.</summary>
    public void ShowLODInfo(bool show)
    {
        WaitForWorker();
        m_Volume?.ShowLODInfo(sceneObject.scene?.name ?? "", show);
    }

    public void UpdateLODInfo()
    {
        WaitForWorker();
        m_Volume?.UpdateLODInfo();
    }

    /// <summary>Nothing marks the level of a tile: they are only painted anew.</summary>
    public void ShowMipInfo(bool show) => Refresh();

    // A scene has no preview outside of the game.
    public void StartPreview() { }

    public void StopPreview() { }

    public void UpdatePreviewRVT() { }

    public override void OnEnable()
    {
        m_Sleeping = false;
        // Also while it sleeps.
        SceneManager.ActiveSceneChanged -= OnActiveSceneChanged;
        SceneManager.ActiveSceneChanged += OnActiveSceneChanged;
        // Right after the cameras: the next tiles are found while the picture is still being finished.
        Frame.Rendering.Add(GoOn, order: 1);
    }

    public override void Start() => SleepOrWake();

    public override void OnDisable()
    {
        Frame.Rendering.Remove(GoOn);
        RVTSystem.m_EnableRVT = false;
    }

    public override void LateUpdate() => UpdateMethod();

    public override void OnDestroy()
    {
        SceneManager.ActiveSceneChanged -= OnActiveSceneChanged;
        worker?.End();
        RVTSystem.Dispose();
        m_Volume?.Dispose();
    }

    protected virtual void UpdateMethod()
    {
        bool wantsTiles = m_EnableRVT && RVTSystem.HasPainter;
        RVTVolumeBase? volume = IsInActiveScene && (wantsTiles || HasShape) ? Volume : null;
        // While nobody finds out what the camera sees, the tiles are of no use.
        RVTSystem.m_EnableRVT = wantsTiles && volume is { m_Valid: true };
        if (volume is not { m_Valid: true })
            return;
        if (worker is null)
        {
            InitVirtualTexture(volume);
            worker = new(RVTSystem, volume);
        }
        (VirtualTextureSystem.InUse, RVTSystem.Onlookers.Layer) = (RVTSystem, sceneObject.layer);
        RVTSystem.IsWithoutTiles = !wantsTiles || Camera.main is null;
        // Tiles are for the main camera alone, the shape of the ground is for all.
        if ((Camera.main ?? RVTSystem.Onlookers.Any) is not { } camera)
            return;
        Vector3 position = (m_MainPlayer.Exists() ? m_MainPlayer : camera.transform).position;
        worker.Wake(new(Time.frameCount, position, camera.cameraToWorldMatrix, camera.projectionMatrix));
    }

    /// <summary>Makes a volume of what the scene says; one that is not valid where that makes no sense.</summary>
    protected abstract RVTVolumeBase? InitVolume();

    void InitVirtualTexture(RVTVolumeBase volume) =>
        volume.InitVirtualTextures(
            RVTSystem,
            m_GenerateVirtualHeightmap
                ? RuntimeVirtualTextureType.AlbedoNormalRoughnessSpecular_WoldHeight
                : RuntimeVirtualTextureType.AlbedoNormalRoughnessSpecular
        );

    /// <summary>
    /// The table of heights of a map. A tile without ground has its lowest and highest in reverse: nobody asks for it. Null, and a line in
    /// the log, when no ray has found any ground.
    /// </summary>
    protected Vector2[]? MeasureTiles(int countX, int countZ, int tileSize, Vector3 origin, float delta)
    {
        var heights = new Vector2[countX * countZ];
        for (int i = 0; i < heights.Length; i++)
        {
            if (!MeasureTile(i % countX, i / countX, tileSize, origin, delta, out heights[i]))
                heights[i] = new(1f, -1f);
        }
        if (Array.Exists(heights, static tile => tile.x <= tile.y))
            return heights;
        Debug.LogError($"The ground of {name} cannot be measured: it has no collider.");
        return null;
    }

    /// <summary>What lies on the ground of this scene.</summary>
    /// <param name="ground">The ground, where that may be moved with all that lies on it.</param>
    protected List<ItemRenderInfo> CollectItemInfo(bool includeInactive, Transform? ground = null)
    {
        List<ItemRenderInfo> items = [];
        foreach (BakeToRVTComponent marked in SceneObject.FindComponents<BakeToRVTComponent>(includeInactive))
        {
            if (marked.sceneObject.scene == sceneObject.scene && ItemRenderInfo.Of(marked.sceneObject, ground) is { } item)
                items.Add(item);
        }
        return items;
    }

    /// <summary>False when there is no ground at any of the points.</summary>
    static bool MeasureTile(int tileX, int tileZ, int tileSize, Vector3 origin, float delta, out Vector2 range)
    {
        const float Top = 1000f;
        const float Reach = 10000f;
        int terrain = LayerMask.GetMask("Terrain");
        bool hasGround = false;
        range = new(float.MaxValue, -float.MaxValue);
        for (float u = 0f; u < tileSize; u += delta)
        {
            for (float v = 0f; v < tileSize; v += delta)
            {
                Vector3 above = new(origin.x + u + tileX * tileSize, Top, origin.z + v + tileZ * tileSize);
                bool isGround = Physics.Raycast(new(above, Vector3.down), out RaycastHit hit, Reach, terrain);
                float height = isGround ? Top - hit.distance : 0f;
                range = new(MathF.Min(range.x, height), MathF.Max(range.y, height));
                hasGround |= isGround;
            }
        }
        return hasGround;
    }

    void GoOn() => worker?.GoOn();

    void OnActiveSceneChanged(Scene former, Scene active) => SleepOrWake();

    void SleepOrWake()
    {
        if (IsInActiveScene)
        {
            if (m_Sleeping)
                sceneObject.SetActive(true);
            return;
        }
        Dispose();
        // What others have switched off they will switch on again.
        if (!sceneObject.activeSelf)
            return;
        m_Sleeping = true;
        sceneObject.SetActive(false);
    }

    /// <summary>Until it has nothing in hand, which it always comes to.</summary>
    void WaitForWorker() => SpinWait.SpinUntil(() => RVTSystem.m_Updated);
}
