/*
 * Checks how scene renderers are selected, sorted and drawn by placing colored squares in front of
 * the test camera and comparing one pixel of the result with an expected color. A test builds its
 * squares with AddSquare, passes drawing and filtering settings to Draw, then often changes the
 * scene and draws again, so later assertions depend on the state that earlier steps left behind.
 * Black is the expected color where nothing may be drawn. Tests with two squares put them at x =
 * -0.5 and x = 0.5 and read them at columns 4 and 12.
 */
using Engine;
using Engine.Rendering;

namespace EngineTests.Rendering;

public class RendererDrawTests : SceneTest
{
    [Fact]
    public void PassesAreSelectedByLightModeTag()
    {
        // The three squares overlap and differ in pass tag and color, so the color of the pixel
        // tells which pass was chosen.
        AddSquare(CreateColorMaterial(Color.red, "First"));
        AddSquare(CreateColorMaterial(Color.green, "Second"), distance: 4f);
        AddSquare(WithColor(CreateMaterial(TestShaders.Textured), Color.blue), distance: 3f);
        Assert.Equal(Color.red, Draw(CreateDrawingSettings("First")));
        Assert.Equal(Color.blue, Draw(CreateDrawingSettings("SRPDefaultUnlit")));
        DrawingSettings settings = CreateDrawingSettings("First");
        // Index 1 adds a second pass name beside "First" at index 0. Red and green are now both
        // candidates, and the green square at distance 4 is the one expected to be visible.
        settings.SetShaderPassName(1, new("Second"));
        Assert.Equal(Color.green, Draw(settings));
        Assert.Equal(Color.black, Draw(CreateDrawingSettings("Third")));
    }

    [Fact]
    public void FilteringExcludesQueuesAndLayers()
    {
        // Queue 2600 belongs to the transparent range and not to the opaque one. The first draw
        // matches queue, layer and rendering layer together; each later draw breaks one of these
        // conditions, so black can be traced to a single filter.
        MeshRenderer square = AddSquare(CreateColorMaterial(Color.red, directives: "@queue 2600"));
        square.sceneObject.layer = 3;
        square.renderingLayerMask = 4;
        Assert.Equal(Color.red, Draw(CreateDrawingSettings(), new(RenderQueueRange.transparent, 1 << 3, 4)));
        Assert.Equal(Color.black, Draw(CreateDrawingSettings(), new(RenderQueueRange.opaque)));
        Assert.Equal(Color.black, Draw(CreateDrawingSettings(), new(RenderQueueRange.all, ~(1 << 3))));
        // The rendering layers of the square are 4 (bit 2) and the filter has 3 (bits 0 and 1). 4
        // & 3 is 0, so the square is left out although its queue and layer match.
        Assert.Equal(Color.black, Draw(CreateDrawingSettings(), new(RenderQueueRange.all, -1, 3)));
        // The mask is built from the layers of visible renderers: one square on layer 3 gives 1 <<
        // 3 = 8. Once the camera's culling mask leaves out that layer, nothing is visible and the
        // mask is 0.
        Assert.Equal(1u << 3, Cull().visibleLayerMask);
        Camera.cullingMask = ~(1 << 3);
        Assert.Equal(0u, Cull().visibleLayerMask);
        square.shadowCastingMode = ShadowCastingMode.ShadowsOnly;
        // The full mask is restored before drawing, so the black pixel results from the shadow
        // casting mode and not from the layer.
        Camera.cullingMask = LayerMask.All;
        Assert.Equal(Color.black, Draw(CreateDrawingSettings()));
    }

    /// <summary>Scripts can bring a renderer into a state in which its bounds cannot be calculated.</summary>
    [Fact]
    public void RendererWithoutBoundsDoesNotAffectOthers()
    {
        new SceneObject("Broken").AddComponent<RendererWithoutBounds>();
        AddSquare(CreateColorMaterial(Color.red));
        Assert.Equal(Color.red, Draw(CreateDrawingSettings()));
        // The exception must not end the draw, but it must still be reported, with the message
        // that LocalBounds throws below.
        Assert.Contains("no size", TakeProblem());
    }

