using Engine;
using Engine.Rendering;

namespace EngineTests.Rendering;

public class ObjectShaderTests : SceneTest
{
    const string NormalAndSmoothness =
        "color = vec4(UnpackNormalAndMetallic(texture(_Normal, uv).rgb, metallic), texture(_Normal, uv).a);";
    const string Albedo = "color = vec4(UnpackAlbedo(texture(_Albedo, uv).rgb), 1);";

    static readonly string[] none = [];
    static readonly string[] all = ["_ALPHATEST_ON", "_USE_SKYLIGHT", "_LIGHT_COOKIES", "_SSPRENABLE", "_TRANSPARENT_SHADOWS"];

    [Fact]
    public void EveryShaderOfTheContentCompiles()
    {
        string[] files = ContentFolder.List("shaders", "*.shader");
        Assert.NotEmpty(files);
        Assert.All(
            files,
            file =>
            {
                var shader = (Shader)Resources.Load(file, typeof(Shader))!;
                var material = new Material(shader);
                foreach (string[] keywords in (string[][])[none, all])
                {
                    material.shaderKeywords = keywords;
                    for (int pass = 0; pass < material.passCount; pass++)
                        Run(commands =>
                        {
                            commands.SetRenderTarget(Camera.targetTexture);
                            commands.DrawMesh(Shapes.Quad, Matrix4x4.identity, material, 0, pass);
                        });
                }
                Assert.True(shader.isSupported);
            }
        );
    }

    /// <summary>
    /// Writes a surface to the G-buffer with the object shader and reads it back with the functions for the deferred pass.
    /// </summary>
    [Fact]
    public void TheGBufferKeepsTheSurface()
    {
        AddLit(new(0.8f, 0.4f, 0.1f), distance: 30f).transform.rotation = Quaternion.Euler(20f, -30f, 0f);
        RenderTexture[] layers = DrawGBuffer();

        IsNear(new Color(0.8f, 0.4f, 0.1f).linear, Unpacked(layers, Albedo));
        IsNear(new(Quaternion.Euler(20f, -30f, 0f) * Vector3.back, 0.75f), Unpacked(layers, NormalAndSmoothness));
        IsNear(
            new(1f, (30f - 0.1f) / 99.9f, 0f, 1f),
            Unpacked(
                layers,
                "UnpackNormalAndMetallic(texture(_Normal, uv).rgb, metallic); color = vec4(metallic, UnpackDepth(texture(_Depth, uv).rgb), 0, 1);"
            )
        );
    }

    [Theory]
    [InlineData(1f, 1f, 1f)]
    [InlineData(-1f, 1f, 1f)]
    [InlineData(1f, -1f, 1f)]
    [InlineData(1f, 1f, 0f)]
    public void BumpsStayWhereTheyAreOnMirroredAndFlattenedThings(float x, float y, float z)
    {
        MeshRenderer lit = AddLit(Color.white, distance: 5f);
        lit.transform.localScale = new(x, y, z);
        GiveBumps(lit, "_BumpMap", new(0.5f, 0.9f, 0.8f));
        IsNear(new(0f, 0.8f * y, -0.6f, 0.75f), Unpacked(DrawGBuffer(), NormalAndSmoothness));
    }

    /// <summary>Ground layers are mapped by world position, so their normal maps must not rotate with the object.</summary>
    [Theory]
    [InlineData(0f)]
    [InlineData(90f)]
    public void AChunkOfGroundCanBeTurned(float turn)
    {
        Camera.transform.rotation = Quaternion.Euler(90f, 0f, 0f);
        MeshRenderer ground = AddSquare(new(Shader.Find("Objects/Ground")!));
        ground.transform.SetPositionAndRotation(new(0f, -5f, 0f), Quaternion.Euler(90f, turn, 0f));
        GiveBumps(ground, "_SoftSlopes", new(0.875f, 0.5f, 0f));
        ground.sharedMaterial!.SetVector("_LayerSmoothness", Vector4.zero);
        IsNear(new(0.6f, 0.8f, 0f, 0f), Unpacked(DrawGBuffer(), NormalAndSmoothness));
    }

    [Fact]
    public void DecalsColourWhatLiesInTheirBox()
    {
        AddLit(Color.white, distance: 5f);
        RenderTexture[] layers = DrawGBuffer();
        Material decal = Colored(new(Shader.Find("Objects/Decal")!), Color.red);
        decal.SetTexture("_CameraDepthTexture", layers[2]);
        var box = new SceneObject("Decal");
        box.transform.rotation = Quaternion.Euler(-90f, 0f, 0f);
        box.transform.position = new(0f, 0f, 5.2f);
        box.AddComponent<MeshFilter>().sharedMesh = Shapes.Box;
        box.AddComponent<MeshRenderer>().sharedMaterial = decal;

        DrawInto([layers[0], layers[1], layers[3]], "DeferredDecal");
        IsNear(Color.red, Unpacked(layers, Albedo));
        IsNear(Color.white, Unpacked(layers, Albedo, column: 1));
        IsNear(new(0f, 0f, -1f, 0.75f), Unpacked(layers, NormalAndSmoothness));
    }

    [Fact]
    public void GlassColoursTheShadowItThrows()
    {
        Material glass = Colored(new(Shader.Find("Objects/Transparent")!), new(1f, 0f, 0f, 0.5f));
        glass.EnableKeyword("TRANSPARENT_SHADOW_RECEIVER");
        AddSquare(glass);
        Run(commands =>
        {
            commands.SetRenderTarget(Camera.targetTexture);
            commands.ClearTargets(true, true, new(1f, 1f, 1f, 0f));
        });
        Context.SetupCameraProperties(Camera);
        Context.DrawSceneRenderers(Cull(), Drawing(), FilteringSettings.defaultValue);
        IsNear(new(1f, 0.5f, 0.5f, 0.5f), PixelOf(Camera.targetTexture!, 8, 8));
    }

