using System.Runtime.InteropServices;
using Engine;
using Engine.Rendering;
using NimbraRenderer.RVT;

namespace NimbraRenderer;

/// <summary>
/// Renders the mesh of an open world. The component belongs to the same object as the <see cref="OpenWorldRVT"/>, whose streamed
/// heights determine the shape. The mesh is finest near the cameras.
/// </summary>
[ScriptApi]
[UpdateOrder(UpdateOrderAttribute.Followers + 1)]
public sealed class LandSurface : Component
{
    static readonly int cameraPositionsId = Shader.PropertyToID("_LandEyes");
    static readonly int cameraCountId = Shader.PropertyToID("_LandEyeCount");
    static readonly int roughShapeId = Shader.PropertyToID("_LandRoughShape");

    /// <summary>The material of the terrain. Its shader must apply the terrain heights, as Objects/Land does.</summary>
    public Material? m_Material;

    /// <summary>
    /// The size of the finest mesh cells in world units. The chunk size must be this size multiplied by a power of two.
    /// </summary>
    public float m_CellSize = 2f;

    /// <summary>
    /// The distance from the camera up to which the finest cells are used. With each further level, both the cell size and the
    /// distance double.
    /// </summary>
    public float m_FinestReach = 128f;

    /// <summary>The number of levels that cast shadows, starting with the finest.</summary>
    public int m_ShadowLevels = 2;

    readonly Dictionary<SurfacePart, VisiblePart> visibleParts = [];
    readonly Stack<MeshInstance> freeInstances = [];
    readonly CommandBuffer commands = new() { name = "Land" };
    readonly List<Vector3> cameraPositions = new(TerrainCameras.MaxCount);
    readonly Vector3[] positionsInCells = new Vector3[TerrainCameras.MaxCount];
    OpenWorldRVT? openWorld;
    SurfaceTree? tree;
    ChunkPyramid? chunks;
    Mesh? mesh;
    Texture2D? roughShape;
    Settings settings;
    int layersVersion;
    int pass;

    /// <summary>
    /// Gets or sets the factor from the quality settings by which <see cref="m_FinestReach"/> is multiplied. Applied in the
    /// next frame.
    /// </summary>
    public static float reachShare { get; set; } = 1f;

    /// <summary>Gets the current number of mesh parts, including those outside of the camera's view.</summary>
    public int pieceCount => visibleParts.Count;

    public override void OnDisable()
    {
        foreach (VisiblePart part in visibleParts.Values)
            HidePart(part);
        visibleParts.Clear();
    }

    public override void OnDestroy() => DestroyShape();

    public override void LateUpdate()
    {
        if (!IsReady())
            return;
        Settings newSettings = new(m_Material!, m_CellSize, m_FinestReach * reachShare, m_ShadowLevels);
        if (newSettings != settings)
            Initialize(newSettings);
        if (tree is not null && (HaveCamerasMoved() || openWorld!.LayersVersion != layersVersion || visibleParts.Count == 0))
            SelectParts();
    }

    bool HaveCamerasMoved()
    {
        ReadOnlySpan<TerrainCameras.Viewpoint> viewpoints = openWorld!.RVTSystem.Cameras.GetViewpoints();
        bool haveMoved = viewpoints.Length != cameraPositions.Count;
        for (int i = 0; i < viewpoints.Length && !haveMoved; i++)
            haveMoved = viewpoints[i].Position != cameraPositions[i];
        if (!haveMoved)
            return false;
        cameraPositions.Clear();
        foreach (TerrainCameras.Viewpoint viewpoint in viewpoints)
            cameraPositions.Add(viewpoint.Position);
        return true;
    }

    bool IsReady()
    {
        if (!openWorld.Exists())
            openWorld = GetComponent<OpenWorldRVT>();
        return m_Material.Exists() && openWorld.Exists() && openWorld.RVTSystem.HasHeights;
    }

    void Initialize(in Settings newSettings)
    {
        OnDisable();
        (settings, tree) = (newSettings, null);
        float chunkSize = openWorld!.m_MapChunkSize.x;
        int cellsPerChunk = (int)(chunkSize / m_CellSize);
        if (cellsPerChunk * m_CellSize != chunkSize || !int.IsPow2(cellsPerChunk))
        {
            Debug.LogError($"{this}: a chunk of {chunkSize} does not have 1, 2, 4 or more cells of {m_CellSize} on a side.");
            return;
        }
        var (x, z) = (
            (int)MathF.Floor(openWorld.m_MapOrigin.x / chunkSize),
            (int)MathF.Floor(openWorld.m_MapOrigin.z / chunkSize)
        );
        HashSet<int> holes = [.. openWorld.m_ChunkHoles ?? []];
        chunks = new(
            openWorld.m_MapSizeInChunks,
            openWorld.m_TileHeightInfo,
            openWorld.m_MapChunkSize.y,
            (column, row) => holes.Contains(TerrainChunkKey.Encode(x + column, z + row))
        );
        tree = new(chunks, cellsPerChunk, newSettings.FinestDistance / m_CellSize);
        DestroyShape();
        mesh = SurfaceMesh.Create(tree.CellsPerSide);
        m_Material!.EnableKeyword(TerrainInfo.TilesKeyword);
        roughShape = CreateRoughShape(chunks, openWorld.m_MapOrigin.y);
    }

