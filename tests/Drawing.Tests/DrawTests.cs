/*
 * Draws quads, instance batches and scene objects through command buffers and checks the resulting
 * pixels. A test typically builds a material from shader text, creates a canvas, records commands
 * in the callback of Run, and then reads single pixels or passes the canvas to Reference.Check.
 * Tests that execute their own CommandBuffer change a material or object after recording, to show
 * which values are read only at execution. Without a view, the quad lies directly in clip space
 * from -1 to 1, so on the default canvas of 64 pixels a coordinate x falls on pixel (x + 1) * 32.
 * Global shader values and DrawnObjects.IsEnabled are static and outlive a test.
 */
using Engine;
using Engine.Rendering;
using static EngineTests.Rendering.TestShaders;

namespace EngineTests.Rendering;

public class DrawTests : DrawingTest
{
    [Fact]
    public void DrawMeshUsesMaterialAndTexture()
    {
        Material material = CreateMaterial(Textured);
        // Four different texels with point filtering give each quarter of the quad one flat color,
        // so a flipped or swapped texture axis changes the image.
        var checker = new Texture2D(2, 2, GraphicsFormat.R8G8B8A8_UNorm) { filterMode = FilterMode.Point };
        checker.SetPixels([Color.white, Color.red, Color.green, Color.blue]);
        checker.Apply();
        material.mainTexture = checker;
        RenderTexture canvas = CreateCanvas();
        Run(commands =>
        {
            commands.SetRenderTarget(canvas);
            commands.DrawMesh(Shapes.Quad, Matrix4x4.Scale(new(0.5f, 0.5f, 1f)), material);
        });
        Reference.Check(canvas, "TexturedQuad");
    }

    [Fact]
    public void PassStatesControlBlendingMaskingAndDepth()
    {
        // Each entry is inserted into the same shader and drawn as one cell of a 3 by 3 grid, so
        // adding a state also changes the layout and the reference image.
        string[] states =
        [
            "",
            "@blend SrcAlpha OneMinusSrcAlpha",
            "@blend One One",
            "@blend One One\n@blendop ReverseSubtract",
            "@colormask GA",
            "@cull back",
            "@blend _Source _Target",
            "@depth Greater keep",
            "@blend DstColor Zero",
        ];
        RenderTexture canvas = CreateCanvas(96);
        Run(commands =>
        {
            commands.SetRenderTarget(canvas);
            // The background must not be black, or different blend modes could look alike. For the
            // red channel of the base color, alpha blending gives 0.5 * 1 + 0.5 * 0.2 = 0.6, while
            // adding gives 1 + 0.2 before any clamping.
            commands.ClearTargets(true, true, new(0.2f, 0.4f, 0.6f));
            for (int i = 0; i < states.Length; i++)
            {
                Material material = CreateMaterial(WithDirectives(states[i]));
                material.SetVector("_BaseColor", new(1f, 0.5f, 0f, 0.5f));
                material.SetFloat("_Source", 1f);
                material.SetInt("_Target", 6);
                // The column is i % 3 and the row is i / 3, counted from the top: i = 5 gives
                // (0.66, 0). Cells are 0.66 apart and 0.56 wide, so the squares never overlap and
                // blend only with the background.
                var position = new Vector3((i % 3 - 1) * 0.66f, (1 - i / 3) * 0.66f, 0.5f);
                commands.DrawMesh(Shapes.Quad, Matrix4x4.TRS(position, Quaternion.identity, Vector3.one * 0.28f), material);
            }
        });
        Reference.Check(canvas, "Blending");
    }

