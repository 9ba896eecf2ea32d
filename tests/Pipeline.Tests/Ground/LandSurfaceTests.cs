/*
 * Builds a terrain from heights made in memory and checks its mesh, tiles and shadows, mostly by
 * reading back rendered pixels. The constructor sets up the camera, the terrain and its surface,
 * then loads all heights into virtual texture 0, so each test starts with complete heights.
 * RequestHeights drives the loading: it sets the requests, updates the system with a new frame
 * number and renders a frame. The edge test instead selects parts on the CPU, computes their
 * vertices with the shader function LandCorner and pairs their edges.
 */
using Engine;
using Engine.Rendering;
using NimbraRenderer;
using NimbraRenderer.RVT;

namespace PipelineTests.Ground;

/// <summary>
/// Tests the mesh of an open-world terrain with very rough heights: adjacent heights are random. The shape does not depend on the
/// camera, and it exists even if no tiles are painted.
/// </summary>
public sealed class LandSurfaceTests : PipelineTest
{
    const int ChunkSize = 32;
    const int ChunksPerSide = 16;
    const int Border = VirtualTextureConfig.VirtualHeightmapBorderSize;
    /// <summary>
    /// HeightShader divides by the literal 12.0, so both values must change together.
    /// </summary>
    const float MaxHeight = 12f;

    /// <summary>A shader that outputs the height in red and a constant green.</summary>
    const string HeightShader = """
        @include "ObjectShader.glsl"
        @include "LandShape.glsl"
        #ifdef VERTEX
        vec3 MovedVertex(vec3 position) { return LandCorner(position.xz, InstanceValues()); }
        #else
        void CutOut(Point p) { }
        #endif
        @pass Forward
        @tag LightMode UniversalForward
        @cull off
        @include "passes/Points.glsl"
        @fragment
        out vec4 color;
        void main() { color = vec4(ReadPoint().position.y / 12.0, 1.0, 0.0, 1.0); }
        """;

    /// <summary>A compute shader that calculates the vertices of all chunks as the mesh does.</summary>
    const string VertexShader = """
        @include "LandShape.glsl"
        readonly buffer Parts { float parts[]; }; // x, z, size, and three instance values
        buffer Vertices { float vertices[]; };
        uniform int cells;

        @kernel CalculateVertex 1 1 1
        void main()
        {
            int vertex = int(gl_GlobalInvocationID.x), part = int(gl_GlobalInvocationID.y) * 6;
            vec2 cell = vec2(vertex % (cells + 1), vertex / (cells + 1)) / float(cells) * parts[part + 2];
            cell += vec2(parts[part], parts[part + 1]);
            vec3 position = LandCorner(cell, vec4(parts[part + 3], parts[part + 4], parts[part + 5], 0.0));
            int first = int(gl_GlobalInvocationID.x + gl_GlobalInvocationID.y * gl_NumWorkGroups.x) * 3;
            vertices[first] = position.x;
            vertices[first + 1] = position.y;
            vertices[first + 2] = position.z;
        }
        """;

    readonly Camera camera;
    readonly OpenWorldRVT terrain;
    readonly LandSurface surface;
    readonly RenderTexture target;
    /// <summary>
    /// Incremented before each update, so that no two updates get the same number.
    /// </summary>
    int frame;

    public LandSurfaceTests()
    {
        camera = AddCamera(new(250f, 90f, 250f), default);
        camera.sceneObject.tag = "MainCamera";
        camera.clearFlags = CameraClearFlags.SolidColor;
        // The green value is 0 here and 1 in HeightShader, so green alone tells whether terrain
        // covers a pixel.
        camera.backgroundColor = new(1f, 0f, 1f);
        camera.targetTexture = target = new(256, 192, 24, GraphicsFormat.R8G8B8A8_UNorm);
        PainterFeature.Enable = false;
        terrain = new SceneObject("Land").AddComponent<OpenWorldRVT>();
        // Enabled, the component would load tile files.
        terrain.enabled = false;
        (terrain.m_MapChunkSize, terrain.m_MapSizeInChunks) = (new(ChunkSize, MaxHeight), new(ChunksPerSide, ChunksPerSide));
        surface = terrain.sceneObject.AddComponent<LandSurface>();
        (surface.m_CellSize, surface.m_FinestReach) = (1f, 32f);
        surface.m_Material = CreateMaterial(HeightShader);
        // Renders frames until the heights are complete, so the camera, the surface and the
        // material must exist before this call.
        CreateHeightTiles();
    }

