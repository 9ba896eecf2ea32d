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
    static readonly int eyesId = Shader.PropertyToID("_LandEyes");
    static readonly int eyeCountId = Shader.PropertyToID("_LandEyeCount");
    static readonly int roughShapeId = Shader.PropertyToID("_LandRoughShape");

    /// <summary>The material of the terrain. Its shader must apply the terrain heights, as Objects/Land does.</summary>
    public Material? m_Material;

    /// <summary>The size of the finest mesh cells in world units. The chunk size must be a power of two of this size.</summary>
    public float m_CellSize = 2f;

    /// <summary>
    /// The distance from the camera up to which the finest cells are used. With each further level, both the cell size and the
    /// distance double.
    /// </summary>
    public float m_FinestReach = 128f;

    /// <summary>The number of levels that cast shadows, starting with the finest.</summary>
    public int m_ShadowLevels = 2;

    readonly Dictionary<SurfacePiece, Shown> shown = [];
    readonly Stack<PlacedInstance> free = [];
    readonly CommandBuffer commands = new() { name = "Land" };
    readonly List<Vector3> eyes = new(Onlookers.Most);
    readonly Vector3[] cells = new Vector3[Onlookers.Most];
    OpenWorldRVT? land;
    SurfaceTree? tree;
    ChunkSquares? chunks;
    Mesh? mesh;
    Texture2D? roughShape;
    Settings settings;
    int layersVersion;
    int pass;

    /// <summary>
    /// Gets or sets the factor by which the quality settings reduce <see cref="m_FinestReach"/>. Applied in the next frame.
    /// </summary>
    public static float reachShare { get; set; } = 1f;

    /// <summary>Gets the current number of mesh parts in all directions.</summary>
    public int pieceCount => shown.Count;

    public override void OnDisable()
    {
        foreach (Shown piece in shown.Values)
            Hide(piece);
        shown.Clear();
    }

    public override void OnDestroy() => ForgetShape();

    public override void LateUpdate()
    {
        if (!IsReady())
            return;
        Settings wanted = new(m_Material!, m_CellSize, m_FinestReach * reachShare, m_ShadowLevels);
        if (wanted != settings)
            Begin(wanted);
        if (tree is not null && (HaveEyesMoved() || land!.LayersVersion != layersVersion || shown.Count == 0))
            Choose();
    }

    bool HaveEyesMoved()
    {
        ReadOnlySpan<Onlookers.Eye> now = land!.RVTSystem.Onlookers.Look();
        bool haveMoved = now.Length != eyes.Count;
        for (int i = 0; i < now.Length && !haveMoved; i++)
            haveMoved = now[i].Place != eyes[i];
        if (!haveMoved)
            return false;
        eyes.Clear();
        foreach (Onlookers.Eye eye in now)
            eyes.Add(eye.Place);
        return true;
    }

    bool IsReady()
    {
        if (!land.Exists())
            land = GetComponent<OpenWorldRVT>();
        return m_Material.Exists() && land.Exists() && land.RVTSystem.HasHeights;
    }

    void Begin(in Settings wanted)
    {
        OnDisable();
        (settings, tree) = (wanted, null);
        float chunk = land!.m_MapChunkSize.x;
        int cells = (int)(chunk / m_CellSize);
        if (cells * m_CellSize != chunk || !int.IsPow2(cells))
        {
            Debug.LogError($"{this}: a chunk of {chunk} does not have 1, 2, 4 or more cells of {m_CellSize} on a side.");
            return;
        }
        var (x, z) = ((int)MathF.Floor(land.m_MapOrigin.x / chunk), (int)MathF.Floor(land.m_MapOrigin.z / chunk));
        HashSet<int> holes = [.. land.m_ChunkHoles ?? []];
        chunks = new(
            land.m_MapSizeInChunks,
            land.m_TileHeightInfo,
            land.m_MapChunkSize.y,
            (column, row) => holes.Contains(TerrainChunkKey.Encode(x + column, z + row))
        );
        tree = new(chunks, cells, wanted.Reach / m_CellSize);
        ForgetShape();
        mesh = SurfaceMesh.Make(tree.Cells);
        m_Material!.EnableKeyword(TerrainInfo.InTiles);
        roughShape = MakeRoughShape(chunks, land.m_MapOrigin.y);
    }

    void ForgetShape()
    {
        DestroyImmediate(mesh);
        DestroyImmediate(roughShape);
    }

    /// <summary>
    /// Creates a texture with the average height of each chunk. It determines the shape of the terrain until the height maps are
    /// loaded.
    /// </summary>
    static Texture2D MakeRoughShape(ChunkSquares chunks, float bottom)
    {
        var heights = new float[chunks.Side * chunks.Side];
        for (int i = 0; i < heights.Length; i++)
        {
            ref readonly ChunkSquares.Square chunk = ref chunks.Around(i % chunks.Side, i / chunks.Side, 0);
            heights[i] = bottom + (chunk.Lowest + chunk.Highest) / 2f;
        }
        Texture2D shape = new(chunks.Side, chunks.Side, GraphicsFormat.R32_SFloat) { wrapMode = TextureWrapMode.Clamp };
        shape.LoadRawTextureData(MemoryMarshal.AsBytes(heights));
        shape.Apply();
        return shape;
    }

    /// <summary>Selects the mesh parts for the current camera positions. Parts that do not change are reused.</summary>
    void Choose()
    {
        layersVersion = land!.LayersVersion;
        pass++;
        foreach (SurfacePiece piece in tree!.Choose(TellEyes()))
        {
            Material material = MaterialOf(piece);
            PlacedInstance instance =
                shown.TryGetValue(piece, out Shown known) && known.Material == material
                    ? known.Instance
                    : Show(piece, material, known.Instance);
            shown[piece] = new(instance, material, pass);
        }
        foreach (var (piece, state) in shown)
        {
            if (state.Pass == pass)
                continue;
            Hide(state);
            shown.Remove(piece);
        }
    }

    /// <summary>
    /// Sets the camera positions as shader properties. Returns them in cells of the finest level, relative to the corner of the
    /// map.
    /// </summary>
    ReadOnlySpan<Vector3> TellEyes()
    {
        Span<Vector4> inWorld = stackalloc Vector4[Onlookers.Most];
        for (int i = 0; i < eyes.Count; i++)
        {
            Vector3 from = eyes[i] - land!.m_MapOrigin;
            float above = MathF.Max(from.y - chunks!.Highest, 0f);
            inWorld[i] = new(eyes[i].x, eyes[i].z, above, 0f);
            cells[i] = new Vector3(from.x, from.z, above) / m_CellSize;
        }
        commands.SetGlobalVectorArray(eyesId, inWorld);
        commands.SetGlobalInt(eyeCountId, eyes.Count);
        commands.SetGlobalTexture(roughShapeId, roughShape!);
        Graphics.ExecuteCommandBuffer(commands);
        commands.Clear();
        return cells.AsSpan(0, eyes.Count);
    }

    /// <summary>
    /// Returns the material of a part: the layers of its chunk if a camera renders the terrain without tiles, otherwise the
    /// default material.
    /// </summary>
    Material MaterialOf(in SurfacePiece piece)
    {
        int chunk = (int)(land!.m_MapChunkSize.x / m_CellSize);
        Material? layers = piece.Size <= chunk ? land.LayersOf(piece.X / chunk, piece.Z / chunk, m_Material!) : null;
        return layers ?? m_Material!;
    }

    PlacedInstance Show(in SurfacePiece piece, Material material, PlacedInstance? instance)
    {
        if (instance is null && !free.TryPop(out instance))
            instance = new();
        float side = piece.Size * m_CellSize;
        Vector3 corner = land!.m_MapOrigin + new Vector3(piece.X * m_CellSize, 0f, piece.Z * m_CellSize);
        ref readonly ChunkSquares.Square ground = ref tree!.GroundOf(piece.X, piece.Z, piece.Size);
        Bounds box = default;
        box.SetMinMax(new(0f, ground.Lowest, 0f), new(1f, ground.Highest, 1f));
        instance.Show(
            mesh!,
            material,
            Matrix4x4.TRS(corner, Quaternion.identity, new(side, 1f, side)),
            box,
            new(m_CellSize, piece.Step, tree.Reach * m_CellSize * piece.Step, 0f),
            sceneObject.layer,
            piece.Step < 1 << m_ShadowLevels
        );
        return instance;
    }

    void Hide(in Shown piece)
    {
        piece.Instance.Hide();
        free.Push(piece.Instance);
    }

    /// <param name="Pass">The last selection that contained the part.</param>
    readonly record struct Shown(PlacedInstance Instance, Material Material, int Pass);

    readonly record struct Settings(Material Material, float CellSize, float Reach, int ShadowLevels);
}