    [Fact]
    public void BackFacesOfMirroredMeshesAreCulled()
    {
        Material material = CreateMaterial(WithDirectives("@cull back"));
        RenderTexture canvas = CreateCanvas();
        var batch = new InstanceBatch(4, boundingRadius: 1f);
        Run(commands =>
        {
            commands.SetRenderTarget(canvas);
            for (int i = 0; i < 4; i++)
            {
                // The squares: front side, back side, mirrored front side, mirrored back side.
                var rotation = Quaternion.Euler(0f, i % 2 * 180f, 0f);
                // A negative scale on one axis reverses the winding of the triangles on screen.
                // Culling has to compensate for that, or the mirrored front side would vanish and
                // the mirrored back side would appear.
                var size = new Vector3(i < 2 ? 0.2f : -0.2f, 0.2f, 0.2f);
                commands.DrawMesh(Shapes.Quad, Matrix4x4.TRS(new(i * 0.5f - 0.75f, 0.5f, 0f), rotation, size), material);
                batch.Add(Matrix4x4.TRS(new(i * 0.5f - 0.75f, -0.5f, 0f), rotation, size), default);
            }
            // The batch was filled in the loop above and holds mirrored and unmirrored instances
            // together, so culling must be right for each instance and not just for the call as a
            // whole.
            commands.DrawMeshInstanced(Shapes.Quad, 0, material, 0, batch, default);
        });
        // The centers at x = -0.75, -0.25, 0.25 and 0.75 fall on pixels 8, 24, 40 and 56. Row 48
        // holds the single draws and row 16 the instanced ones, and both must show only the two
        // front sides.
        foreach (int y in (int[])[16, 48])
            Assert.Equal([1f, 0f, 1f, 0f], new[] { 8, 24, 40, 56 }.Select(x => PixelOf(canvas, x, y).r));
    }

    [Fact]
    public void StencilValuesComeFromMaterialOrShader()
    {
        // The reference value comes from the material and the write mask from the default in the
        // shader. Only the masked bits are written, so over a stencil of 0 the square stores 255 &
        // 4 = 4.
        Material writer = CreateMaterial(
            WithDirectives("@property float _Mask = 4\n@stencil ref=_Ref write=_Mask compare=Always pass=Replace")
        );
        writer.SetFloat("_Ref", 255f);
        writer.SetVector("_BaseColor", new(0.3f, 0.3f, 0.3f, 1f));
        // The bar is drawn where the stencil is not 4, so it shows only to the left and right of
        // the square. If the write mask were ignored, the square would hold 255 and the bar would
        // cross it. The depth test is off so that it cannot hide the bar instead.
        Material reader = CreateMaterial(WithDirectives("@depth off\n@stencil ref=4 compare=NotEqual"));
        reader.color = Color.green;
        RenderTexture canvas = CreateCanvas();
        Run(commands =>
        {
            commands.SetRenderTarget(canvas);
            commands.DrawMesh(Shapes.Quad, Matrix4x4.Scale(new(0.4f, 0.4f, 1f)), writer);
            commands.DrawMesh(Shapes.Quad, Matrix4x4.Scale(new(0.8f, 0.2f, 1f)), reader);
        });
        Reference.Check(canvas, "Stencil");
    }

    [Fact]
    public void InstancesHaveSeparateTransformsAndProperties()
    {
        // Replace leaves the text unchanged if it finds no match, so these strings must stay in
        // step with the source in Textured. The array length of 5 must match the number of
        // instances below.
        Material material = CreateMaterial(
            Textured
                .Replace("@pass", "uniform vec4 tints[5];\n@pass")
                .Replace("out vec2 uv;", "out vec2 uv;\nflat out vec4 tint;")
                .Replace("uv = inUV0.xy;", "uv = inUV0.xy;\ntint = tints[gl_InstanceID];")
                .Replace("in vec2 uv;", "in vec2 uv;\nflat in vec4 tint;")
                .Replace("* _BaseColor", "* tint")
        );
        var matrices = new Matrix4x4[5];
        var tints = new Vector4[5];
        for (int i = 0; i < 5; i++)
        {
            matrices[i] = Matrix4x4.TRS(new(i * 0.4f - 0.8f, i * 0.3f - 0.6f, 0f), Quaternion.identity, Vector3.one * 0.15f);
            // Red rises from 0 to 1 while green falls from 1 to 0, so an instance that reads the
            // tint of another one is visible in the image.
            tints[i] = new(i * 0.25f, 1f - i * 0.25f, 0.5f, 1f);
        }
        var block = new MaterialPropertyBlock();
        block.SetVectorArray("tints", tints);
        RenderTexture canvas = CreateCanvas();
        Run(commands =>
        {
            commands.SetRenderTarget(canvas);
            commands.DrawMeshInstanced(Shapes.Quad, 0, material, 0, matrices, 5, block);
            // The draw call keeps the values that the block had when the call was recorded.
            block.Clear();
        });
        Reference.Check(canvas, "Instances");
    }