    RenderFeatureRVT PainterFeature => config.m_RendererFeatures.OfType<RenderFeatureRVT>().Single();

    [Fact]
    public void TerrainMeshHasNoCracks()
    {
        for (int i = 0; i < 40; i++)
        {
            camera.transform.position = new(256f + 3.37f * i, 14f + i, 256f - 1.71f * i);
            // The pitch cycles through 90, 82, 74, 66 and 58 degrees. This is steep enough for
            // terrain to fill the image, so each background pixel counts as a hole.
            camera.transform.rotation = Quaternion.Euler(90f - i % 5 * 8f, 31f * i, 0f);
            RenderFrame();
            Color[] pixels = PixelsOf(target);
            int holes = pixels.Count(static pixel => pixel.g < 0.99f);
            Assert.True(holes == 0, $"{holes} pixels show the background through the terrain in frame {i}.");
        }
    }

    /// <summary>
    /// A second camera records the heights from above while the level of detail changes. Both cameras see the same terrain.
    /// </summary>
    [Fact]
    public void HeightsChangeSmoothlyWhileCameraMoves()
    {
        // This camera stays still above the highest terrain, so a pixel changes only if the mesh
        // changes. It covers 120 units with 160 pixels. The slight offset of the target keeps the
        // view direction from being exactly parallel to the up axis.
        Camera topCamera = AddCamera(new(256f, 50f, 256f), new(256f, 0f, 256.001f));
        (topCamera.orthographic, topCamera.orthographicSize) = (true, 60f);
        topCamera.clearFlags = CameraClearFlags.SolidColor;
        topCamera.backgroundColor = Color.black;
        topCamera.targetTexture = new(160, 160, 24, GraphicsFormat.R8G8B8A8_UNorm);
        topCamera.sceneObject.AddComponent<NimbraAdditionalCameraData>().renderPostProcessing = false;
        Color[]? previousHeights = null;
        float maxChange = 0f;
        for (int i = 0; i < 200; i++)
        {
            camera.transform.position = new(200f + 0.2f * i, 20f, 230f + 0.1f * i);
            RenderFrame();
            Color[] heights = PixelsOf(topCamera.targetTexture);
            // A hole would show the black background and count as a height of 0 in the comparison
            // below.
            Assert.All(heights, static pixel => Assert.Equal(1f, pixel.g));
            if (previousHeights is not null)
                maxChange = MathF.Max(
                    maxChange,
                    heights.Zip(previousHeights, static (a, b) => MathF.Abs(a.r - b.r)).Max() * MaxHeight
                );
            previousHeights = heights;
        }
        // The lower limit proves that the mesh changed at all: one step of an 8-bit channel is
        // already 12 / 255 = 0.047 units. The upper limit fails if the surface jumps instead of
        // moving gradually.
        Assert.InRange(maxChange, 0.01f, 1.5f);
    }

    /// <summary>
    /// In the first frames, or if a file is missing, the terrain is flat at half its height, so that players do not see an empty
    /// world.
    /// </summary>
    [Fact]
    public void TerrainIsFlatWithoutHeights()
    {
        // Index 0 is the height texture from CreateHeightTiles. The component is disabled and
        // RequestHeights is not called here, so the heights stay missing.
        VirtualTextureSpace heights = terrain.RVTSystem.GetSpace(0);
        heights.InvalidateAll();
        heights.UploadPageTable();
        camera.transform.rotation = Quaternion.Euler(90f, 0f, 0f);
        RenderFrame();
        // Half the height is a red value of 0.5, stored in 8 bits as 127 / 255 = 0.498 or 128 /
        // 255 = 0.502.
        Assert.All(PixelsOf(target), static pixel => Assert.True(pixel is { r: > 0.49f and < 0.51f, g: 1f }));
    }

