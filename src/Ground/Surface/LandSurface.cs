using System.Runtime.InteropServices;
using Engine;
using NimbraRenderer.RVT;

namespace NimbraRenderer;

/// <summary>
/// The mesh of an open world. It stands beside the <see cref="OpenWorldRVT"/>, whose streamed heights give it its shape, and is finest
/// around the main camera.
/// </summary>
[ScriptApi]
[UpdateOrder(UpdateOrderAttribute.Followers + 1)]
public sealed class LandSurface : Component
{
    static readonly int eyeId = Shader.PropertyToID("_LandEye");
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
    OpenWorldRVT? land;
    SurfaceTree? tree;
    ChunkSquares? chunks;
    Mesh? mesh;
    Texture2D? roughShape;
    Settings settings;
    Vector3 eye;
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
        if (Camera.main is not { } camera || !IsReady())
            return;
        Settings wanted = new(m_Material!, m_CellSize, m_FinestReach * reachShare, m_ShadowLevels);
        if (wanted != settings)
            Begin(wanted);
        Vector3 now = camera.transform.position;
        if (tree is null || now == eye && shown.Count > 0)
            return;
        eye = now;
        Choose();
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
        Vector3 from = eye - land!.m_MapOrigin;
        float above = MathF.Max(from.y - chunks!.Highest, 0f);
        Shader.SetGlobalVector(eyeId, new(eye.x, eye.z, above, 0f));
        Shader.SetGlobalTexture(roughShapeId, roughShape);
        pass++;
        foreach (SurfacePiece piece in tree!.Choose(new Vector2(from.x, from.z) / m_CellSize, above / m_CellSize))
        {
            PlacedInstance instance = shown.TryGetValue(piece, out Shown known) ? known.Instance : Show(piece);
            shown[piece] = new(instance, pass);
        }
        foreach (var (piece, state) in shown)
        {
            if (state.Pass == pass)
                continue;
            Hide(state);
            shown.Remove(piece);
        }
    }

    PlacedInstance Show(in SurfacePiece piece)
    {
        if (!free.TryPop(out PlacedInstance? instance))
            instance = new();
        float side = piece.Size * m_CellSize;
        Vector3 corner = land!.m_MapOrigin + new Vector3(piece.X * m_CellSize, 0f, piece.Z * m_CellSize);
        ref readonly ChunkSquares.Square ground = ref tree!.GroundOf(piece.X, piece.Z, piece.Size);
        Bounds box = default;
        box.SetMinMax(new(0f, ground.Lowest, 0f), new(1f, ground.Highest, 1f));
        instance.Show(
            mesh!,
            m_Material!,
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
    readonly record struct Shown(PlacedInstance Instance, int Pass);

    readonly record struct Settings(Material Material, float CellSize, float Reach, int ShadowLevels);
}