    /// <summary>
    /// With software rendering, shaders can access the data of only a few hundred objects at once. A draw call is split
    /// accordingly, except if the shader uses gl_InstanceID. Tests always run with software rendering.
    /// </summary>
    [Theory]
    [InlineData(true, false)]
    [InlineData(true, true)]
    [InlineData(false, false)]
    public void DrawSupportsMoreInstancesThanShaderLimit(bool usesObjectData, bool usesInstanceID)
    {
        bool previousValue = DrawnObjects.IsEnabled;
        // The flag is static. It is set before the material is created and restored before the
        // assertion, so a failed assertion does not leave it changed for other tests.
        DrawnObjects.IsEnabled = usesObjectData;
        const int Side = 40;
        // The numbers in the shader text repeat Side: 40 instances per row, and a step of 0.05 = 2
        // / 40, which is one pixel in clip space.
        const string PositionByInstanceID =
            "ObjectToWorld() * vec4(inPosition, 1) + vec4(gl_InstanceID % 40, gl_InstanceID / 40, 0, 0) * 0.05";
        Material material = CreateMaterial(
            usesInstanceID ? Textured.Replace("ObjectToWorld() * vec4(inPosition, 1)", $"({PositionByInstanceID})") : Textured
        );
        var matrices = new Matrix4x4[Side * Side];
        for (int i = 0; i < matrices.Length; i++)
        {
            // When the shader places the instances, all matrices are equal and only gl_InstanceID
            // tells them apart. If the call were split and the index restarted at 0, later
            // instances would land on the first pixels again and leave others empty.
            var (x, y) = usesInstanceID ? (0, 0) : (i % Side, i / Side);
            var position = new Vector3(x + 0.5f, y + 0.5f, 0f) * (2f / Side) - new Vector3(1f, 1f, 0f);
            // Each of the 1600 instances covers the center of exactly one pixel: the first is at
            // 0.5 * 0.05 - 1 = -0.975 and reaches 0.0125 to each side, which is a quarter of a
            // pixel. A single missing instance therefore leaves a pixel that is not fully red.
            matrices[i] = Matrix4x4.TRS(position, Quaternion.identity, Vector3.one * (0.5f / Side));
        }
        RenderTexture canvas = CreateCanvas(Side);
        Run(commands =>
        {
            commands.SetRenderTarget(canvas);
            commands.DrawMeshInstanced(Shapes.Quad, 0, material, 0, matrices, matrices.Length);
        });
        DrawnObjects.IsEnabled = previousValue;
        Assert.DoesNotContain(PixelsOf(canvas), static pixel => pixel.r < 1f);
    }

