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
    const int Chunk = 32;
    const int Chunks = 16;
    const int Border = VirtualTextureConfig.VirtualHeightmapBorderSize;
    const float Top = 12f;

    /// <summary>A shader that outputs the height in red and a constant green.</summary>
    const string Plain = """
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
    const string Corners = """
        @include "LandShape.glsl"
        readonly buffer Pieces { float pieces[]; }; // x, z, size, and three instance values
        buffer Corners { float corners[]; };
        uniform int cells;

        @kernel Place 1 1 1
        void main()
        {
            int corner = int(gl_GlobalInvocationID.x), piece = int(gl_GlobalInvocationID.y) * 6;
            vec2 place = vec2(corner % (cells + 1), corner / (cells + 1)) / float(cells) * pieces[piece + 2];
            place += vec2(pieces[piece], pieces[piece + 1]);
            vec3 at = LandCorner(place, vec4(pieces[piece + 3], pieces[piece + 4], pieces[piece + 5], 0.0));
            int first = int(gl_GlobalInvocationID.x + gl_GlobalInvocationID.y * gl_NumWorkGroups.x) * 3;
            corners[first] = at.x;
            corners[first + 1] = at.y;
            corners[first + 2] = at.z;
        }
        """;

    readonly Camera camera;
    readonly OpenWorldRVT land;
    readonly LandSurface surface;
    readonly RenderTexture picture;
    int frame;

    public LandSurfaceTests()
    {
        camera = AddCamera(new(250f, 90f, 250f), default);
        camera.sceneObject.tag = "MainCamera";
        camera.clearFlags = CameraClearFlags.SolidColor;
        camera.backgroundColor = new(1f, 0f, 1f);
        camera.targetTexture = picture = new(256, 192, 24, GraphicsFormat.R8G8B8A8_UNorm);
        Painter.Enable = false;
        land = new SceneObject("Land").AddComponent<OpenWorldRVT>();
        // Enabled, the component would load tile files.
        land.enabled = false;
        (land.m_MapChunkSize, land.m_MapSizeInChunks) = (new(Chunk, Top), new(Chunks, Chunks));
        surface = land.sceneObject.AddComponent<LandSurface>();
        (surface.m_CellSize, surface.m_FinestReach) = (1f, 32f);
        surface.m_Material = MaterialOf(Plain);
        MakeHeights();
    }

    RenderFeatureRVT Painter => config.m_RendererFeatures.OfType<RenderFeatureRVT>().Single();

    [Fact]
    public void HasNoCracks()
    {
        for (int i = 0; i < 40; i++)
        {
            camera.transform.position = new(256f + 3.37f * i, 14f + i, 256f - 1.71f * i);
            camera.transform.rotation = Quaternion.Euler(90f - i % 5 * 8f, 31f * i, 0f);
            RenderFrame();
            Color[] pixels = PixelsOf(picture);
            int holes = pixels.Count(static pixel => pixel.g < 0.99f);
            Assert.True(holes == 0, $"{holes} pixels show the background through the terrain in frame {i}.");
        }
    }

    /// <summary>
    /// A second camera records the heights from above while the level of detail changes. Both cameras see the same terrain.
    /// </summary>
    [Fact]
    public void NothingJumpsWhileTheCameraMoves()
    {
        Camera above = AddCamera(new(256f, 50f, 256f), new(256f, 0f, 256.001f));
        (above.orthographic, above.orthographicSize) = (true, 60f);
        above.clearFlags = CameraClearFlags.SolidColor;
        above.backgroundColor = Color.black;
        above.targetTexture = new(160, 160, 24, GraphicsFormat.R8G8B8A8_UNorm);
        above.sceneObject.AddComponent<NimbraAdditionalCameraData>().renderPostProcessing = false;
        Color[]? last = null;
        float most = 0f;
        for (int i = 0; i < 200; i++)
        {
            camera.transform.position = new(200f + 0.2f * i, 20f, 230f + 0.1f * i);
            RenderFrame();
            Color[] heights = PixelsOf(above.targetTexture);
            Assert.All(heights, static pixel => Assert.Equal(1f, pixel.g));
            if (last is not null)
                most = MathF.Max(most, heights.Zip(last, static (a, b) => MathF.Abs(a.r - b.r)).Max() * Top);
            last = heights;
        }
        Assert.InRange(most, 0.01f, 1.5f);
    }

    /// <summary>
    /// In the first frames, or if a file is missing, the terrain is flat at half its height, so that players do not see an empty
    /// world.
    /// </summary>
    [Fact]
    public void WithoutHeightsItLiesInTheMiddle()
    {
        VirtualTextureSpace heights = land.RVTSystem.GetSpace(0);
        heights.ForgetAll();
        heights.Publish();
        camera.transform.rotation = Quaternion.Euler(90f, 0f, 0f);
        RenderFrame();
        Assert.All(PixelsOf(picture), static pixel => Assert.True(pixel is { r: > 0.49f and < 0.51f, g: 1f }));
    }

    /// <summary>Cached shadows of distant cascades would otherwise still show the flat terrain.</summary>
    [Fact]
    public void AllShadowsAreDrawnAnewWhenTheLandGetsItsShape()
    {
        Watcher watcher = new();
        config.m_RendererFeatures.Add(watcher);
        config.m_RendererFeatures.OfType<RenderFeatureCSM>().Single().m_FarInTurn = true;
        AddSun(50f, 40f);
        camera.transform.rotation = Quaternion.Euler(90f, 0f, 0f);
        AddBox(new(250f, 40f, 250f), Vector3.one, Color.white);
        VirtualTextureSpace heights = land.RVTSystem.GetSpace(0);
        heights.ForgetAll();
        heights.Publish();
        for (int i = 0; i < 4; i++)
            RenderFrame();
        // The first cascade is drawn in every frame.
        bool AreAllDrawn() =>
            Enumerable.Range(0, 4).Select(watcher.Shadows!.cascadesInTurn.RestingFrames).Distinct().Count() == 1;
        Assert.False(AreAllDrawn());
        AskForHeights();
        Assert.True(AreAllDrawn());
        RenderFrame();
        Assert.False(AreAllDrawn());
    }

    /// <summary>While the camera moves, the worker always lags behind and some tiles are always missing.</summary>
    [Fact]
    public void ColoursThatHaveComeShowWhileTheCameraMoves()
    {
        VirtualTextureSystem system = land.RVTSystem;
        RVTPararms settings = new()
        {
            pageTableSize = 1,
            tilesPerSide = 1,
            contentType = VirtualTextureContent.AlbedoNormalRoughness,
            isFromFiles = true,
        };
        int colors = system.CreateVirtualTexture(settings, null, null);
        system.m_EnableRVT = system.IsBehind = true;
        system.SetRequestData(colors, [new()]);
        system.Update(++frame);
        Painter.Enable = true;
        CameraRendering.RenderFrame();
        Assert.True(system.GetSpace(colors).IsShown);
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
    public void EveryEdgeBelongsToTwoTriangles(float[] places)
    {
        Vector3[] eyes = [.. places.Chunk(3).Select(static eye => new Vector3(eye[0], eye[1], eye[2]))];

        static bool IsHole(int column, int row) => (column, row) is (9, 8) or (10, 8) or (2, 13);

        ChunkSquares chunks = new(new(Chunks, Chunks), null, Top, IsHole);
        SurfaceTree tree = new(chunks, Chunk, reach: 32f);
        Run(commands =>
        {
            var known = new Vector4[Onlookers.Most];
            eyes.Select(static eye => new Vector4(eye, 0f)).ToArray().CopyTo(known, 0);
            commands.SetGlobalVectorArray(Shader.PropertyToID("_LandEyes"), known);
            commands.SetGlobalInt(Shader.PropertyToID("_LandEyeCount"), eyes.Length);
        });
        SurfacePiece[] pieces = tree.Choose(eyes).ToArray();
        Vector3[] corners = CornersOf(pieces, tree);
        int[] triangles = SurfaceMesh.Make(tree.Cells).triangles;
        Assert.InRange(pieces.Max(static piece => piece.Step), 4, 16);
        Assert.True(corners.Max(static corner => corner.y) > Top * 0.9f);

        var open = new HashSet<(Vector3 From, Vector3 To)>();
        for (int piece = 0; piece < pieces.Length; piece++)
        {
            ReadOnlySpan<Vector3> own = corners.AsSpan(piece * corners.Length / pieces.Length);
            for (int i = 0; i < triangles.Length; i += 3)
            {
                var (a, b, c) = (own[triangles[i]], own[triangles[i + 1]], own[triangles[i + 2]]);
                // Skip triangles that were collapsed for a coarser level.
                if (a == b || b == c || c == a)
                    continue;
                foreach (var (from, to) in ((Vector3, Vector3)[])[(a, b), (b, c), (c, a)])
                    if (!open.Remove((to, from)))
                        Assert.True(open.Add((from, to)), $"Two triangles overlap at {from}.");
            }
        }
        foreach (var (from, to) in open)
        {
            Vector3 middle = (from + to) / 2f;
            bool IsLand(float right, float forward)
            {
                var (column, row) = (
                    (int)MathF.Floor((middle.x + right) / Chunk),
                    (int)MathF.Floor((middle.z + forward) / Chunk)
                );
                return column is >= 0 and < Chunks && row is >= 0 and < Chunks && !IsHole(column, row);
            }
            bool isAtEnd = from.x == to.x ? IsLand(-0.1f, 0f) != IsLand(0.1f, 0f) : IsLand(0f, -0.1f) != IsLand(0f, 0.1f);
            Assert.True(isAtEnd, $"The edge from {from} to {to} belongs to only one triangle.");
        }
    }

    static Vector3[] CornersOf(SurfacePiece[] pieces, SurfaceTree tree)
    {
        int count = (tree.Cells + 1) * (tree.Cells + 1);
        float[] values = [.. pieces.SelectMany(p => (float[])[p.X, p.Z, p.Size, 1f, p.Step, tree.Reach * p.Step])];
        ComputeShader compute = ComputeOf(Corners);
        var input = new ComputeBuffer(values.Length, 4);
        var output = new ComputeBuffer(3 * count * pieces.Length, 4);
        input.SetData(values);
        compute.SetBuffer(0, Shader.PropertyToID("Pieces"), input);
        compute.SetBuffer(0, Shader.PropertyToID("Corners"), output);
        compute.SetInt(Shader.PropertyToID("cells"), tree.Cells);
        Run(commands => commands.Dispatch(compute, 0, count, pieces.Length, 1));
        var corners = new Vector3[count * pieces.Length];
        output.GetData(corners);
        return corners;
    }

    /// <summary>Creates height tiles of all levels without files and without a worker thread.</summary>
    void MakeHeights()
    {
        VirtualTextureSystem system = land.RVTSystem;
        system.PackedVTOriginUniform = new(0f, 0f, 1f / (Chunk * Chunks), 1f / (Chunk * Chunks));
        RVTPararms settings = new()
        {
            terrainTileSize = Chunk,
            tileSize = Chunk,
            borderSize = Border,
            pageTableSize = Chunks,
            tilesPerSide = 20,
            maxMipLevel = 3,
            heightRange = new(Top, 0f),
            contentType = VirtualTextureContent.WorldHeight,
        };
        system.CreateVirtualTexture(settings, HeightsOf, null);
        VirtualTextureSystem.InUse = system;
        do AskForHeights();
        while (!system.GetSpace(0).IsComplete);
    }

    /// <summary>Requests all height tiles and renders a frame, which uploads the next tiles.</summary>
    void AskForHeights()
    {
        var wanted = new RVTRequest?[Chunks * Chunks + 1];
        for (int i = 0; i < Chunks * Chunks; i++)
            wanted[i] = new() { vAddress = RVTRequest.Address(i % Chunks, i / Chunks) };
        land.RVTSystem.SetRequestData(0, wanted);
        land.RVTSystem.Update(++frame);
        RenderFrame();
    }

    static HeightData HeightsOf(int x, int z, int level)
    {
        const int Side = Chunk + 2 * Border;
        var heights = new byte[2 * Side * Side];
        for (int i = 0; i < Side * Side; i++)
        {
            int column = (x >> level) * Chunk + i % Side - Border << level;
            int row = (z >> level) * Chunk + i / Side - Border << level;
            heights[2 * i + 1] = (byte)(HashCode.Combine(column, row, 5) >> 7);
        }
        HeightData data = new(Side);
        data.UpdateData(x, z, level, heights);
        return data;
    }

    sealed class Watcher : INBRPRenderFeature
    {
        public ShadowData? Shadows { get; private set; }

        public override void AddRenderPasses(NBRPRenderGraph graph, RenderContext context) =>
            Shadows = graph.FrameData.shadowData;
    }
}
