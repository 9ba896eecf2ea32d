using Engine;
using Engine.Rendering;

namespace EngineTests.Rendering;

public class RendererDrawTests : SceneTest
{
    [Fact]
    public void PassesAreChosenByTheirTag()
    {
        AddSquare(Plain(Color.red, "First"));
        AddSquare(Plain(Color.green, "Second"), distance: 4f);
        AddSquare(Colored(MaterialOf(TestShaders.Plain), Color.blue), distance: 3f);
        Assert.Equal(Color.red, Draw(Drawing("First")));
        Assert.Equal(Color.blue, Draw(Drawing("SRPDefaultUnlit")));
        DrawingSettings both = Drawing("First");
        both.SetShaderPassName(1, new("Second"));
        Assert.Equal(Color.green, Draw(both));
        Assert.Equal(Color.black, Draw(Drawing("Third")));
    }

    [Fact]
    public void FiltersLeaveOutQueuesAndLayers()
    {
        MeshRenderer square = AddSquare(Plain(Color.red, more: "@queue 2600"));
        square.sceneObject.layer = 3;
        square.renderingLayerMask = 4;
        Assert.Equal(Color.red, Draw(Drawing(), new(RenderQueueRange.transparent, 1 << 3, 4)));
        Assert.Equal(Color.black, Draw(Drawing(), new(RenderQueueRange.opaque)));
        Assert.Equal(Color.black, Draw(Drawing(), new(RenderQueueRange.all, ~(1 << 3))));
        Assert.Equal(Color.black, Draw(Drawing(), new(RenderQueueRange.all, -1, 3)));
        Assert.Equal(1u << 3, Cull().visibleLayerMask);
        Camera.cullingMask = ~(1 << 3);
        Assert.Equal(0u, Cull().visibleLayerMask);
        square.shadowCastingMode = ShadowCastingMode.ShadowsOnly;
        Camera.cullingMask = LayerMask.All;
        Assert.Equal(Color.black, Draw(Drawing()));
    }

    /// <summary>Scripts can bring a renderer into a state in which its bounds cannot be calculated.</summary>
    [Fact]
    public void ABrokenRendererLeavesAllOthersInThePicture()
    {
        new SceneObject("Broken").AddComponent<Broken>();
        AddSquare(Plain(Color.red));
        Assert.Equal(Color.red, Draw(Drawing()));
        Assert.Contains("no size", TakeProblem());
    }

    [Fact]
    public void WhatCannotBePreparedLeavesAllOthersInThePicture()
    {
        AddSquare(Plain(Color.red));
        Unready broken = new SceneObject("Broken").AddComponent<Unready>();
        broken.transform.position = new(0f, 0f, 2f);
        broken.sharedMaterial = Plain(Color.green);
        Assert.Equal(Color.red, Draw(Drawing()));
        Assert.Contains("not ready", TakeProblem());
    }

    sealed class Unready : Renderer
    {
        protected override MeshBase? DrawnMesh => Shapes.Quad;

        protected override void Prepare(Camera camera, ref Matrix4x4 place) => throw new InvalidOperationException("not ready");
    }

    sealed class Broken : Renderer
    {
        protected override MeshBase? DrawnMesh => null;
        protected override Bounds LocalBounds => throw new InvalidOperationException("no size");
    }

    [Fact]
    public void OverridingMaterialsDrawWhatTheirOwnSelects()
    {
        AddSquare(Plain(Color.red), x: -0.5f, size: 0.4f);
        AddSquare(Plain(Color.red, "Other"), x: 0.5f, size: 0.4f);
        DrawingSettings replaced = Drawing() with { overrideMaterial = Plain(Color.green) };
        Assert.Equal(Color.green, Draw(replaced, column: 4));
        Assert.Equal(Color.black, Draw(replaced, column: 12));
        DrawingSettings helped = Drawing() with { fallbackMaterial = Plain(Color.blue) };
        Assert.Equal(Color.red, Draw(helped, column: 4));
        Assert.Equal(Color.blue, Draw(helped, column: 12));
    }

