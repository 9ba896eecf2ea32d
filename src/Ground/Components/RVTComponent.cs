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

    /// <summary>
    /// Whether tiles are also painted with the heights of the terrain. <see cref="OpenWorldRVT"/> ignores this setting and
    /// always has heights.
    /// </summary>
    public bool m_GenerateVirtualHeightmap;

    /// <summary>The side length of a tile in world units.</summary>
    public int m_MapTileSize = 2;

    /// <summary>The side length of a tile in texels.</summary>
    public int m_PhysicalTileSize = 128;

    /// <summary>
    /// The GPU format of the page table. Only <see cref="OpenWorldRVT"/> uses it. It does not affect the image.
    /// </summary>
    public PageTableType m_PageTableType;

    /// <summary>
    /// The minimum and maximum height of each tile, row by row. In an <see cref="OpenWorldRVT"/>, the table has one entry per
    /// chunk, relative to the map's origin. Without this table, more tiles are requested than necessary.
    /// </summary>
    public Vector2[]? m_TileHeightInfo;

    /// <summary>Whether the component has disabled its own object because another scene is active.</summary>
    [NotStored]
    public bool m_Sleeping;

    Transform? mainPlayer;
    UpdateWorker? worker;

    [NoVAzaviz]
    public VirtualTextureSystem RVTSystem { get; } = new();

    /// <summary>Gets the volume, or null if it has not been created yet.</summary>
    protected RVTVolumeBase? m_Volume { get; private set; }

    /// <summary>
    /// Gets the volume. It is created at the first access, because the fields of the component must be set before.
    /// </summary>
    protected RVTVolumeBase? Volume => m_Volume ??= InitVolume();

    /// <summary>
    /// Gets whether the volume determines the shape of the terrain. If so, it is also needed when no tiles are used.
    /// </summary>
    protected virtual bool DeterminesShape => false;

    protected bool IsInActiveScene => sceneObject.scene == SceneManager.activeScene;

    /// <summary>
    /// Returns the minimum and maximum height of a grid of points in a tile, measured by ray casts from above on the layer
    /// "Terrain". Points without terrain count as 0.
    /// </summary>
    /// <param name="delta">The distance between two points.</param>
    public static Vector2 GetMinMaxHeight(int tileX, int tileZ, int tileSize, Vector3 origin, float delta)
    {
        const int MaxPointsPerSide = 4096;
        // More points would take minutes, and an invalid distance would never end.
        if (!(delta > 0f && tileSize / delta <= MaxPointsPerSide))
            throw new ArgumentOutOfRangeException(
                nameof(delta),
                $"The distance {delta} is too small for a tile of size {tileSize}."
            );
        MeasureTile(tileX, tileZ, tileSize, origin, delta, out Vector2 range);
        return range;
    }

    /// <summary>Sets the object around which the terrain needs the highest detail. Null means the camera.</summary>
    public void SetMainPlayer(Transform? transform) => mainPlayer = transform;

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
        Frame.Rendering.Add(StartNextPass, order: 1);
    }

    public override void Start() => UpdateSleepState();

    public override void OnDisable()
    {
        Frame.Rendering.Remove(StartNextPass);
        RVTSystem.m_EnableRVT = false;
    }

    public override void LateUpdate() => UpdateMethod();

    public override void OnDestroy()
    {
        SceneManager.ActiveSceneChanged -= OnActiveSceneChanged;
        worker?.Stop();
        RVTSystem.Dispose();
        m_Volume?.Dispose();
    }

    protected virtual void UpdateMethod()
    {
        bool usesTiles = m_EnableRVT && RVTSystem.HasPainter;
        RVTVolumeBase? volume = IsInActiveScene && (usesTiles || DeterminesShape) ? Volume : null;
        // Tiles are only useful if the volume determines what the camera sees.
        RVTSystem.m_EnableRVT = usesTiles && volume is { m_Valid: true };
        if (volume is not { m_Valid: true })
            return;
        if (worker is null)
        {
            InitVirtualTexture(volume);
            worker = new(RVTSystem, volume);
        }
        (VirtualTextureSystem.Current, RVTSystem.Cameras.Layer) = (RVTSystem, sceneObject.layer);
        RVTSystem.IsWithoutTiles = !usesTiles || Camera.main is null;
        // Only the main camera uses tiles, but all cameras need the shape of the terrain.
        if ((Camera.main ?? RVTSystem.Cameras.AnyCamera) is not { } camera)
            return;
        Vector3 position = (mainPlayer.Exists() ? mainPlayer : camera.transform).position;
        worker.StartPass(new(Time.frameCount, position, camera.cameraToWorldMatrix, camera.projectionMatrix));
    }

    /// <summary>
    /// Creates the volume from the settings of the component. If the settings are invalid, <see cref="RVTVolumeBase.m_Valid"/>
    /// is false.
    /// </summary>
    protected abstract RVTVolumeBase? InitVolume();

    void InitVirtualTexture(RVTVolumeBase volume) =>
        volume.InitVirtualTextures(
            RVTSystem,
            m_GenerateVirtualHeightmap
                ? RuntimeVirtualTextureType.AlbedoNormalRoughnessSpecular_WoldHeight
                : RuntimeVirtualTextureType.AlbedoNormalRoughnessSpecular
        );

    /// <summary>
    /// Returns the minimum and maximum height of each tile of a map, row by row. For a tile without terrain, the minimum is
    /// greater than the maximum, so that the tile is never requested. Returns null and logs an error if no ray has hit terrain.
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
        Debug.LogError($"Cannot measure the terrain of {name}: it has no collider.");
        return null;
    }

    /// <summary>Returns all items that are painted onto the terrain of this scene.</summary>
    /// <param name="terrain">The terrain, if it can be moved together with its items.</param>
    protected List<ItemRenderInfo> CollectItemInfo(bool includeInactive, Transform? terrain = null)
    {
        List<ItemRenderInfo> items = [];
        foreach (BakeToRVTComponent component in SceneObject.FindComponents<BakeToRVTComponent>(includeInactive))
        {
            if (
                component.sceneObject.scene == sceneObject.scene
                && ItemRenderInfo.Create(component.sceneObject, terrain) is { } item
            )
                items.Add(item);
        }
        return items;
    }

    /// <summary>Measures the minimum and maximum height of a tile. Returns false if no point of the tile has terrain.</summary>
    static bool MeasureTile(int tileX, int tileZ, int tileSize, Vector3 origin, float delta, out Vector2 range)
    {
        const float RayStartHeight = 1000f;
        const float RayLength = 10000f;
        int terrainLayers = LayerMask.GetMask("Terrain");
        bool hasTerrain = false;
        range = new(float.MaxValue, -float.MaxValue);
        for (float u = 0f; u < tileSize; u += delta)
        {
            for (float v = 0f; v < tileSize; v += delta)
            {
                Vector3 rayStart = new(origin.x + u + tileX * tileSize, RayStartHeight, origin.z + v + tileZ * tileSize);
                bool isTerrain = Physics.Raycast(new(rayStart, Vector3.down), out RaycastHit hit, RayLength, terrainLayers);
                float height = isTerrain ? RayStartHeight - hit.distance : 0f;
                range = new(MathF.Min(range.x, height), MathF.Max(range.y, height));
                hasTerrain |= isTerrain;
            }
        }
        return hasTerrain;
    }

    void StartNextPass() => worker?.StartNextPass();

    void OnActiveSceneChanged(Scene previousScene, Scene activeScene) => UpdateSleepState();

    void UpdateSleepState()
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

    void WaitForWorker() => SpinWait.SpinUntil(() => RVTSystem.m_Updated);
}