    [Fact]
    public void FailedPreparationDoesNotAffectOtherRenderers()
    {
        AddSquare(CreateColorMaterial(Color.red));
        FailingRenderer failingRenderer = new SceneObject("Broken").AddComponent<FailingRenderer>();
        failingRenderer.transform.position = new(0f, 0f, 2f);
        // Green differs from the expected red, so a quad that is drawn in spite of its failed
        // preparation can be noticed in the pixel.
        failingRenderer.sharedMaterial = CreateColorMaterial(Color.green);
        Assert.Equal(Color.red, Draw(CreateDrawingSettings()));
        Assert.Contains("not ready", TakeProblem());
    }

    sealed class FailingRenderer : Renderer
    {
        /// <summary>
        /// The mesh is valid, which leaves Prepare as the step that fails. Without a mesh, the
        /// renderer might be skipped before Prepare is called.
        /// </summary>
        protected override MeshBase? DrawnMesh => Shapes.Quad;

        protected override void Prepare(Camera camera, ref Matrix4x4 matrix) => throw new InvalidOperationException("not ready");
    }

    sealed class RendererWithoutBounds : Renderer
    {
        protected override MeshBase? DrawnMesh => null;
        /// <summary>
        /// The text is what the test looks for in the reported problem, so both must be changed
        /// together.
        /// </summary>
        protected override Bounds LocalBounds => throw new InvalidOperationException("no size");
    }

    [Fact]
    public void OverrideMaterialReplacesMatchingPassesOnly()
    {
        // The left square has a pass with the default name, the right one has only "Other". An
        // override material takes the place of matching passes, so the right square stays black.
        AddSquare(CreateColorMaterial(Color.red), x: -0.5f, size: 0.4f);
        AddSquare(CreateColorMaterial(Color.red, "Other"), x: 0.5f, size: 0.4f);
        DrawingSettings overrideSettings = CreateDrawingSettings() with { overrideMaterial = CreateColorMaterial(Color.green) };
        Assert.Equal(Color.green, Draw(overrideSettings, column: 4));
        Assert.Equal(Color.black, Draw(overrideSettings, column: 12));
        // A fallback material works the other way round: the left square keeps its own red pass,
        // and the right one, which has no matching pass, is drawn in blue.
        DrawingSettings fallbackSettings = CreateDrawingSettings() with { fallbackMaterial = CreateColorMaterial(Color.blue) };
        Assert.Equal(Color.red, Draw(fallbackSettings, column: 4));
        Assert.Equal(Color.blue, Draw(fallbackSettings, column: 12));
    }

