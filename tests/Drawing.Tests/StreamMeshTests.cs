/*
 * Draws meshes whose vertices and indices are rewritten by the program, and checks the resulting
 * pixels. Most scenes go through AddRenderer, which shows a mesh on a TestRenderer, and
 * WriteColumns, which fills it with colored rectangles so that a pixel column tells which part was
 * drawn. Other tests record draw commands directly or show meshes through AttachedMesh.
 * Device.Present ends a frame where a test depends on several of them.
 */
using System.Runtime.InteropServices;
using Engine;
using Engine.Rendering;

namespace EngineTests.Rendering;

public class StreamMeshTests : SceneTest
{
    static readonly VertexLayout layout = new(
        (VertexChannel.Position, GraphicsFormat.R32G32B32_SFloat),
        (VertexChannel.Color, GraphicsFormat.R8G8B8A8_UNorm)
    );

    /// <summary>
    /// The fields must follow the order and size of the channels in the layout: 12 bytes of
    /// position and 4 of color.
    /// </summary>
    [StructLayout(LayoutKind.Sequential)]
    record struct Vertex(Vector3 Position, uint Color);

    /// <summary>A renderer that draws a given mesh and can apply an additional transform, as billboards do.</summary>
    sealed class TestRenderer : Renderer
    {
        public MeshBase? mesh;
        public Matrix4x4 extraTransform = Matrix4x4.identity;

        protected override MeshBase? DrawnMesh => mesh;

        /// <summary>
        /// Multiplying on the right applies the extra transform to the vertices before the matrix
        /// of the object.
        /// </summary>
        protected override void Prepare(Camera camera, ref Matrix4x4 matrix) => matrix *= extraTransform;
    }

    static TestRenderer AddRenderer(MeshBase mesh, Material material)
    {
        var o = new SceneObject("Shown");
        o.transform.position = new(0f, 0f, 5f);
        // The object stays inactive until the mesh and material are set, so the renderer is never
        // active without them.
        o.SetActive(false);
        TestRenderer renderer = o.AddComponent<TestRenderer>();
        renderer.mesh = mesh;
        renderer.sharedMaterial = material;
        o.SetActive(true);
        return renderer;
    }

    /// <summary>Writes one rectangle for each color. The rectangles fill the image from left to right.</summary>
    static void WriteColumns(StreamMesh mesh, params ReadOnlySpan<Color> colors)
    {
        Span<Vertex> vertices = mesh.WriteVertices<Vertex>(colors.Length * 4);
        for (int i = 0; i < vertices.Length; i++)
        {
            // Each rectangle takes four vertices: bottom left, top left, top right, bottom right.
            // With two colors, vertices 0 and 1 get x = -1, vertices 2 to 5 get 0, and vertices 6
            // and 7 get 1.
            float x = (i / 4 + (i % 4 < 2 ? 0 : 1)) * 2f / colors.Length - 1f;
            vertices[i] = new(new(x, i % 4 is 1 or 2 ? 1f : -1f, 0f), colors[i / 4].ToRgba32());
        }
        Span<ushort> indices = mesh.WriteIndices<ushort>(colors.Length * 6);
        ReadOnlySpan<int> quadIndices = [0, 1, 2, 0, 2, 3];
        // Every six indices form two triangles and move on by four vertices, so the second
        // rectangle uses 4, 5, 6, 4, 6, 7.
        for (int i = 0; i < indices.Length; i++)
            indices[i] = (ushort)(i / 6 * 4 + quadIndices[i % 6]);
        mesh.bounds = new(Vector3.zero, new(2f, 2f, 0f));
    }

    [Fact]
    public void UnchangedMeshSurvivesUpdatesOfOthers()
    {
        var staticMesh = new StreamMesh(layout);
        WriteColumns(staticMesh, Color.red, Color.blue);
        var dynamicMesh = new StreamMesh(layout);
        TestRenderer frontRenderer = AddRenderer(
            dynamicMesh,
            CreateMaterial(TestShaders.WithDirectives("@tag LightMode UniversalForward"))
        );
        frontRenderer.sharedMaterial = VertexColorMaterial();
        // The small mesh is nearer to the camera and hides only the middle of the static one, so
        // columns 2 and 13 still show the static mesh.
        frontRenderer.transform.localScale = Vector3.one * 0.2f;
        frontRenderer.transform.position = new(0f, 0f, 4f);
        AddRenderer(staticMesh, VertexColorMaterial());
        for (int frame = 0; frame < 8; frame++)
        {
            Color color = frame % 2 == 0 ? Color.green : Color.white;
            // Only the dynamic mesh is written in the loop. The static one was written once and
            // must keep its contents over all eight frames.
            WriteColumns(dynamicMesh, color, color, color, color);
            Assert.Equal(color, Draw(CreateDrawingSettings()));
            Assert.Equal(Color.red, Draw(CreateDrawingSettings(), column: 2));
            Assert.Equal(Color.blue, Draw(CreateDrawingSettings(), column: 13));
            Device.Present();
        }
    }