    [Fact]
    public void StencilStateFollowsTheMaterialsTag()
    {
        AddSquare(Tagged("Lit"), x: -0.5f, size: 0.4f);
        AddSquare(Plain(Color.red), x: 0.5f, size: 0.4f);
        string[] values = ["Lit", ""];
        RenderStateBlock[] states = [Writes(40), Writes(64)];
        var mark = new RenderStateBlock { mask = RenderStateMask.Stencil, stencilReference = 64 };
        mark.stencilState = new(compare: CompareFunction.Equal);
        DrawingSettings green = Drawing() with { overrideMaterial = Plain(Color.green, more: "@depth off") };
        void DrawBoth()
        {
            CullingResults seen = Cull();
            Context.DrawSceneRenderers(seen, Drawing(), FilteringSettings.defaultValue, "UniversalMaterialType", values, states);
            Context.DrawSceneRenderers(seen, green, FilteringSettings.defaultValue, mark);
        }
        Assert.Equal(Color.red, Draw(DrawBoth, column: 4));
        Assert.Equal(Color.green, Draw(DrawBoth, column: 12));

        static Material Tagged(string type) =>
            Colored(
                MaterialOf($"@tag UniversalMaterialType {type}\n" + TestShaders.With("@tag LightMode UniversalForward")),
                Color.red
            );
        static RenderStateBlock Writes(int reference) =>
            new()
            {
                mask = RenderStateMask.Stencil,
                stencilReference = reference,
                stencilState = new(pass: StencilOp.Replace),
            };
    }

    [Fact]
    public void TransparentObjectsComeBackToFrontWithinTheirSortingOrder()
    {
        const string Blended = "@depth off";
        AddSquare(Plain(Color.red, more: Blended), distance: 2f);
        MeshRenderer far = AddSquare(Plain(Color.green, more: Blended), distance: 9f);
        AddSquare(Plain(Color.blue, more: Blended), distance: 5f);
        DrawingSettings drawing = Drawing(criteria: SortingCriteria.CommonTransparent);
        Assert.Equal(Color.red, Draw(drawing));
        far.sortingOrder = 1;
        Assert.Equal(Color.green, Draw(drawing));
        far.sortingOrder = -1;
        Assert.Equal(Color.red, Draw(drawing));
    }

    [Fact]
    public void TransparentPartsOfOneObjectKeepTheirOrder()
    {
        const string Blended = "@depth off\n@queue 3000";
        Material red = Plain(Color.red, more: Blended);
        MeshRenderer square = AddSquare(red);
        square.sharedMaterials = [red, Plain(Color.green, more: Blended), red];
        DrawingSettings drawing = Drawing(criteria: SortingCriteria.CommonTransparent);
        Assert.Equal(Color.red, Draw(drawing));
        square.sharedMaterials = [.. square.sharedMaterials, Plain(Color.blue, more: Blended)];
        Assert.Equal(Color.blue, Draw(drawing));
    }

    [Fact]
    public void AMeshTellsAllWhoShowItThatItsSizeHasChanged()
    {
        Material material = Plain(Color.red);
        var mesh = new Mesh { vertices = [.. Shapes.Quad.vertices], triangles = Shapes.Quad.triangles };
        MeshRenderer[] squares = [.. Enumerable.Range(0, 4).Select(_ => AddSquare(material, x: 1.5f, size: 0.4f))];
        foreach (MeshRenderer square in squares)
            square.GetComponent<MeshFilter>()!.sharedMesh = mesh;
        Assert.Equal(Color.black, Draw(Drawing()));
        // Remove renderers from the middle, the end and the beginning of the mesh's list of users.
        squares[1].GetComponent<MeshFilter>()!.sharedMesh = Shapes.Quad;
        squares[3].enabled = false;
        squares[0].enabled = false;
        Assert.Equal(Color.black, Draw(Drawing()));
        mesh.vertices = [.. mesh.vertices.Select(corner => corner * 10f)];
        Assert.Equal(Color.red, Draw(Drawing()));
        squares[2].enabled = false;
        Assert.Equal(Color.black, Draw(Drawing()));
    }

