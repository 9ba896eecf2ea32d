using Engine;
using NimbraRenderer.RVT;

namespace NimbraRenderer;

/// <summary>
/// The base class for terrain that is rendered with a virtual texture. The component belongs to the root object named
/// "RVTVolume-" and the scene name, and is active while that scene is the active one.
/// </summary>
[ScriptApi]
[UpdateOrder(UpdateOrderAttribute.Followers)]
public abstract class RVTComponent : Component
{
    public bool m_EnableRVT = true;

    /// <summary>Whether the heights of the terrain are painted into tiles, too.</summary>
    public bool m_GenerateVirtualHeightmap;

    /// <summary>The side length of a tile in world units and in texels.</summary>
    public int m_MapTileSize = 2;
    public int m_PhysicalTileSize = 128;

    /// <summary>The GPU format of the page table. It does not affect the image.</summary>
    public PageTableType m_PageTableType;

    /// <summary>
    /// The minimum and maximum height of each tile, row by row. Without this table, more tiles are requested than necessary.
    /// </summary>
    public Vector2[]? m_TileHeightInfo;

    /// <summary>Whether the component has disabled its own object because another scene is active.</summary>
    [NotStored]
    public bool m_Sleeping;

    Transform? m_MainPlayer;
    UpdateWorker? worker;

    [NoVAzaviz]
    public VirtualTextureSystem RVTSystem { get; } = new();

    /// <summary>Gets the volume, or null if it has not been created yet.</summary>
    protected RVTVolumeBase? m_Volume { get; private set; }

    /// <summary>
    /// Gets the volume and creates it if necessary. Creation is deferred until the fields of the component are set.
    /// </summary>
    protected RVTVolumeBase? Volume => m_Volume ??= InitVolume();

    /// <summary>Gets whether the volume also determines the shape of the terrain, even without tiles.</summary>
    protected virtual bool HasShape => false;

    protected bool IsInActiveScene => sceneObject.scene == SceneManager.activeScene;

    /// <summary>
    /// Returns the minimum and maximum height of a grid of points in a tile, measured by ray casts from above on the layer
    /// "Terrain". Points without terrain count as 0.
    /// </summary>
    /// <param name="delta">The distance between two points.</param>
    public static Vector2 GetMinMaxHeight(int tileX, int tileZ, int tileSize, Vector3 origin, float delta)
    {
        const int MostAlongSide = 4096;
        // More points would take minutes, and an invalid distance would never end.
        if (!(delta > 0f && tileSize / delta <= MostAlongSide))
            throw new ArgumentOutOfRangeException(nameof(delta), $"steps of {delta} are too small for a tile of {tileSize}");
        MeasureTile(tileX, tileZ, tileSize, origin, delta, out Vector2 range);
        return range;
    }

    /// <summary>Sets the object around which the terrain needs the highest detail, instead of the camera.</summary>
    public void SetMainPlayer(Transform? transform) => m_MainPlayer = transform;

    public void EnableRVT(bool enable) => m_EnableRVT = enable;

    /// <summary>Releases all tiles.</summary>
    public void Dispose()
    {
        WaitForWorker();
        RVTSystem.Dispose();
    }

    /// <summary>Repaints all tiles.</summary>
    public void Refresh() => RVTSystem.Refresh();

    /// <summary>Visualizes the requested level of detail of each tile, see <see cref="CommonQuadTree.ShowLODInfo"/>.</summary>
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

    /// <summary>Repaints all tiles. There is no visualization of mip levels.</summary>
    public void ShowMipInfo(bool show) => Refresh();

    // Previews only exist in the editor.
    public void StartPreview() { }

    public void StopPreview() { }

    public void UpdatePreviewRVT() { }

    public override void OnEnable()
    {
        m_Sleeping = false;
        // The event is also needed while the component sleeps.
        SceneManager.ActiveSceneChanged -= OnActiveSceneChanged;
        SceneManager.ActiveSceneChanged += OnActiveSceneChanged;
        // Run immediately after the cameras, so that the next tiles are determined while the frame is being finished.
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
        // Tiles are only useful if the volume determines what the camera sees.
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
        // Only the main camera uses tiles, but all cameras need the shape of the terrain.
        if ((Camera.main ?? RVTSystem.Onlookers.Any) is not { } camera)
            return;
        Vector3 position = (m_MainPlayer.Exists() ? m_MainPlayer : camera.transform).position;
        worker.Wake(new(Time.frameCount, position, camera.cameraToWorldMatrix, camera.projectionMatrix));
    }

    /// <summary>Creates the volume from the settings of the component. If they are invalid, the volume is not valid.</summary>
    protected abstract RVTVolumeBase? InitVolume();

    void InitVirtualTexture(RVTVolumeBase volume) =>
        volume.InitVirtualTextures(
            RVTSystem,
            m_GenerateVirtualHeightmap
                ? RuntimeVirtualTextureType.AlbedoNormalRoughnessSpecular_WoldHeight
                : RuntimeVirtualTextureType.AlbedoNormalRoughnessSpecular
        );

    /// <summary>
    /// Returns the height table of a map. For a tile without terrain, the minimum is greater than the maximum, so that it is
    /// never requested. Returns null and logs an error if no ray has hit terrain.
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

    /// <summary>Returns all items that are painted onto the terrain of this scene.</summary>
    /// <param name="ground">The terrain, if it can be moved together with its items.</param>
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

    /// <summary>Measures a tile. Returns false if there is no terrain at any point.</summary>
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
        // Objects that were disabled by other code must not be enabled here later.
        if (!sceneObject.activeSelf)
            return;
        m_Sleeping = true;
        sceneObject.SetActive(false);
    }

    /// <summary>Waits until the worker is idle.</summary>
    void WaitForWorker() => SpinWait.SpinUntil(() => RVTSystem.m_Updated);
}