    /// <summary>Objects outside the image are culled, and objects far from the camera are drawn with the coarser mesh.</summary>
    [Theory]
    [InlineData(0f, 1f, 0f, 1f, 1f)]
    [InlineData(0f, 1f, 2f, 1f, 0f)]
    [InlineData(0f, 2.5f, 2f, 1f, 1f)]
    [InlineData(3.5f, 1f, 0f, 0f, 0f)]
    [InlineData(3.5f, 2f, 0f, 1f, 1f)]
    public void InstanceBatchCullsAndSelectsLevelOfDetail(float x, float height, float coarseDistance, float center, float corner)
    {
        // The detailed mesh fills the image at any position. Its bounds are set smaller than the mesh, to make culling visible.
        Mesh mesh = CreateSquare(20f);
        mesh.bounds = new(Vector3.zero, Vector3.one);
        // The coarser square spans -1 to 1 in a view from -2 to 2. It covers the center pixel but
        // not the corner, so the corner shows which mesh was drawn.
        mesh.coarser = CreateSquare(1f);
        // This assignment would make the two meshes refer to each other in a loop.
        Assert.Throws<ArgumentException>(() => mesh.coarser.coarser = mesh);
        var batch = new InstanceBatch(1, boundingRadius: 1f);
        // The bounding radius grows with the largest scale. At x = 3.5, a radius of 1 ends at 2.5,
        // outside the view edge at 2, so the object is culled. With height 2 the radius is 2, the
        // sphere reaches 1.5, and the object is drawn.
        batch.Add(Matrix4x4.TRS(new(x, 0f, 0f), Quaternion.identity, new(1f, height, 1f)), default);
        RenderTexture canvas = CreateCanvas();
        Run(commands =>
        {
            commands.SetRenderTarget(canvas);
            commands.SetViewProjection(Matrix4x4.identity, Matrix4x4.Ortho(-2f, 2f, -2f, 2f, -2f, 2f));
            // The camera is 5 units from the origin. A coarse distance of 2 selects the coarser
            // mesh at height 1, but at height 2.5 the limit grows to 2 * 2.5 = 5, which is not
            // exceeded. A coarse distance of 0 keeps the detailed mesh.
            commands.DrawMeshInstanced(mesh, 0, CreateMaterial(Textured), 0, batch, new(Vector3.back * 5f, coarseDistance));
            // Tests that set no view rely on identity matrices, so these are put back.
            commands.SetViewProjection(Matrix4x4.identity, Matrix4x4.identity);
        });
        Assert.Equal((center, corner), (PixelOf(canvas, 32, 32).g, PixelOf(canvas, 2, 2).g));

        static Mesh CreateSquare(float size) =>
            new()
            {
                vertices = Array.ConvertAll(Shapes.Quad.vertices, corner => corner * size),
                uv = Shapes.Quad.uv,
                triangles = Shapes.Quad.triangles,
            };
    }

    /// <summary>The culling planes of a shadow tile apply until the view changes.</summary>
    [Fact]
    public void InstanceBatchIsCulledByShadowTilePlanes()
    {
        var batch = new InstanceBatch(1, boundingRadius: 0.5f);
        batch.Add(Matrix4x4.identity, default);
        ShadowSplitData splitData = default;
        // The plane keeps points with x - 1 >= 0. The center of the instance is at -1 from it,
        // farther outside than the radius of 0.5, so the instance is culled.
        splitData.AddCullingPlane(new(Vector3.right, -1f));
        Assert.Equal(0f, Draw(commands => commands.SetViewProjection(Matrix4x4.identity, Matrix4x4.identity, splitData)));
        // This must run after the draw with the plane: the same batch appears again only if
        // setting a view without split data drops the earlier planes.
        Assert.Equal(1f, Draw(commands => commands.SetViewProjection(Matrix4x4.identity, Matrix4x4.identity)));

        float Draw(Action<CommandBuffer> setView)
        {
            RenderTexture canvas = CreateCanvas();
            Run(commands =>
            {
                commands.SetRenderTarget(canvas);
                setView(commands);
                commands.DrawMeshInstanced(Shapes.Quad, 0, CreateMaterial(Textured), 0, batch, default);
            });
            return PixelOf(canvas, 32, 32).g;
        }
    }