    [Fact]
    public void StencilStateDependsOnMaterialTag()
    {
        AddSquare(CreateMaterial("Lit"), x: -0.5f, size: 0.4f);
        AddSquare(CreateColorMaterial(Color.red), x: 0.5f, size: 0.4f);
        string[] values = ["Lit", ""];
        // Values and states are paired by index, so a material tagged "Lit" writes 40. The right
        // square, whose material is created without this tag, has to end up with 64.
        RenderStateBlock[] states = [WriteStencil(40), WriteStencil(64)];
        var stencilTest = new RenderStateBlock { mask = RenderStateMask.Stencil, stencilReference = 64 };
        stencilTest.stencilState = new(compare: CompareFunction.Equal);
        // The second draw covers the same surfaces at the same depth. With the depth test off, the
        // stencil test alone decides where green appears.
        DrawingSettings greenSettings = CreateDrawingSettings() with
        {
            overrideMaterial = CreateColorMaterial(Color.green, directives: "@depth off"),
        };
        // Both draws must run within one Draw call, because the second one reads the stencil
        // values that the first one has written.
        void DrawBoth()
        {
            CullingResults cullingResults = Cull();
            Context.DrawSceneRenderers(
                cullingResults,
                CreateDrawingSettings(),
                FilteringSettings.defaultValue,
                "UniversalMaterialType",
                values,
                states
            );
            Context.DrawSceneRenderers(cullingResults, greenSettings, FilteringSettings.defaultValue, stencilTest);
        }
        // The left square holds 40, which fails the comparison with 64, so it stays red. The right
        // square holds 64 and is painted green.
        Assert.Equal(Color.red, Draw(DrawBoth, column: 4));
        Assert.Equal(Color.green, Draw(DrawBoth, column: 12));

        // This local function hides the inherited method of the same name, so the call inside has
        // to be qualified with DrawingTest.
        static Material CreateMaterial(string type) =>
            WithColor(
                DrawingTest.CreateMaterial(
                    $"@tag UniversalMaterialType {type}\n" + TestShaders.WithDirectives("@tag LightMode UniversalForward")
                ),
                Color.red
            );
        // Replace stores the reference value in the stencil buffer wherever a pixel of the square
        // passes.
        static RenderStateBlock WriteStencil(int reference) =>
            new()
            {
                mask = RenderStateMask.Stencil,
                stencilReference = reference,
                stencilState = new(pass: StencilOp.Replace),
            };
    }

    [Fact]
    public void TransparentObjectsAreSortedByOrderThenDistance()
    {
        const string TransparentDirectives = "@depth off";
        // Without a depth test, the square drawn last is the visible one. Sorting from back to
        // front draws green (9), blue (5) and then red (2), so red is on top.
        AddSquare(CreateColorMaterial(Color.red, directives: TransparentDirectives), distance: 2f);
        MeshRenderer far = AddSquare(CreateColorMaterial(Color.green, directives: TransparentDirectives), distance: 9f);
        AddSquare(CreateColorMaterial(Color.blue, directives: TransparentDirectives), distance: 5f);
        DrawingSettings drawing = CreateDrawingSettings(criteria: SortingCriteria.CommonTransparent);
        Assert.Equal(Color.red, Draw(drawing));
        // The sorting order takes precedence over distance: with 1, the farthest square is drawn
        // last and covers the others. With -1 it is drawn first again, and red returns.
        far.sortingOrder = 1;
        Assert.Equal(Color.green, Draw(drawing));
        far.sortingOrder = -1;
        Assert.Equal(Color.red, Draw(drawing));
    }

    [Fact]
    public void TransparentMaterialsOfObjectKeepOrder()
    {
        const string TransparentDirectives = "@depth off\n@queue 3000";
        Material red = CreateColorMaterial(Color.red, directives: TransparentDirectives);
        MeshRenderer square = AddSquare(red);
        // Red is used twice on purpose of the check: if its two draws were grouped at the first
        // use, green would end on top. The materials must be drawn in array order, so the last
        // entry determines the color.
        square.sharedMaterials = [red, CreateColorMaterial(Color.green, directives: TransparentDirectives), red];
        DrawingSettings drawing = CreateDrawingSettings(criteria: SortingCriteria.CommonTransparent);
        Assert.Equal(Color.red, Draw(drawing));
        square.sharedMaterials = [.. square.sharedMaterials, CreateColorMaterial(Color.blue, directives: TransparentDirectives)];
        Assert.Equal(Color.blue, Draw(drawing));
    }