    [Fact]
    public void LightsThrowTheirPictures()
    {
        // The cookie is red on the left and green on the right.
        var picture = new Texture2D(2, 1, GraphicsFormat.R8G8B8A8_UNorm) { filterMode = FilterMode.Point };
        picture.SetPixels([Color.red, Color.green]);
        picture.Apply();
        Color Shown(string call)
        {
            Material material = MaterialOf(
                "#include \"Lights.glsl\"\n#include \"Cookies.glsl\"\n"
                    + TestShaders.Full($"void main() {{ color = vec4({call}, 1); }}")
            );
            material.SetTexture("_MainLightCookieTexture", picture);
            material.SetTexture("_AdditionalLightsCookieAtlasTexture", picture);
            RenderTexture result = Canvas(Size);
            Fill(result, material);
            return PixelOf(result, 0, 0);
        }

        Shader.SetGlobalMatrix("_MainLightWorldToLight", Matrix4x4.Scale(Vector3.one * 0.1f));
        Assert.Equal(Color.red, Shown("MainLightCookie(vec3(-5, 0, 3))"));
        Assert.Equal(Color.green, Shown("MainLightCookie(vec3(5, 0, 3))"));

        // Light 1 is a spot light that faces +z, light 2 is a point light, and light 0 has no cookie.
        Matrix4x4 spot = Matrix4x4.Perspective(90f, 1f, 0.1f, 10f) * Matrix4x4.Scale(new(1f, 1f, -1f));
        Vector4 whole = new(1f, 1f, 0f, 0f);
        Run(commands =>
        {
            commands.SetGlobalMatrixArray(
                Shader.PropertyToID("_AdditionalLightsWorldToLights"),
                [spot, spot, Matrix4x4.identity]
            );
            commands.SetGlobalVectorArray(Shader.PropertyToID("_AdditionalLightsCookieAtlasUVRects"), [whole, whole, whole]);
            commands.SetGlobalFloatArray(Shader.PropertyToID("_AdditionalLightsLightTypes"), [0f, 0f, 2f]);
            float bits = BitConverter.UInt32BitsToSingle(0b110);
            commands.SetGlobalFloatArray(Shader.PropertyToID("_AdditionalLightsCookieEnableBits"), [bits]);
        });
        // Check the layout of float arrays in the uniform block: each element has its own slot.
        Assert.Equal(Color.green, Shown("vec3(_AdditionalLightsLightTypes[1], _AdditionalLightsLightTypes[2] * 0.5, 0)"));
        Assert.Equal(Color.white, Shown("AdditionalLightCookie(0u, vec3(-1, 0, 3))"));
        Assert.Equal(Color.red, Shown("AdditionalLightCookie(1u, vec3(-1, 0, 3))"));
        Assert.Equal(Color.green, Shown("AdditionalLightCookie(1u, vec3(1, 0, 3))"));
        Assert.Equal(Color.red, Shown("AdditionalLightCookie(2u, vec3(-1, 0, 0))"));
    }

    static MeshRenderer AddLit(Color color, float distance)
    {
        Material lit = Colored(new(Shader.Find("Objects/Lit")!), color);
        lit.SetFloat("_Metallic", 1f);
        lit.SetFloat("_Smoothness", 0.75f);
        return AddSquare(lit, distance);
    }

    static void GiveBumps(MeshRenderer square, string map, Color slope)
    {
        Mesh mesh = Engine.Object.Instantiate(Shapes.Quad);
        mesh.RecalculateTangents();
        square.GetComponent<MeshFilter>()!.sharedMesh = mesh;
        var slanted = new Texture2D(1, 1, GraphicsFormat.R8G8B8A8_UNorm);
        slanted.SetPixels([slope]);
        square.sharedMaterial!.SetTexture(map, slanted);
    }

    /// <summary>Draws all objects and returns the layers of the G-buffer: light, albedo, depth, and normal.</summary>
    RenderTexture[] DrawGBuffer()
    {
        RenderTexture[] layers = [Canvas(Size, GraphicsFormat.R16G16B16A16_SFloat), Canvas(Size), Canvas(Size), Canvas(Size)];
        DrawInto(layers, "UniversalGBuffer");
        return layers;
    }

    void DrawInto(RenderTexture[] layers, string lightMode)
    {
        var targets = new TargetBinding(
            [.. layers.Select(layer => new RenderTargetId(layer))],
            [.. layers.Select(_ => LoadAction.Load)],
            [.. layers.Select(_ => StoreAction.Store)],
            Camera.targetTexture,
            LoadAction.Load,
            StoreAction.Store
        );
        Context.SetupCameraProperties(Camera);
        Run(commands => commands.SetRenderTarget(targets));
        Context.DrawSceneRenderers(Cull(), Drawing(lightMode), FilteringSettings.defaultValue);
    }

    static Color Unpacked(RenderTexture[] layers, string expression, int column = Size / 2)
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
        Fill(result, reader);
        return PixelOf(result, column, Size / 2);
    }

    static void IsNear(Vector4 expected, Color seen) =>
        Assert.True((expected - (Vector4)seen).magnitude < 0.02f, $"Expected {(Color)expected}, but the color was {seen}.");
}