    [Fact]
    public void RenderersCanHaveValuesAndMaterialsOfTheirOwn()
    {
        Material shared = Plain(Color.red);
        MeshRenderer left = AddSquare(shared, x: -0.5f, size: 0.4f);
        MeshRenderer right = AddSquare(shared, x: 0.5f, size: 0.4f);
        var block = new MaterialPropertyBlock();
        block.SetColor("_BaseColor", Color.green);
        left.SetPropertyBlock(block);
        block.SetColor("_BaseColor", Color.blue);
        Assert.Equal(Color.green, Draw(Drawing(), column: 4));
        Assert.Equal(Color.red, Draw(Drawing(), column: 12));
        MeshRenderer copy = Engine.Object.Instantiate(left);
        Engine.Object.DestroyImmediate(left.sceneObject);
        left = copy;
        Assert.Equal(Color.green, Draw(Drawing(), column: 4));
        block.Clear();
        left.SetPropertyBlock(block);
        Assert.Equal(Color.red, Draw(Drawing(), column: 4));

        Material own = right.material!;
        Assert.Same(own, right.materials[0]);
        Assert.Contains(shared.name, own.name);
        own.SetColor("_BaseColor", Color.blue);
        Assert.Equal(Color.red, Draw(Drawing(), column: 4));
        Assert.Equal(Color.blue, Draw(Drawing(), column: 12));
    }

    [Fact]
    public void FurtherMaterialsDrawTheLastPartAgain()
    {
        MeshRenderer square = AddSquare(Plain(Color.red));
        square.sharedMaterials = [square.sharedMaterial, null, Plain(Color.green, more: "@depth off\n@queue 2100")];
        Assert.Equal(Color.green, Draw(Drawing()));
    }

    [Fact]
    public void FurtherMaterialsLieOverTheFirstWhoeverElseHasThem()
    {
        Material frost = Plain(Color.white);
        AddSquare(frost, x: -0.5f, size: 0.4f);
        MeshRenderer square = AddSquare(Plain(Color.red), x: 0.5f, size: 0.4f);
        square.sharedMaterials = [square.sharedMaterial, frost];
        Assert.Equal(Color.white, Draw(Drawing(), column: 12));
    }

    [Fact]
    public void ChangesShowAtTheNextCulling()
    {
        MeshRenderer square = AddSquare(Plain(Color.red));
        Assert.Equal(Color.red, Draw(Drawing()));
        square.transform.position = new(50f, 0f, 5f);
        Assert.Equal(Color.black, Draw(Drawing()));
        var wide = new Mesh { vertices = [.. Shapes.Quad.vertices], triangles = Shapes.Quad.triangles };
        square.GetComponent<MeshFilter>()!.sharedMesh = wide;
        Assert.Equal(Color.black, Draw(Drawing()));
        wide.vertices = [.. wide.vertices.Select(corner => corner * 80f)];
        Assert.Equal(Color.red, Draw(Drawing()));
        square.enabled = false;
        Assert.Equal(Color.black, Draw(Drawing()));
    }

    [Fact]
    public void AnotherCullingInBetweenDoesNotDisturbAPicture()
    {
        MeshRenderer first = AddSquare(Plain(Color.red), x: -0.5f, size: 0.4f);
        AddSquare(Plain(Color.green), x: 0.5f, size: 0.4f);
        void DrawAfterAnother()
        {
            CullingResults seen = Cull();
            first.enabled = false;
            Cull();
            Context.DrawSceneRenderers(seen, Drawing(), FilteringSettings.defaultValue);
        }
        Assert.Equal(Color.green, Draw(DrawAfterAnother, column: 12));
        Assert.Equal(Color.black, Draw(DrawAfterAnother, column: 4));
    }

    [Fact]
    public void OnlyWhatMovesHasMotion()
    {
        AddSquare(Plain(Color.red), x: -0.5f, size: 0.4f);
        MeshRenderer moving = AddSquare(Plain(Color.red), x: 0.5f, size: 0.4f);
        Frame.Run(0.1);
        Cull();
        Frame.Run(0.1);
        moving.transform.position += new Vector3(0.05f, 0f, 0f);
        DrawingSettings motion = Drawing() with { perObjectData = PerObjectData.MotionVectors };
        Assert.Equal(Color.black, Draw(motion, column: 4));
        Assert.Equal(Color.red, Draw(motion, column: 12));
        Assert.Equal(
            Color.red,
            Draw(Drawing(), FilteringSettings.defaultValue with { excludeMotionVectorObjects = true }, column: 4)
        );
        Frame.Run(0.1);
        Assert.Equal(Color.black, Draw(motion, column: 12));
    }
}