    /// <summary>
    /// Software drivers crash if a batch of draw calls reads too many textures and buffers. See <see cref="DrawBatch"/>.
    /// </summary>
    [Fact]
    public void DrawBatchLimitsTexturesAndBuffers()
    {
        Material material = CreateMaterial(
            Full(
                """
                readonly buffer Shade { float shade; };
                uniform sampler2D picture;
                void main() { color = texture(picture, uv) * shade; }
                """
            )
        );
        RenderTexture canvas = CreateCanvas(4);
        Run(commands =>
        {
            commands.SetRenderTarget(canvas);
            for (int i = 0; i < 50; i++)
            {
                // Every draw gets its own texture and buffer, because shared ones would not add to
                // the number of inputs. Without a split, 50 draws would need 100.
                var copy = new Material(material);
                copy.SetTexture("picture", new Texture2D(1, 1));
                copy.SetBuffer("Shade", new ComputeBuffer(1, 4));
                commands.DrawProcedural(Matrix4x4.identity, copy, 0, MeshTopology.Triangles, 3);
            }
        });
        // The count belongs to the last batch. At least 2 means that the inputs of one draw, a
        // texture and a buffer, were really counted.
        Assert.InRange(DrawBatch.InputCount, 2, DrawBatch.MaxInputs);
    }

    [Fact]
    public void MaterialValuesAreReadAtExecution()
    {
        Material material = CreateMaterial(Textured);
        RenderTexture canvas = CreateCanvas();
        var commands = new CommandBuffer();
        commands.SetRenderTarget(canvas);
        commands.DrawMesh(Shapes.Quad, Matrix4x4.identity, material);
        foreach (Color color in (Color[])[Color.red, Color.blue])
        {
            // The commands are recorded once and executed twice, so the second color can only
            // appear if the material is read at execution. A property block, in contrast, is
            // captured when the call is recorded.
            material.color = color;
            Graphics.ExecuteCommandBuffer(commands);
            Assert.Equal(color, PixelOf(canvas, 5, 5));
        }
    }

    [Fact]
    public void PropertyBlockOverridesMaterialAndGlobalValues()
    {
        // _Declared has a default in the shader and _Free has none, which makes a difference only
        // until a value is set elsewhere.
        string source = Full("uniform vec4 _Free; void main() { color = vec4(_Declared.x, _Free.x, 0, 1); }");
        Material material = CreateMaterial("@property vector _Declared = 0.1 0 0 0\n" + source);
        var block = new MaterialPropertyBlock();
        RenderTexture canvas = CreateCanvas(4, GraphicsFormat.R32G32B32A32_SFloat);
        // From here on, each step sets a source of higher priority: shader default, global value,
        // material, property block. The order matters, as only the block is cleared again. This
        // first check also needs both globals to be unset.
        Assert.Equal((0.1f, 0f), Draw());
        Run(commands =>
        {
            commands.SetGlobalVector(Shader.PropertyToID("_Declared"), new(0.2f, 0f, 0f, 0f));
            commands.SetGlobalVector(Shader.PropertyToID("_Free"), new(0.2f, 0f, 0f, 0f));
        });
        // The global value replaces the declared default, because the material itself has not set
        // the property yet.
        Assert.Equal((0.2f, 0.2f), Draw());
        material.SetVector("_Declared", new(0.3f, 0f, 0f, 0f));
        material.SetVector("_Free", new(0.3f, 0f, 0f, 0f));
        Assert.Equal((0.3f, 0.3f), Draw());
        block.SetVector("_Declared", new(0.4f, 0f, 0f, 0f));
        block.SetVector("_Free", new(0.4f, 0f, 0f, 0f));
        Assert.Equal((0.4f, 0.4f), Draw());
        block.Clear();
        Assert.Equal((0.3f, 0.3f), Draw());

        (float, float) Draw()
        {
            Fill(canvas, material, block);
            Color pixel = PixelOf(canvas, 1, 1);
            return (pixel.r, pixel.g);
        }
    }

    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void ShaderValuesOfAllTypesAreSetByName(bool areGlobal)
    {
        Material material = CreateMaterial(
            Full(
                """
                uniform float namedFloat;
                uniform int namedInt;
                uniform vec4 namedVector, namedColor;
                uniform mat4 namedMatrix;
                uniform sampler2D namedTexture;
                void main()
                {
                    color = uv.x < 0.5
                        ? vec4(namedFloat, namedInt, namedVector.y, namedColor.b)
                        : vec4(namedMatrix[3].x, texture(namedTexture, uv).rgb);
                }
                """
            )
        );
        var texture = new Texture2D(1, 1);
        texture.SetPixel(0, 0, new(0f, 1f, 0f));
        if (areGlobal)
        {
            Shader.SetGlobalFloat("namedFloat", 0.5f);
            Shader.SetGlobalInt("namedInt", 7);
            Shader.SetGlobalVector("namedVector", new(1f, 2f, 3f, 4f));
            Shader.SetGlobalColor("namedColor", new(0f, 0f, 0.25f));
            // The shader reads the x translation from column 3, so a transposed matrix would give
            // 0 instead of 6.
            Shader.SetGlobalMatrix("namedMatrix", Matrix4x4.Translate(new(6f, 0f, 0f)));
            Shader.SetGlobalTexture("namedTexture", texture);
        }
        else
        {
            material.SetFloat("namedFloat", 0.5f);
            material.SetInt("namedInt", 7);
            material.SetVector("namedVector", new(1f, 2f, 3f, 4f));
            material.SetColor("namedColor", new(0f, 0f, 0.25f));
            material.SetMatrix("namedMatrix", Matrix4x4.Translate(new(6f, 0f, 0f)));
            material.SetTexture("namedTexture", texture);
        }
        // The float format keeps values above 1, such as 7 and 6, from being clamped.
        RenderTexture canvas = CreateCanvas(4, GraphicsFormat.R32G32B32A32_SFloat);
        Fill(canvas, material);
        // Pixel 0 has its center at uv.x = 0.125 and takes the first branch, pixel 3 is at 0.875
        // and takes the second. The color component 0.25 must arrive without any color space
        // conversion.
        Assert.Equal(new Color(0.5f, 7f, 2f, 0.25f), PixelOf(canvas, 0, 0));
        Assert.Equal(new Color(6f, 0f, 1f, 0f), PixelOf(canvas, 3, 0));
    }

