/*
 * Runs the shaders of the content folder on small scenes and checks the values they write. The
 * G-buffer tests place a square in front of the camera, draw it into four layers with DrawGBuffer,
 * and decode one pixel with UnpackGBuffer, which compiles a small shader around a given
 * expression. DrawPass is shared by the object and decal passes and keeps what is already in the
 * layers, so a decal must be drawn after the surface it colors. The order of the layers is fixed,
 * because DrawPass binds them and UnpackGBuffer reads them by index.
 */
using Engine;
using Engine.Rendering;

namespace EngineTests.Rendering;

public class ObjectShaderTests : SceneTest
{
    /// <summary>
    /// The expression runs inside the main function that UnpackGBuffer generates, which declares
    /// the variable metallic. The normal ends up in RGB and the smoothness in alpha.
    /// </summary>
    const string NormalAndSmoothnessExpression =
        "color = vec4(UnpackNormalAndMetallic(texture(_Normal, uv).rgb, metallic), texture(_Normal, uv).a);";
    const string AlbedoExpression = "color = vec4(UnpackAlbedo(texture(_Albedo, uv).rgb), 1);";

    /// <summary>
    /// Each shader is drawn once with no keywords and once with all of them, so the code on both
    /// sides of each keyword is compiled, though not every combination.
    /// </summary>
    static readonly string[] noKeywords = [];
    static readonly string[] allKeywords =
    [
        "_ALPHATEST_ON",
        "_USE_SKYLIGHT",
        "_LIGHT_COOKIES",
        "_SSPRENABLE",
        "_TRANSPARENT_SHADOWS",
    ];

    [Fact]
    public void AllContentShadersCompile()
    {
        string[] files = ContentFolder.List("shaders", "*.shader");
        // Assert.All passes for an empty list, so a wrong folder or pattern would go unnoticed
        // without this check.
        Assert.NotEmpty(files);
        Assert.All(
            files,
            file =>
            {
                var shader = (Shader)Resources.Load(file, typeof(Shader))!;
                var material = new Material(shader);
                foreach (string[] keywords in (string[][])[noKeywords, allKeywords])
                {
                    material.shaderKeywords = keywords;
                    for (int pass = 0; pass < material.passCount; pass++)
                        Run(commands =>
                        {
                            commands.SetRenderTarget(Camera.targetTexture);
                            commands.DrawMesh(Shapes.Quad, Matrix4x4.identity, material, 0, pass);
                        });
                }
                // The check follows the draws, so it covers every pass with both keyword sets.
                Assert.True(shader.isSupported);
            }
        );
    }