    [Fact]
    public void SubMeshesAreDrawnWithScissorStencilAndProperties()
    {
        var mesh = new StreamMesh(layout) { subMeshCount = 2 };
        WriteColumns(mesh, Color.white, Color.white);
        mesh.SetSubMesh(0, 0, 6);
        mesh.SetSubMesh(1, 6, 6);
        // The mesh has 12 indices, and 8 + 6 would run past them. The next call fails because a
        // Vector3 has 12 bytes while a vertex of this layout has 16.
        Assert.Throws<ArgumentOutOfRangeException>(() => mesh.SetSubMesh(1, 8, 6));
        Assert.Throws<ArgumentException>(() => mesh.WriteVertices<Vector3>(4));
        Material stencilWriter = CreateMaterial(
            TestShaders.VertexColored.Replace("@vertex", "@depth off\n@stencil ref=_Mark pass=Replace\n@vertex")
        );
        Material stencilReader = CreateMaterial(
            TestShaders.VertexColored.Replace("@vertex", "@depth off\n@stencil ref=_Mark compare=Equal\n@vertex")
        );
        RenderTexture canvas = CreateCanvas(Size);
        var properties = new MaterialPropertyBlock();
        Run(commands =>
        {
            commands.SetRenderTarget(canvas);
            properties.SetFloat("_Mark", 3f);
            properties.SetColor("_BaseColor", Color.red);
            commands.DrawMesh(mesh, Matrix4x4.identity, stencilWriter, 0, 0, properties);
            // The same block is changed between draws. The first draw must keep the values it was
            // given, or its red pixels would turn green.
            properties.SetColor("_BaseColor", Color.green);
            commands.EnableScissorRect(new(0f, 0f, Size, Size / 4));
            // Sub-mesh 0 is stretched to x from -2 to 0, which is still the left half of the
            // image. The stencil holds the mark there, so it is drawn.
            commands.DrawMesh(mesh, Matrix4x4.Scale(new(2f, 1f, 1f)), stencilReader, 0, 0, properties);
            // Sub-mesh 1 covers the right half, where nothing wrote the mark, so the stencil test
            // rejects it.
            commands.DrawMesh(mesh, Matrix4x4.identity, stencilReader, 1, 0, properties);
            commands.DisableScissorRect();
        });
        // The pixels are, in order, inside both scissor and stencil, above the scissor rectangle,
        // and outside the stencil mark.
        Assert.Equal(
            (Color.green, Color.red, Color.black),
            (PixelOf(canvas, 2, 2), PixelOf(canvas, 2, 12), PixelOf(canvas, 12, 2))
        );
    }

    [Fact]
    public void CanvasesAreSortedByOrderNotDistance()
    {
        Color[] colors = [Color.red, Color.green, Color.blue];
        // Without a depth test the mesh drawn last is the visible one, so each color below names
        // the end of the sorting order.
        Material material = VertexColorMaterial("@depth off");
        var attachedMeshes = new AttachedMesh[3];
        for (int i = 0; i < 3; i++)
        {
            var mesh = new StreamMesh(layout);
            WriteColumns(mesh, colors[i]);
            attachedMeshes[i] = new(mesh);
            PlaceMesh(i, 0, 0, 0);
        }
        DrawingSettings drawing = CreateDrawingSettings(criteria: SortingCriteria.CommonTransparent);
        // All orders are equal, so distance decides. Transparent objects are drawn from back to
        // front, and red is the nearest.
        Assert.Equal(Color.red, Draw(drawing));
        PlaceMesh(0, 0, 1, 7);
        // 40,000 and the 50,000 below do not fit into a signed 16-bit number. A key that wrapped
        // to a negative value would sort first instead of last.
        PlaceMesh(1, 0, 1, 40_000);
        PlaceMesh(2, 0, 1, 8);
        Assert.Equal(Color.green, Draw(drawing));
        // The canvas outranks the element index: blue wins with index 0. Further down, the order
        // outranks the canvas in the same way.
        PlaceMesh(2, 0, 50_000, 0);
        Assert.Equal(Color.blue, Draw(drawing));
        PlaceMesh(0, 1, 1, 7);
        Assert.Equal(Color.red, Draw(drawing));
        Array.ForEach(attachedMeshes, static mesh => mesh.Hide());

        void PlaceMesh(int i, int order, int canvas, int elementIndex)
        {
            Transform transform = new SceneObject("Place").transform;
            transform.position = new(0f, 0f, 3f + i);
            attachedMeshes[i].SetOrder(0, order, canvas, elementIndex);
            attachedMeshes[i].Show(transform, material, layer: 0);
        }
    }