    [Fact]
    public void MeshChangeUpdatesBoundsOfItsRenderers()
    {
        Material material = CreateColorMaterial(Color.red);
        // The mesh is a separate copy of the quad, so changing its vertices later does not alter
        // Shapes.Quad, which other squares use.
        var mesh = new Mesh { vertices = [.. Shapes.Quad.vertices], triangles = Shapes.Quad.triangles };
        // At x = 1.5 the small squares lie outside the picture. The first draw is therefore black,
        // and the squares can only appear if their bounds are calculated again.
        MeshRenderer[] squares = [.. Enumerable.Range(0, 4).Select(_ => AddSquare(material, x: 1.5f, size: 0.4f))];
        foreach (MeshRenderer square in squares)
            square.GetComponent<MeshFilter>()!.sharedMesh = mesh;
        Assert.Equal(Color.black, Draw(CreateDrawingSettings()));
        // Remove renderers from the middle, the end and the beginning of the mesh's list of users.
        squares[1].GetComponent<MeshFilter>()!.sharedMesh = Shapes.Quad;
        squares[3].enabled = false;
        squares[0].enabled = false;
        Assert.Equal(Color.black, Draw(CreateDrawingSettings()));
        // Only squares[2] is still enabled and uses this mesh. Ten times larger, it reaches into
        // the picture from x = 1.5, provided that it survived the removal of its neighbors from
        // the list.
        mesh.vertices = [.. mesh.vertices.Select(vertex => vertex * 10f)];
        Assert.Equal(Color.red, Draw(CreateDrawingSettings()));
        // With the last user disabled the picture must be black, which shows that none of the
        // three removed squares was drawn along with it.
        squares[2].enabled = false;
        Assert.Equal(Color.black, Draw(CreateDrawingSettings()));
    }

    [Fact]
    public void RenderersHaveSeparatePropertiesAndMaterials()
    {
        Material shared = CreateColorMaterial(Color.red);
        MeshRenderer left = AddSquare(shared, x: -0.5f, size: 0.4f);
        MeshRenderer right = AddSquare(shared, x: 0.5f, size: 0.4f);
        var block = new MaterialPropertyBlock();
        block.SetColor("_BaseColor", Color.green);
        left.SetPropertyBlock(block);
        // The block is changed after it was assigned. The left square must stay green, so
        // SetPropertyBlock has to take over the values instead of keeping a reference to the
        // block.
        block.SetColor("_BaseColor", Color.blue);
        Assert.Equal(Color.green, Draw(CreateDrawingSettings(), column: 4));
        Assert.Equal(Color.red, Draw(CreateDrawingSettings(), column: 12));
        MeshRenderer copy = Engine.Object.Instantiate(left);
        // The source is destroyed so that the green pixel can only come from the copy, which must
        // have received the property block too.
        Engine.Object.DestroyImmediate(left.sceneObject);
        left = copy;
        Assert.Equal(Color.green, Draw(CreateDrawingSettings(), column: 4));
        block.Clear();
        // Assigning an empty block removes the override, and the red of the shared material shows
        // again.
        left.SetPropertyBlock(block);
        Assert.Equal(Color.red, Draw(CreateDrawingSettings(), column: 4));

        // Reading material gives this renderer its own instance, which materials then returns as
        // well. Setting blue on it therefore leaves the left square, which still uses the shared
        // material, red.
        Material instanceMaterial = right.material!;
        Assert.Same(instanceMaterial, right.materials[0]);
        Assert.Contains(shared.name, instanceMaterial.name);
        instanceMaterial.SetColor("_BaseColor", Color.blue);
        Assert.Equal(Color.red, Draw(CreateDrawingSettings(), column: 4));
        Assert.Equal(Color.blue, Draw(CreateDrawingSettings(), column: 12));
    }

    [Fact]
    public void AdditionalMaterialsRedrawLastSubMesh()
    {
        MeshRenderer square = AddSquare(CreateColorMaterial(Color.red));
        // There are more materials than sub-meshes. The null entry is skipped, and the green one
        // draws the last sub-mesh again; its queue and disabled depth test let it cover the red.
        square.sharedMaterials =
        [
            square.sharedMaterial,
            null,
            CreateColorMaterial(Color.green, directives: "@depth off\n@queue 2100"),
        ];
        Assert.Equal(Color.green, Draw(CreateDrawingSettings()));
    }