    void DestroyShape()
    {
        DestroyImmediate(mesh);
        DestroyImmediate(roughShape);
    }

    /// <summary>
    /// Creates a texture with the middle of each chunk's height range. This texture determines the shape of the terrain until
    /// the height maps are loaded.
    /// </summary>
    static Texture2D CreateRoughShape(ChunkPyramid chunks, float baseHeight)
    {
        var heights = new float[chunks.SideLength * chunks.SideLength];
        for (int i = 0; i < heights.Length; i++)
        {
            ref readonly ChunkPyramid.Square chunk = ref chunks.GetSquare(i % chunks.SideLength, i / chunks.SideLength, 0);
            heights[i] = baseHeight + (chunk.MinHeight + chunk.MaxHeight) / 2f;
        }
        Texture2D texture = new(chunks.SideLength, chunks.SideLength, GraphicsFormat.R32_SFloat)
        {
            wrapMode = TextureWrapMode.Clamp,
        };
        texture.LoadRawTextureData(MemoryMarshal.AsBytes(heights));
        texture.Apply();
        return texture;
    }

    /// <summary>Selects the mesh parts for the current camera positions. Parts that do not change are reused.</summary>
    void SelectParts()
    {
        layersVersion = openWorld!.LayersVersion;
        pass++;
        foreach (SurfacePart part in tree!.SelectParts(SetCameraProperties()))
        {
            Material material = GetMaterial(part);
            MeshInstance instance =
                visibleParts.TryGetValue(part, out VisiblePart previous) && previous.Material == material
                    ? previous.Instance
                    : ShowPart(part, material, previous.Instance);
            visibleParts[part] = new(instance, material, pass);
        }
        foreach (var (part, visiblePart) in visibleParts)
        {
            if (visiblePart.Pass == pass)
                continue;
            HidePart(visiblePart);
            visibleParts.Remove(part);
        }
    }

    /// <summary>
    /// Sets the camera positions as shader properties. Returns the positions relative to the corner of the map, in cells of the
    /// finest level; z is the height above the highest terrain.
    /// </summary>
    ReadOnlySpan<Vector3> SetCameraProperties()
    {
        Span<Vector4> worldPositions = stackalloc Vector4[TerrainCameras.MaxCount];
        for (int i = 0; i < cameraPositions.Count; i++)
        {
            Vector3 mapPosition = cameraPositions[i] - openWorld!.m_MapOrigin;
            float heightAboveTerrain = MathF.Max(mapPosition.y - chunks!.MaxHeight, 0f);
            worldPositions[i] = new(cameraPositions[i].x, cameraPositions[i].z, heightAboveTerrain, 0f);
            positionsInCells[i] = new Vector3(mapPosition.x, mapPosition.z, heightAboveTerrain) / m_CellSize;
        }
        commands.SetGlobalVectorArray(cameraPositionsId, worldPositions);
        commands.SetGlobalInt(cameraCountId, cameraPositions.Count);
        commands.SetGlobalTexture(roughShapeId, roughShape!);
        Graphics.ExecuteCommandBuffer(commands);
        commands.Clear();
        return positionsInCells.AsSpan(0, cameraPositions.Count);
    }

    /// <summary>
    /// Returns the material of a part: near a camera without tiles, the material that blends the layers of the part's chunk,
    /// otherwise <see cref="m_Material"/>.
    /// </summary>
    Material GetMaterial(in SurfacePart part)
    {
        int cellsPerChunk = (int)(openWorld!.m_MapChunkSize.x / m_CellSize);
        Material? layerMaterial =
            part.Size <= cellsPerChunk
                ? openWorld.GetLayerMaterial(part.X / cellsPerChunk, part.Z / cellsPerChunk, m_Material!)
                : null;
        return layerMaterial ?? m_Material!;
    }

    MeshInstance ShowPart(in SurfacePart part, Material material, MeshInstance? instance)
    {
        if (instance is null && !freeInstances.TryPop(out instance))
            instance = new();
        float side = part.Size * m_CellSize;
        Vector3 corner = openWorld!.m_MapOrigin + new Vector3(part.X * m_CellSize, 0f, part.Z * m_CellSize);
        ref readonly ChunkPyramid.Square square = ref tree!.GetSquare(part.X, part.Z, part.Size);
        Bounds box = default;
        box.SetMinMax(new(0f, square.MinHeight, 0f), new(1f, square.MaxHeight, 1f));
        instance.Show(
            mesh!,
            material,
            Matrix4x4.TRS(corner, Quaternion.identity, new(side, 1f, side)),
            box,
            new(m_CellSize, part.CellSize, tree.FinestDistance * m_CellSize * part.CellSize, 0f),
            sceneObject.layer,
            part.CellSize < 1 << m_ShadowLevels
        );
        return instance;
    }

    void HidePart(in VisiblePart part)
    {
        part.Instance.Hide();
        freeInstances.Push(part.Instance);
    }

    /// <param name="Pass">The number of the last selection that contained the part.</param>
    readonly record struct VisiblePart(MeshInstance Instance, Material Material, int Pass);

    readonly record struct Settings(Material Material, float CellSize, float FinestDistance, int ShadowLevels);
}