    /// <summary>
    /// When the heights are loaded, the shadows of all cascades must be redrawn. Otherwise, the cached shadows of distant
    /// cascades would still be those of the flat terrain.
    /// </summary>
    [Fact]
    public void AllShadowsAreRedrawnWhenHeightsLoad()
    {
        ShadowDataFeature shadowFeature = new();
        config.m_RendererFeatures.Add(shadowFeature);
        config.m_RendererFeatures.OfType<RenderFeatureCSM>().Single().m_FarInTurn = true;
        AddSun(50f, 40f);
        camera.transform.rotation = Quaternion.Euler(90f, 0f, 0f);
        AddBox(new(250f, 40f, 250f), Vector3.one, Color.white);
        VirtualTextureSpace heights = terrain.RVTSystem.GetSpace(0);
        heights.InvalidateAll();
        heights.UploadPageTable();
        for (int i = 0; i < 4; i++)
            RenderFrame();
        // The first cascade is drawn in every frame.
        bool AreAllCascadesDrawn() =>
            Enumerable.Range(0, 4).Select(shadowFeature.Shadows!.alternatingCascades.GetStaticAfterFrames).Distinct().Count()
            == 1;
        // One distinct value for the four cascades means that all were drawn together with the
        // first one, that is, in the latest frame. Normally, this is not so, because distant
        // cascades take turns.
        Assert.False(AreAllCascadesDrawn());
        // Renders exactly one frame, the one in which heights arrive.
        RequestHeights();
        Assert.True(AreAllCascadesDrawn());
        // Nothing is requested before this frame, so the cascades must take turns again instead of
        // being redrawn forever.
        RenderFrame();
        Assert.False(AreAllCascadesDrawn());
    }

    /// <summary>While the camera moves, the worker always lags behind and some tiles are always missing.</summary>
    [Fact]
    public void LoadedColorTilesAreShownWhileWorkerLagsBehind()
    {
        VirtualTextureSystem system = terrain.RVTSystem;
        RVTPararms settings = new()
        {
            pageTableSize = 1,
            tilesPerSide = 1,
            contentType = VirtualTextureContent.AlbedoNormalRoughness,
            isStreamed = true,
        };
        int colors = system.CreateVirtualTexture(settings, null, null);
        system.m_EnableRVT = system.IsOutdated = true;
        system.SetRequestData(colors, [new()]);
        system.Update(++frame);
        // The painter is switched on only when the request is in place. One frame must then make
        // the tile displayable, although the system was marked as outdated.
        PainterFeature.Enable = true;
        CameraRendering.RenderFrame();
        Assert.True(system.GetSpace(colors).IsDisplayable);
    }