    [Fact]
    public void SharedAdditionalMaterialIsDrawnOnTop()
    {
        // White is the only material of the left square and the second one of the right. If all
        // white draws were grouped before the red one, the right square would end up red.
        Material sharedMaterial = CreateColorMaterial(Color.white);
        AddSquare(sharedMaterial, x: -0.5f, size: 0.4f);
        MeshRenderer square = AddSquare(CreateColorMaterial(Color.red), x: 0.5f, size: 0.4f);
        square.sharedMaterials = [square.sharedMaterial, sharedMaterial];
        Assert.Equal(Color.white, Draw(CreateDrawingSettings(), column: 12));
    }

    [Fact]
    public void ChangesApplyAtNextCulling()
    {
        MeshRenderer square = AddSquare(CreateColorMaterial(Color.red));
        Assert.Equal(Color.red, Draw(CreateDrawingSettings()));
        square.transform.position = new(50f, 0f, 5f);
        Assert.Equal(Color.black, Draw(CreateDrawingSettings()));
        var mesh = new Mesh { vertices = [.. Shapes.Quad.vertices], triangles = Shapes.Quad.triangles };
        square.GetComponent<MeshFilter>()!.sharedMesh = mesh;
        Assert.Equal(Color.black, Draw(CreateDrawingSettings()));
        // The transform stays at x = 50. Enlarged 80 times, the square reaches back into the
        // picture, so the new bounds must come from the changed vertices.
        mesh.vertices = [.. mesh.vertices.Select(vertex => vertex * 80f)];
        Assert.Equal(Color.red, Draw(CreateDrawingSettings()));
        square.enabled = false;
        Assert.Equal(Color.black, Draw(CreateDrawingSettings()));
    }

    [Fact]
    public void CullingResultsStayValidAfterLaterCulling()
    {
        MeshRenderer first = AddSquare(CreateColorMaterial(Color.red), x: -0.5f, size: 0.4f);
        AddSquare(CreateColorMaterial(Color.green), x: 0.5f, size: 0.4f);
        // Draws with the results of the first culling after a second one has run. The later
        // culling must not overwrite the list that the earlier results refer to, and the disabled
        // square must not be drawn from it.
        void DrawAfterSecondCulling()
        {
            CullingResults cullingResults = Cull();
            first.enabled = false;
            Cull();
            Context.DrawSceneRenderers(cullingResults, CreateDrawingSettings(), FilteringSettings.defaultValue);
        }
        Assert.Equal(Color.green, Draw(DrawAfterSecondCulling, column: 12));
        Assert.Equal(Color.black, Draw(DrawAfterSecondCulling, column: 4));
    }

    [Fact]
    public void OnlyMovingObjectsHaveMotionVectors()
    {
        AddSquare(CreateColorMaterial(Color.red), x: -0.5f, size: 0.4f);
        MeshRenderer moving = AddSquare(CreateColorMaterial(Color.red), x: 0.5f, size: 0.4f);
        Frame.Run(0.1);
        // Culling in this frame gives both squares a previous position with which the next frame
        // can compare.
        Cull();
        Frame.Run(0.1);
        // The step is small enough that the square, 0.4 wide, still covers column 12.
        moving.transform.position += new Vector3(0.05f, 0f, 0f);
        DrawingSettings motion = CreateDrawingSettings() with { perObjectData = PerObjectData.MotionVectors };
        Assert.Equal(Color.black, Draw(motion, column: 4));
        Assert.Equal(Color.red, Draw(motion, column: 12));
        // The opposite filter leaves out moving objects, so the resting left square is drawn.
        Assert.Equal(
            Color.red,
            Draw(CreateDrawingSettings(), FilteringSettings.defaultValue with { excludeMotionVectorObjects = true }, column: 4)
        );
        // A further frame without movement makes the current and previous positions equal, and the
        // square no longer counts as moving.
        Frame.Run(0.1);
        Assert.Equal(Color.black, Draw(motion, column: 12));
    }
}
