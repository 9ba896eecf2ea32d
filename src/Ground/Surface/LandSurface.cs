using System.Runtime.InteropServices;
using Engine;
using Engine.Rendering;
using NimbraRenderer.RVT;

namespace NimbraRenderer;

/// <summary>
/// The mesh of an open world. It stands beside the <see cref="OpenWorldRVT"/>, whose streamed heights give it its shape, and is finest
/// around the cameras.
/// </summary>
[ScriptApi]
[UpdateOrder(UpdateOrderAttribute.Followers + 1)]
public sealed class LandSurface : Component
{
    static readonly int eyesId = Shader.PropertyToID("_LandEyes");
    static readonly int eyeCountId = Shader.PropertyToID("_LandEyeCount");
    static readonly int roughShapeId = Shader.PropertyToID("_LandRoughShape");

    /// <summary>Its shader takes the shape of the land, as Objects/Land does.</summary>
    public Material? m_Material;

    /// <summary>How far the corners of the finest cells are apart. A chunk is 1, 2, 4 or any power of two of them.</summary>
    public float m_CellSize = 2f;

    /// <summary>How far from the camera those reach. Each further level has cells of twice the size and reaches twice as far.</summary>
    public float m_FinestReach = 128f;

    /// <summary>So many levels cast shadows, the finest first.</summary>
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

    /// <summary>What the quality of the picture leaves of <see cref="m_FinestReach"/>, from the next frame on.</summary>
    public static float reachShare { get; set; } = 1f;

    /// <summary>How many pieces the mesh is made of now, in all directions.</summary>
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

    /// <summary>What the land looks like where no heights have come yet: a texel for each chunk, at the middle of its heights.</summary>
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

    /// <summary>What stays as it was costs nothing.</summary>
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

    /// <summary>Tells shaders where the eyes are. The answer is the same in cells of the finest level, counted from the corner of the map.</summary>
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

    /// <summary>Where a camera sees the ground without tiles it has the layers of its chunk.</summary>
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

    /// <param name="Pass">The last choice that the piece was part of.</param>
    readonly record struct Shown(PlacedInstance Instance, Material Material, int Pass);

    readonly record struct Settings(Material Material, float CellSize, float Reach, int ShadowLevels);
}