    /// <summary>
    /// Vertices must match exactly, so that no pixel of the background is visible. Only edges at the border of the terrain belong
    /// to a single triangle.
    /// </summary>
    [Theory]
    [InlineData(new[] { 256f, 256f, 0f })]
    [InlineData(new[] { 31.7f, 420.3f, 0f })]
    [InlineData(new[] { 300.01f, 199.99f, 50f })]
    [InlineData(new[] { -900f, 77f, 0f })]
    [InlineData(new[] { 31.7f, 420.3f, 0f, 130f, 333.3f, 20f, 470f, 100f, 0f })]
    public void MeshEdgesBelongToTwoTriangles(float[] coordinates)
    {
        Vector3[] cameraPositions =
        [
            .. coordinates.Chunk(3).Select(static position => new Vector3(position[0], position[1], position[2])),
        ];

        // The first two chunks form one gap from x = 288 to 352 and z = 256 to 288. The third is a
        // gap from x = 64 to 96 and z = 416 to 448, near the camera at (31.7, 420.3).
        static bool IsHole(int column, int row) => (column, row) is (9, 8) or (10, 8) or (2, 13);

        ChunkPyramid chunks = new(new(ChunksPerSide, ChunksPerSide), null, MaxHeight, IsHole);
        SurfaceTree tree = new(chunks, ChunkSize, finestDistance: 32f);
        Run(commands =>
        {
            // Unused entries stay zero, and the count tells how many are valid. SelectParts gets
            // the same positions, because the parts and the shader must agree on the levels.
            var paddedPositions = new Vector4[TerrainCameras.MaxCount];
            cameraPositions.Select(static position => new Vector4(position, 0f)).ToArray().CopyTo(paddedPositions, 0);
            commands.SetGlobalVectorArray(Shader.PropertyToID("_LandEyes"), paddedPositions);
            commands.SetGlobalInt(Shader.PropertyToID("_LandEyeCount"), cameraPositions.Length);
        });
        SurfacePart[] parts = tree.SelectParts(cameraPositions).ToArray();
        Vector3[] vertices = ComputeVertices(parts, tree);
        int[] triangles = SurfaceMesh.Create(tree.CellsPerSide).triangles;
        // These two checks ensure that the test is hard enough: coarse parts must occur, and the
        // heights must be loaded. Flat terrain would only reach 6, not 10.8.
        Assert.InRange(parts.Max(static part => part.CellSize), 4, 16);
        Assert.True(vertices.Max(static vertex => vertex.y) > MaxHeight * 0.9f);

        // Neighboring triangles with the same winding pass their common edge in opposite
        // directions: one adds (P, Q), and the other, with (Q, P), removes it. A second (P, Q)
        // means an overlap. A crack leaves unmatched edges on both of its sides.
        var unmatchedEdges = new HashSet<(Vector3 From, Vector3 To)>();
        for (int part = 0; part < parts.Length; part++)
        {
            ReadOnlySpan<Vector3> partVertices = vertices.AsSpan(part * vertices.Length / parts.Length);
            for (int i = 0; i < triangles.Length; i += 3)
            {
                var (a, b, c) = (partVertices[triangles[i]], partVertices[triangles[i + 1]], partVertices[triangles[i + 2]]);
                // Skip triangles that were collapsed for a coarser level.
                if (a == b || b == c || c == a)
                    continue;
                foreach (var (from, to) in ((Vector3, Vector3)[])[(a, b), (b, c), (c, a)])
                    if (!unmatchedEdges.Remove((to, from)))
                        Assert.True(unmatchedEdges.Add((from, to)), $"Two triangles overlap at {from}.");
            }
        }
        foreach (var (from, to) in unmatchedEdges)
        {
            Vector3 center = (from + to) / 2f;
            bool IsTerrain(float offsetX, float offsetZ)
            {
                // Rounding down matters at the outer border: x = -0.1 gives column -1, whereas a
                // cast alone would give 0 and count the outside as terrain.
                var (column, row) = (
                    (int)MathF.Floor((center.x + offsetX) / ChunkSize),
                    (int)MathF.Floor((center.z + offsetZ) / ChunkSize)
                );
                return column is >= 0 and < ChunksPerSide && row is >= 0 and < ChunksPerSide && !IsHole(column, row);
            }
            // Border edges run along an axis, and exactly one of the points 0.1 to either side of
            // the center must be terrain. At x = 288 and z = 272, column 8 is terrain and column 9
            // is a gap, so the edge is allowed.
            bool isBorder =
                from.x == to.x ? IsTerrain(-0.1f, 0f) != IsTerrain(0.1f, 0f) : IsTerrain(0f, -0.1f) != IsTerrain(0f, 0.1f);
            Assert.True(isBorder, $"The edge from {from} to {to} belongs to only one triangle.");
        }
    }

