/*
 * Draws with the shaders of the content on the GPU and checks that they compile and that the
 * G-buffer survives packing. The first test draws a quad with each pass of each shader file. The
 * second renders a lit square into four layers, then reads the layers back through small
 * full-screen shaders that call the unpacking functions of GBufferPacking.glsl, and compares the
 * center pixel with the values set on the material.
 */
using Engine;
using Engine.Rendering;

namespace EngineTests.Rendering;

public class ObjectShaderTests : SceneTest
{
    [Fact]
    public void EveryShaderOfTheContentCompiles()
    {
        string[] files = ContentFolder.List("shaders", "*.shader");
        // Assert.All passes on an empty list, so a wrong folder or pattern would otherwise go
        // unnoticed.
        Assert.NotEmpty(files);
        Assert.All(
            files,
            file =>
            {
                var shader = (Shader)Resources.Load(file, typeof(Shader))!;
                var material = new Material(shader);
                // Both states of the keyword are drawn, since each can select different shader
                // code. isSupported is read only after these draws.
                foreach (bool cut in (bool[])[false, true])
                {
                    material.SetKeyword("_ALPHATEST_ON", cut);
                    for (int pass = 0; pass < material.passCount; pass++)
                        Run(commands =>
                        {
                            commands.SetRenderTarget(Camera.targetTexture);
                            commands.DrawMesh(TestShaders.Quad, Matrix4x4.identity, material, 0, pass);
                        });
                }
                Assert.True(shader.isSupported);
            }
        );
    }

    /// <summary>What the deferred path stores, it must read back.</summary>
    [Fact]
    public void TheGBufferKeepsTheSurface()
    {
        Material lit = new(Shader.Find("Objects/Lit")!);
        lit.SetColor("_BaseColor", new(0.8f, 0.4f, 0.1f));
        lit.SetFloat("_Metallic", 1f);
        lit.SetFloat("_Smoothness", 0.75f);
        // The square is tilted so that its normal has three nonzero components; one facing the
        // camera straight on would not show swapped or lost axes.
        AddSquare(lit, distance: 30f).transform.rotation = Quaternion.Euler(20f, -30f, 0f);
        // The order is that of the shader's outputs: the readers below take albedo from 1, depth
        // from 2, and normal with smoothness from 3. Canvas has already cleared them, so the pass
        // can load them.
        RenderTexture[] layers = [Canvas(Size, GraphicsFormat.R16G16B16A16_SFloat), Canvas(Size), Canvas(Size), Canvas(Size)];
        RenderTargetId[] targets = [.. layers.Select(layer => new RenderTargetId(layer))];
        Draw(() =>
        {
            Run(commands =>
                commands.SetRenderTarget(
                    new TargetBinding(
                        targets,
                        [LoadAction.Load, LoadAction.Load, LoadAction.Load, LoadAction.Load],
                        [StoreAction.Store, StoreAction.Store, StoreAction.Store, StoreAction.Store],
                        Camera.targetTexture,
                        LoadAction.Load,
                        StoreAction.Store
                    )
                )
            );
            Context.DrawSceneRenderers(Cull(), Drawing("UniversalGBuffer"), FilteringSettings.defaultValue);
        });

        // Runs GLSL statements that assign color for each pixel and returns the center pixel,
        // which the square covers. The variable metallic is declared for them because
        // UnpackNormalAndMetallic writes to it. The float target keeps negative normal components
        // and adds no rounding to 8 bits.
        Color Unpacked(string expression)
        {
            Material reader = MaterialOf(
                "#include \"GBufferPacking.glsl\"\n@property texture2D _Albedo = black\n@property texture2D _Depth = black\n"
                    + "@property texture2D _Normal = black\n"
                    + TestShaders.Full($"void main() {{ float metallic; {expression} }}")
            );
            reader.SetTexture("_Albedo", layers[1]);
            reader.SetTexture("_Depth", layers[2]);
            reader.SetTexture("_Normal", layers[3]);
            RenderTexture result = Canvas(Size, GraphicsFormat.R32G32B32A32_SFloat);
            Run(commands =>
            {
                commands.SetRenderTarget(result);
                commands.DrawProcedural(Matrix4x4.identity, reader, 0, MeshTopology.Triangles, 3);
            });
            return PixelOf(result, Size / 2, Size / 2);
        }

        // The tolerance bounds the length of the difference over all four components together,
        // alpha included.
        void IsNear(Vector4 expected, Color seen, float tolerance) =>
            Assert.InRange((expected - (Vector4)seen).magnitude, 0f, tolerance);

        IsNear(new Color(0.8f, 0.4f, 0.1f).linear, Unpacked("color = vec4(UnpackAlbedo(texture(_Albedo, uv).rgb), 1);"), 0.02f);
        // An unrotated square faces the camera along -z, so its normal is that direction turned by
        // the same rotation.
        Vector3 normal = Quaternion.Euler(20f, -30f, 0f) * Vector3.back;
        IsNear(
            new(normal, 0.75f),
            Unpacked("color = vec4(UnpackNormalAndMetallic(texture(_Normal, uv).rgb, metallic), texture(_Normal, uv).a);"),
            0.01f
        );
        // Metallic is 1 as set, and depth is linear in distance: (30 - 0.1) / 99.9 is about 0.299.
        IsNear(
            new(1f, (30f - 0.1f) / 99.9f, 0f, 1f),
            Unpacked(
                "UnpackNormalAndMetallic(texture(_Normal, uv).rgb, metallic); color = vec4(metallic, UnpackDepth(texture(_Depth, uv).rgb), 0, 1);"
            ),
            0.02f
        );
    }
}