    /// <summary>
    /// Skinned meshes work this way: positions are streamed, and the other channels come from the source mesh. Motion vectors
    /// exist even if the object itself does not move.
    /// </summary>
    [Fact]
    public void StreamedPositionsUseChannelsOfSourceMesh()
    {
        VertexLayout positionLayout = new((VertexChannel.Position, GraphicsFormat.R32G32B32_SFloat));
        var mesh = new StreamMesh(positionLayout, Shapes.Quad)
        {
            keepsVertices = true,
            bounds = new(Vector3.zero, Vector3.one * 4f),
        };
        // The shader writes its texture coordinates, which come from the quad, plus the movement
        // since the last frame as a color. One pixel thus checks both sources.
        string source = TestShaders
            .WithDirectives("@tag LightMode UniversalForward")
            .Replace("uv = inUV0.xy;", "uv = inUV0.xy * 0.25 + (inPosition - inLastPosition).xy;")
            .Replace("texture(_BaseMap, uv) * _BaseColor", "vec4(uv, 0, 1)");
        AddRenderer(mesh, CreateMaterial(source));
        // A float format keeps the computed values free of 8-bit rounding.
        Camera.targetTexture = CreateCanvas(Size, GraphicsFormat.R32G32B32A32_SFloat);
        DrawingSettings motion = CreateDrawingSettings() with { perObjectData = PerObjectData.MotionVectors };
        float previousShift = 0f;
        foreach (float shift in (float[])[0f, 0.5f, 0.75f])
        {
            Vector3[] vertices = Shapes.Quad.vertices;
            Span<Vector3> positions = mesh.WriteVertices<Vector3>(vertices.Length);
            for (int i = 0; i < vertices.Length; i++)
                positions[i] = vertices[i] * 2f + new Vector3(shift, 0f, 0f);
            CheckFrame(shift, isMoving: shift > 0f);
        }
        // Nothing is written before this frame, so the movement must fall back to zero although
        // the mesh stays shifted.
        CheckFrame(0.75f, isMoving: false);

        void CheckFrame(float shift, bool isMoving)
        {
            // The distance between the centers of the image and of the square, which is 4 units wide.
            float expected = (0.5f - shift / 4f) * 0.25f + shift - previousShift;
            Assert.Equal(expected, Draw(CreateDrawingSettings()).r, 0.01f);
            // With motion vectors requested, only moving renderers are drawn. Otherwise the pixel
            // keeps its cleared value of 0.
            Assert.Equal(isMoving ? expected : 0f, Draw(motion).r, 0.01f);
            previousShift = shift;
            Device.Present();
        }
    }

    [Fact]
    public void RendererIsPreparedBeforeEachDraw()
    {
        var mesh = new StreamMesh(layout);
        WriteColumns(mesh, Color.red, Color.blue);
        TestRenderer renderer = AddRenderer(mesh, VertexColorMaterial());
        Assert.Equal(Color.red, Draw(CreateDrawingSettings(), column: 2));
        // Half a turn around z swaps left and right. The mesh is not rewritten and the field
        // notifies nobody, so blue appears only if Prepare runs again.
        renderer.extraTransform = Matrix4x4.TRS(Vector3.zero, Quaternion.Euler(0f, 0f, 180f), Vector3.one);
        Assert.Equal(Color.blue, Draw(CreateDrawingSettings(), column: 2));
    }

    static Material VertexColorMaterial(string directives = "") =>
        CreateMaterial(TestShaders.VertexColored.Replace("@vertex", $"@tag LightMode UniversalForward\n{directives}\n@vertex"));
}
