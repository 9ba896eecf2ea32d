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

    [StructLayout(LayoutKind.Sequential)]
    record struct Vertex(Vector3 Position, uint Color);

    /// <summary>A renderer that draws a given mesh and can apply an additional transform, as billboards do.</summary>
    sealed class Shown : Renderer
    {
        public MeshBase? mesh;
        public Matrix4x4 change = Matrix4x4.identity;

        protected override MeshBase? DrawnMesh => mesh;

        protected override void Prepare(Camera camera, ref Matrix4x4 place) => place *= change;
    }

    static Shown Show(MeshBase mesh, Material material)
    {
        var o = new SceneObject("Shown");
        o.transform.position = new(0f, 0f, 5f);
        o.SetActive(false);
        Shown shown = o.AddComponent<Shown>();
        shown.mesh = mesh;
        shown.sharedMaterial = material;
        o.SetActive(true);
        return shown;
    }

    /// <summary>Writes one rectangle for each color. The rectangles fill the image from left to right.</summary>
    static void WriteColumns(StreamMesh mesh, params ReadOnlySpan<Color> colors)
    {
        Span<Vertex> corners = mesh.WriteVertices<Vertex>(colors.Length * 4);
        for (int i = 0; i < corners.Length; i++)
        {
            float x = (i / 4 + (i % 4 < 2 ? 0 : 1)) * 2f / colors.Length - 1f;
            corners[i] = new(new(x, i % 4 is 1 or 2 ? 1f : -1f, 0f), colors[i / 4].ToRgba32());
        }
        Span<ushort> indices = mesh.WriteIndices<ushort>(colors.Length * 6);
        ReadOnlySpan<int> square = [0, 1, 2, 0, 2, 3];
        for (int i = 0; i < indices.Length; i++)
            indices[i] = (ushort)(i / 6 * 4 + square[i % 6]);
        mesh.bounds = new(Vector3.zero, new(2f, 2f, 0f));
    }

    [Fact]
    public void WhatIsNotWrittenAgainStaysWhileOthersAreWrittenAnew()
    {
        var kept = new StreamMesh(layout);
        WriteColumns(kept, Color.red, Color.blue);
        var changing = new StreamMesh(layout);
        Shown over = Show(changing, MaterialOf(TestShaders.With("@tag LightMode UniversalForward")));
        over.sharedMaterial = Painted();
        over.transform.localScale = Vector3.one * 0.2f;
        over.transform.position = new(0f, 0f, 4f);
        Show(kept, Painted());
        for (int frame = 0; frame < 8; frame++)
        {
            Color color = frame % 2 == 0 ? Color.green : Color.white;
            WriteColumns(changing, color, color, color, color);
            Assert.Equal(color, Draw(Drawing()));
            Assert.Equal(Color.red, Draw(Drawing(), column: 2));
            Assert.Equal(Color.blue, Draw(Drawing(), column: 13));
            Device.Present();
        }
    }

    [Fact]
    public void PartsAreDrawnFromACommandBufferWithScissorStencilAndValues()
    {
        var mesh = new StreamMesh(layout) { subMeshCount = 2 };
        WriteColumns(mesh, Color.white, Color.white);
        mesh.SetSubMesh(0, 0, 6);
        mesh.SetSubMesh(1, 6, 6);
        Assert.Throws<ArgumentOutOfRangeException>(() => mesh.SetSubMesh(1, 8, 6));
        Assert.Throws<ArgumentException>(() => mesh.WriteVertices<Vector3>(4));
        Material marking = MaterialOf(
            TestShaders.Painted.Replace("@vertex", "@depth off\n@stencil ref=_Mark pass=Replace\n@vertex")
        );
        Material marked = MaterialOf(
            TestShaders.Painted.Replace("@vertex", "@depth off\n@stencil ref=_Mark compare=Equal\n@vertex")
        );
        RenderTexture canvas = Canvas(Size);
        var values = new MaterialPropertyBlock();
        Run(commands =>
        {
            commands.SetRenderTarget(canvas);
            values.SetFloat("_Mark", 3f);
            values.SetColor("_BaseColor", Color.red);
            commands.DrawMesh(mesh, Matrix4x4.identity, marking, 0, 0, values);
            values.SetColor("_BaseColor", Color.green);
            commands.EnableScissorRect(new(0f, 0f, Size, Size / 4));
            commands.DrawMesh(mesh, Matrix4x4.Scale(new(2f, 1f, 1f)), marked, 0, 0, values);
            commands.DrawMesh(mesh, Matrix4x4.identity, marked, 1, 0, values);
            commands.DisableScissorRect();
        });
        Assert.Equal(
            (Color.green, Color.red, Color.black),
            (PixelOf(canvas, 2, 2), PixelOf(canvas, 2, 12), PixelOf(canvas, 12, 2))
        );
    }

    [Fact]
    public void CanvasesAreDrawnInTheirOrderWhateverTheDistance()
    {
        Color[] colors = [Color.red, Color.green, Color.blue];
        Material material = Painted("@depth off");
        var shown = new PlacedMesh[3];
        for (int i = 0; i < 3; i++)
        {
            var mesh = new StreamMesh(layout);
            WriteColumns(mesh, colors[i]);
            shown[i] = new(mesh);
            Put(i, 0, 0, 0);
        }
        DrawingSettings drawing = Drawing(criteria: SortingCriteria.CommonTransparent);
        Assert.Equal(Color.red, Draw(drawing));
        Put(0, 0, 1, 7);
        Put(1, 0, 1, 40_000);
        Put(2, 0, 1, 8);
        Assert.Equal(Color.green, Draw(drawing));
        Put(2, 0, 50_000, 0);
        Assert.Equal(Color.blue, Draw(drawing));
        Put(0, 1, 1, 7);
        Assert.Equal(Color.red, Draw(drawing));
        Array.ForEach(shown, static mesh => mesh.Hide());

        void Put(int i, int order, int canvas, int place)
        {
            Transform at = new SceneObject("Place").transform;
            at.position = new(0f, 0f, 3f + i);
            shown[i].SetOrder(0, order, canvas, place);
            shown[i].Show(at, material, layer: 0);
        }
    }

    /// <summary>
    /// Skinned meshes work this way: positions are streamed, and the other channels come from the source mesh. Motion vectors
    /// exist even if the object itself does not move.
    /// </summary>
    [Fact]
    public void VerticesMoveOverAMeshThatGivesTheRest()
    {
        VertexLayout places = new((VertexChannel.Position, GraphicsFormat.R32G32B32_SFloat));
        var mesh = new StreamMesh(places, Shapes.Quad) { keepsVertices = true, bounds = new(Vector3.zero, Vector3.one * 4f) };
        string moved = TestShaders
            .With("@tag LightMode UniversalForward")
            .Replace("uv = inUV0.xy;", "uv = inUV0.xy * 0.25 + (inPosition - inLastPosition).xy;")
            .Replace("texture(_BaseMap, uv) * _BaseColor", "vec4(uv, 0, 1)");
        Show(mesh, MaterialOf(moved));
        Camera.targetTexture = Canvas(Size, GraphicsFormat.R32G32B32A32_SFloat);
        DrawingSettings motion = Drawing() with { perObjectData = PerObjectData.MotionVectors };
        float before = 0f;
        foreach (float shift in (float[])[0f, 0.5f, 0.75f])
        {
            Vector3[] corners = Shapes.Quad.vertices;
            Span<Vector3> written = mesh.WriteVertices<Vector3>(corners.Length);
            for (int i = 0; i < corners.Length; i++)
                written[i] = corners[i] * 2f + new Vector3(shift, 0f, 0f);
            Check(shift, moves: shift > 0f);
        }
        Check(0.75f, moves: false);

        void Check(float shift, bool moves)
        {
            // The distance between the centers of the image and of the square, which is 4 units wide.
            float expected = (0.5f - shift / 4f) * 0.25f + shift - before;
            Assert.Equal(expected, Draw(Drawing()).r, 0.01f);
            Assert.Equal(moves ? expected : 0f, Draw(motion).r, 0.01f);
            before = shift;
            Device.Present();
        }
    }

    [Fact]
    public void ARendererIsPreparedForEachPicture()
    {
        var mesh = new StreamMesh(layout);
        WriteColumns(mesh, Color.red, Color.blue);
        Shown shown = Show(mesh, Painted());
        Assert.Equal(Color.red, Draw(Drawing(), column: 2));
        shown.change = Matrix4x4.TRS(Vector3.zero, Quaternion.Euler(0f, 0f, 180f), Vector3.one);
        Assert.Equal(Color.blue, Draw(Drawing(), column: 2));
    }

    static Material Painted(string more = "") =>
        MaterialOf(TestShaders.Painted.Replace("@vertex", $"@tag LightMode UniversalForward\n{more}\n@vertex"));
}