    /// <summary>
    /// The number of lights changes from frame to frame. Storing them in an array of a different length must not allocate
    /// memory.
    /// </summary>
    [Fact]
    public void ResizedVectorArrayReusesMemory()
    {
        var block = new MaterialPropertyBlock();
        var values = new Vector4[32];
        long initialBytes = GC.GetAllocatedBytesForCurrentThread();
        for (int i = 0; i < 10_000; i++)
            block.SetVectorArray(1, values.AsSpan(0, 1 + i % values.Length));
        // The limit of 10 bytes per call leaves room for the initial growth. A new array in each
        // call would take 16.5 * 16 = 264 bytes on average, or over 2.6 MB in total.
        Assert.InRange(GC.GetAllocatedBytesForCurrentThread() - initialBytes, 0, 100_000);
    }

    [Fact]
    public void DrawRendererUsesPositionAtExecution()
    {
        var o = new SceneObject("Light");
        o.AddComponent<MeshFilter>().sharedMesh = Shapes.Quad;
        MeshRenderer renderer = o.AddComponent<MeshRenderer>();
        // An explicit DrawRenderer call must draw the object even though its renderer is disabled.
        renderer.enabled = false;
        o.transform.localScale = Vector3.one * 0.25f;
        RenderTexture canvas = CreateCanvas(32);
        var commands = new CommandBuffer();
        commands.SetRenderTarget(canvas);
        commands.DrawRenderer(renderer, CreateMaterial(Textured), 0, 0);
        // The object moves after recording. Pixel 24 lies inside its new area from 0.25 to 0.75,
        // while pixel 16 is in the middle of the old one and must stay empty.
        o.transform.position = new(0.5f, 0.5f, 0f);
        Graphics.ExecuteCommandBuffer(commands);
        Assert.Equal((1f, 0f), (PixelOf(canvas, 24, 24).r, PixelOf(canvas, 16, 16).r));
    }
}