    /// <summary>
    /// Writes a surface to the G-buffer with the object shader and reads it back with the functions for the deferred pass.
    /// </summary>
    [Fact]
    public void GBufferStoresSurfaceProperties()
    {
        AddLitSquare(new(0.8f, 0.4f, 0.1f), distance: 30f).transform.rotation = Quaternion.Euler(20f, -30f, 0f);
        RenderTexture[] layers = DrawGBuffer();

        // The material color is given in sRGB, but the G-buffer holds linear albedo.
        AssertColor(new Color(0.8f, 0.4f, 0.1f).linear, UnpackGBuffer(layers, AlbedoExpression));
        AssertColor(
            new(Quaternion.Euler(20f, -30f, 0f) * Vector3.back, 0.75f),
            UnpackGBuffer(layers, NormalAndSmoothnessExpression)
        );
        // Depth is stored linearly between 0.1 and 100, so a distance of 30 gives 29.9 / 99.9 =
        // 0.299. The first component is the metallic value of 1 from AddLitSquare.
        AssertColor(
            new(1f, (30f - 0.1f) / 99.9f, 0f, 1f),
            UnpackGBuffer(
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
    public void NormalMapIsCorrectOnMirroredAndFlatObjects(float x, float y, float z)
    {
        MeshRenderer square = AddLitSquare(Color.white, distance: 5f);
        // A negative scale flips the handedness of the tangent space, and a z scale of 0 makes the
        // matrix impossible to invert. The normal must come out right in both cases.
        square.transform.localScale = new(x, y, z);
        // The color decodes to 2 * (0.5, 0.9, 0.8) - 1 = (0, 0.8, 0.6) in tangent space. The
        // square faces -z, so the world normal is (0, 0.8, -0.6), and mirroring in y turns 0.8
        // into -0.8.
        SetNormalMap(square, "_BumpMap", new(0.5f, 0.9f, 0.8f));
        AssertColor(new(0f, 0.8f * y, -0.6f, 0.75f), UnpackGBuffer(DrawGBuffer(), NormalAndSmoothnessExpression));
    }

    /// <summary>Ground layers are mapped by world position, so their normal maps must not rotate with the object.</summary>
    [Theory]
    [InlineData(0f)]
    [InlineData(90f)]
    public void TerrainNormalMapIgnoresChunkRotation(float angle)
    {
        Camera.transform.rotation = Quaternion.Euler(90f, 0f, 0f);
        MeshRenderer terrain = AddSquare(new(Shader.Find("Objects/Ground")!));
        terrain.transform.SetPositionAndRotation(new(0f, -5f, 0f), Quaternion.Euler(90f, angle, 0f));
        // Red and green decode to the slopes 2 * 0.875 - 1 = 0.75 and 0. Tilting the upward normal
        // by them gives (0.75, 1, 0), which has length 1.25 and is normalized to (0.6, 0.8, 0). If
        // the map rotated with the object, the tilt would leave the x axis at 90 degrees.
        SetNormalMap(terrain, "_SoftSlopes", new(0.875f, 0.5f, 0f));
        terrain.sharedMaterial!.SetVector("_LayerSmoothness", Vector4.zero);
        AssertColor(new(0.6f, 0.8f, 0f, 0f), UnpackGBuffer(DrawGBuffer(), NormalAndSmoothnessExpression));
    }

    [Fact]
    public void DecalColorsSurfacesInsideItsBox()
    {
        AddLitSquare(Color.white, distance: 5f);
        RenderTexture[] layers = DrawGBuffer();
        Material decal = WithColor(new(Shader.Find("Objects/Decal")!), Color.red);
        // The decal finds the surface through the depth layer. That layer is left out of the
        // targets below, since a texture must not be read and written in the same draw.
        decal.SetTexture("_CameraDepthTexture", layers[2]);
        var box = new SceneObject("Decal");
        box.transform.rotation = Quaternion.Euler(-90f, 0f, 0f);
        box.transform.position = new(0f, 0f, 5.2f);
        box.AddComponent<MeshFilter>().sharedMesh = Shapes.Box;
        box.AddComponent<MeshRenderer>().sharedMaterial = decal;

        DrawPass([layers[0], layers[1], layers[3]], "DeferredDecal");
        AssertColor(Color.red, UnpackGBuffer(layers, AlbedoExpression));
        // Column 1 is near the image border, outside the box, and must keep the white surface. The
        // normal and smoothness checked next must survive even inside the box.
        AssertColor(Color.white, UnpackGBuffer(layers, AlbedoExpression, column: 1));
        AssertColor(new(0f, 0f, -1f, 0.75f), UnpackGBuffer(layers, NormalAndSmoothnessExpression));
    }

    [Fact]
    public void TransparentObjectTintsItsShadow()
    {
        Material glass = WithColor(new(Shader.Find("Objects/Transparent")!), new(1f, 0f, 0f, 0.5f));
        glass.EnableKeyword("TRANSPARENT_SHADOW_RECEIVER");
        AddSquare(glass);
        Run(commands =>
        {
            commands.SetRenderTarget(Camera.targetTexture);
            // Alpha starts at 0 to collect the opacity of the glass. Color blends to 0.5 * (1, 0,
            // 0) + 0.5 * (1, 1, 1) = (1, 0.5, 0.5), while alpha becomes 0.5 and not 0.5 * 0.5.
            commands.ClearTargets(true, true, new(1f, 1f, 1f, 0f));
        });
        Context.SetupCameraProperties(Camera);
        Context.DrawSceneRenderers(Cull(), CreateDrawingSettings(), FilteringSettings.defaultValue);
        AssertColor(new(1f, 0.5f, 0.5f, 0.5f), PixelOf(Camera.targetTexture!, 8, 8));
    }

    [Fact]
    public void LightCookiesTintLight()
    {
        // The cookie is red on the left and green on the right.
        var cookie = new Texture2D(2, 1, GraphicsFormat.R8G8B8A8_UNorm) { filterMode = FilterMode.Point };
        cookie.SetPixels([Color.red, Color.green]);
        cookie.Apply();
        Color Evaluate(string expression)
        {
            // Each expression gets its own shader. It has the same value at all pixels, so reading
            // any one of them is enough.
            Material material = CreateMaterial(
                "#include \"Lights.glsl\"\n#include \"Cookies.glsl\"\n"
                    + TestShaders.Full($"void main() {{ color = vec4({expression}, 1); }}")
            );
            material.SetTexture("_MainLightCookieTexture", cookie);
            material.SetTexture("_AdditionalLightsCookieAtlasTexture", cookie);
            RenderTexture result = CreateCanvas(Size);
            Fill(result, material);
            return PixelOf(result, 0, 0);
        }

        // The scale brings x = -5 and x = 5 to -0.5 and 0.5 in light space, on opposite sides of
        // the cookie's center.
        Shader.SetGlobalMatrix("_MainLightWorldToLight", Matrix4x4.Scale(Vector3.one * 0.1f));
        Assert.Equal(Color.red, Evaluate("MainLightCookie(vec3(-5, 0, 3))"));
        Assert.Equal(Color.green, Evaluate("MainLightCookie(vec3(5, 0, 3))"));

        // Light 1 is a spot light that faces +z, light 2 is a point light, and light 0 has no cookie.
        Matrix4x4 spotMatrix = Matrix4x4.Perspective(90f, 1f, 0.1f, 10f) * Matrix4x4.Scale(new(1f, 1f, -1f));
        Vector4 fullRect = new(1f, 1f, 0f, 0f);
        Run(commands =>
        {
            commands.SetGlobalMatrixArray(
                Shader.PropertyToID("_AdditionalLightsWorldToLights"),
                [spotMatrix, spotMatrix, Matrix4x4.identity]
            );
            commands.SetGlobalVectorArray(
                Shader.PropertyToID("_AdditionalLightsCookieAtlasUVRects"),
                [fullRect, fullRect, fullRect]
            );
            commands.SetGlobalFloatArray(Shader.PropertyToID("_AdditionalLightsLightTypes"), [0f, 0f, 2f]);
            // The enabled lights are a bit mask stored in a float array, so the bits are
            // reinterpreted and not converted. Bits 1 and 2 are set; light 0 is off and returns
            // white.
            float enabledLights = BitConverter.UInt32BitsToSingle(0b110);
            commands.SetGlobalFloatArray(Shader.PropertyToID("_AdditionalLightsCookieEnableBits"), [enabledLights]);
        });
        // Check the layout of float arrays in the uniform block: each element has its own slot.
        Assert.Equal(Color.green, Evaluate("vec3(_AdditionalLightsLightTypes[1], _AdditionalLightsLightTypes[2] * 0.5, 0)"));
        Assert.Equal(Color.white, Evaluate("AdditionalLightCookie(0u, vec3(-1, 0, 3))"));
        Assert.Equal(Color.red, Evaluate("AdditionalLightCookie(1u, vec3(-1, 0, 3))"));
        Assert.Equal(Color.green, Evaluate("AdditionalLightCookie(1u, vec3(1, 0, 3))"));
        Assert.Equal(Color.red, Evaluate("AdditionalLightCookie(2u, vec3(-1, 0, 0))"));
    }

    static MeshRenderer AddLitSquare(Color color, float distance)
    {
        Material material = WithColor(new(Shader.Find("Objects/Lit")!), color);
        material.SetFloat("_Metallic", 1f);
        material.SetFloat("_Smoothness", 0.75f);
        return AddSquare(material, distance);
    }

    static void SetNormalMap(MeshRenderer square, string property, Color normalColor)
    {
        // Shapes.Quad is shared, so the tangents are added to a copy.
        Mesh mesh = Engine.Object.Instantiate(Shapes.Quad);
        mesh.RecalculateTangents();
        square.GetComponent<MeshFilter>()!.sharedMesh = mesh;
        var normalMap = new Texture2D(1, 1, GraphicsFormat.R8G8B8A8_UNorm);
        normalMap.SetPixels([normalColor]);
        square.sharedMaterial!.SetTexture(property, normalMap);
    }

    /// <summary>Draws all objects and returns the layers of the G-buffer: light, albedo, depth, and normal.</summary>
    RenderTexture[] DrawGBuffer()
    {
        RenderTexture[] layers =
        [
            CreateCanvas(Size, GraphicsFormat.R16G16B16A16_SFloat),
            CreateCanvas(Size),
            CreateCanvas(Size),
            CreateCanvas(Size),
        ];
        DrawPass(layers, "UniversalGBuffer");
        return layers;
    }

    void DrawPass(RenderTexture[] layers, string lightMode)
    {
        // Loading and storing all attachments lets several passes build on each other. Depth
        // testing uses the camera's texture, not the depth layer, which is an ordinary color
        // target here.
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
        Context.DrawSceneRenderers(Cull(), CreateDrawingSettings(lightMode), FilteringSettings.defaultValue);
    }

    static Color UnpackGBuffer(RenderTexture[] layers, string expression, int column = Size / 2)
    {
        Material reader = CreateMaterial(
            "#include \"GBufferPacking.glsl\"\n@property texture2D _Albedo = black\n@property texture2D _Depth = black\n"
                + "@property texture2D _Normal = black\n"
                + TestShaders.Full($"void main() {{ float metallic; {expression} }}")
        );
        reader.SetTexture("_Albedo", layers[1]);
        reader.SetTexture("_Depth", layers[2]);
        reader.SetTexture("_Normal", layers[3]);
        // Normals have negative components, which only a float format keeps.
        RenderTexture result = CreateCanvas(Size, GraphicsFormat.R32G32B32A32_SFloat);
        Fill(result, reader);
        return PixelOf(result, column, Size / 2);
    }

    /// <summary>
    /// The limit applies to the length of the difference over all four channels. It leaves room for
    /// rounding in 8-bit layers, where one step is about 0.004.
    /// </summary>
    static void AssertColor(Vector4 expected, Color actual) =>
        Assert.True((expected - (Vector4)actual).magnitude < 0.02f, $"Expected {(Color)expected}, but the color was {actual}.");
}