    /// <summary>
    /// Runs one work group per vertex (x) and part (y), so vertex v of part p ends up at index p *
    /// count + v.
    /// </summary>
    static Vector3[] ComputeVertices(SurfacePart[] parts, SurfaceTree tree)
    {
        int count = (tree.CellsPerSide + 1) * (tree.CellsPerSide + 1);
        // The order must match VertexShader, which reads six values per part. For a cell size of 4
        // and a finest distance of 32, the last value is 128.
        float[] values =
        [
            .. parts.SelectMany(p => (float[])[p.X, p.Z, p.Size, 1f, p.CellSize, tree.FinestDistance * p.CellSize]),
        ];
        ComputeShader compute = CreateComputeShader(VertexShader);
        var input = new ComputeBuffer(values.Length, 4);
        // Single floats keep the vertices packed in 12 bytes each, as in the Vector3 array.
        // Elements of type vec3 would be padded to 16 bytes.
        var output = new ComputeBuffer(3 * count * parts.Length, 4);
        input.SetData(values);
        compute.SetBuffer(0, Shader.PropertyToID("Parts"), input);
        compute.SetBuffer(0, Shader.PropertyToID("Vertices"), output);
        compute.SetInt(Shader.PropertyToID("cells"), tree.CellsPerSide);
        Run(commands => commands.Dispatch(compute, 0, count, parts.Length, 1));
        var vertices = new Vector3[count * parts.Length];
        output.GetData(vertices);
        return vertices;
    }

    /// <summary>Creates height tiles of all levels without files and without a worker thread.</summary>
    void CreateHeightTiles()
    {
        VirtualTextureSystem system = terrain.RVTSystem;
        system.PackedVTOriginUniform = new(0f, 0f, 1f / (ChunkSize * ChunksPerSide), 1f / (ChunkSize * ChunksPerSide));
        // Levels 0 to 3 of 16 by 16 pages have 256 + 64 + 16 + 4 = 340 tiles, which fit into 20 *
        // 20 = 400 places. The loop below ends only when the space is complete.
        RVTPararms settings = new()
        {
            terrainTileSize = ChunkSize,
            tileSize = ChunkSize,
            borderSize = Border,
            pageTableSize = ChunksPerSide,
            tilesPerSide = 20,
            maxMipLevel = 3,
            heightRange = new(MaxHeight, 0f),
            contentType = VirtualTextureContent.WorldHeight,
        };
        system.CreateVirtualTexture(settings, CreateHeightTile, null);
        VirtualTextureSystem.Current = system;
        do RequestHeights();
        while (!system.GetSpace(0).IsComplete);
    }

    /// <summary>Requests all height tiles and renders a frame, which uploads the next tiles.</summary>
    void RequestHeights()
    {
        var requests = new RVTRequest?[ChunksPerSide * ChunksPerSide + 1];
        for (int i = 0; i < ChunksPerSide * ChunksPerSide; i++)
            requests[i] = new() { vAddress = RVTRequest.Address(i % ChunksPerSide, i / ChunksPerSide) };
        terrain.RVTSystem.SetRequestData(0, requests);
        terrain.RVTSystem.Update(++frame);
        RenderFrame();
    }

    static HeightData CreateHeightTile(int x, int z, int level)
    {
        const int RowLength = ChunkSize + 2 * Border;
        var heights = new byte[2 * RowLength * RowLength];
        for (int i = 0; i < RowLength * RowLength; i++)
        {
            // The shift applies to the whole sum, because it binds more weakly than addition. For
            // x = 5 and level 1, the first sample after the border is (2 * 32) << 1 = 128, where
            // chunk 4 starts, and each further sample advances by 2.
            int column = (x >> level) * ChunkSize + i % RowLength - Border << level;
            int row = (z >> level) * ChunkSize + i / RowLength - Border << level;
            // The hash depends only on the world position, so borders of adjacent tiles and
            // samples of coarser levels agree. It is seeded per process, so the heights differ
            // between test runs. The first byte of each sample stays zero.
            heights[2 * i + 1] = (byte)(HashCode.Combine(column, row, 5) >> 7);
        }
        HeightData data = new(RowLength);
        data.UpdateData(x, z, level, heights);
        return data;
    }

    /// <summary>
    /// Adds no passes and only keeps the shadow data of the latest frame. Shadows is null until a
    /// frame has been rendered.
    /// </summary>
    sealed class ShadowDataFeature : INBRPRenderFeature
    {
        public ShadowData? Shadows { get; private set; }

        public override void AddRenderPasses(NBRPRenderGraph graph, RenderContext context) =>
            Shadows = graph.FrameData.shadowData;
    }
}
