/*
 * Renders a fenced yard and compares the screen with stored images, or frames with each other. The
 * constructor builds the scene, camera and volumes; the tests then add the sun, because its height
 * differs between them. Several tests share the image FourCascades, so they depend on the same sun
 * angles and cascade count. The shadow test needs no stored image: it shifts the camera and
 * compares each frame with the first one.
 */
using Engine;
using Engine.Rendering;
using EngineTests.Rendering;
using NimbraRenderer;

namespace PipelineTests.Frame;

/// <summary>
/// Compares images of a yard with reference images. A fence extends through all shadow cascades, and the complete pipeline
/// renders into the window.
/// </summary>
public class ReferenceImageTests : PipelineTest
{
    static readonly Color wood = new(0.9f, 0.85f, 0.7f);

    readonly Camera camera;

    public ReferenceImageTests()
    {
        config.m_ShadowConfig.mainLightShadowCascadesCount = 4;
        camera = AddCamera(new(-4f, 4f, -14f), new(0f, 1f, 0f));
        camera.sceneObject.AddComponent<NimbraAdditionalCameraData>();
        AddVolume<Tonemapping>().mode.value = TonemappingMode.ACES;
        AddVolume<Haze>().density.value = 0.0016f;
        AddBox(new(0f, -0.5f, 0f), new(400f, 1f, 400f), new(0.45f, 0.5f, 0.35f));
        AddBox(new(-3f, 1f, -3f), new(2f, 2f, 2f), new(0.8f, 0.25f, 0.2f)).transform.rotation = Quaternion.Euler(0f, 30f, 0f);
        // The rail is centered at z = 50 and 120 long, so it reaches from -10 to 110. The posts
        // below stand every 3 units from z = -8 to 109, with their feet on the ground at y = 0.
        AddBox(new(3f, 2.5f, 50f), new(0.2f, 0.2f, 120f), wood);
        for (int i = 0; i < 40; i++)
            AddBox(new(3f, 1.5f, i * 3f - 8f), new(0.3f, 3f, 0.3f), wood);
        SceneLighting.skybox = new(Shader.Find("Sky/Gradient")!);
        SceneLighting.ambientProbe = SphericalHarmonics.Gradient(
            new(0.3f, 0.4f, 0.6f),
            new(0.3f, 0.3f, 0.3f),
            new(0.1f, 0.1f, 0.1f)
        );
    }

    [Theory]
    [InlineData("Noon", 80f, 4)]
    [InlineData("LowSun", 12f, 4)]
    [InlineData("OneCascade", 35f, 1)]
    [InlineData("FourCascades", 35f, 4)]
    public void SunlitYardMatchesReferenceImage(string name, float height, int cascades)
    {
        AddSun(height, -60f);
        config.m_ShadowConfig.mainLightShadowCascadesCount = cascades;
        // A single cascade has to cover the whole shadow distance, so the distance is shortened
        // for this case. The image OneCascade depends on this value.
        if (cascades == 1)
            config.m_ShadowConfig.maxShadowDistance = 60f;
        RenderFrame();
        Reference.Check(Device.Screen, name);
    }

    [Fact]
    public void DepthPrePassKeepsImage()
    {
        AddSun(35f, -60f);
        // The sun and the four cascades are those of the FourCascades case, so the additional pass
        // must not change the image visibly.
        config.m_RendererFeatures.Add(new RenderFeatureDepthPrePass { m_LayerMask = LayerMask.All });
        RenderFrame();
        Reference.Check(Device.Screen, "FourCascades");
    }

    [Fact]
    public void ImageFollowsWindowSize()
    {
        AddSun(35f, -60f);
        RenderFrame();
        Resize(320, 180);
        // After the resize, the last image stays until a new one is rendered.
        Reference.Check(Device.Screen, "FourCascades");
        RenderFrame();
        Assert.Equal((320, 180), (Device.Screen.width, Device.Screen.height));
        Reference.Check(Device.Screen, "Resized");
    }

    [Fact]
    public void CamerasDrawInDepthOrder()
    {
        const int NearLayer = 5;
        AddSun(35f, -60f);
        SceneObject nearBox = AddBox(
            camera.transform.position + camera.transform.forward * 3f,
            new(0.8f, 0.8f, 0.8f),
            Color.yellow
        );
        nearBox.layer = NearLayer;
        // The two masks are complementary for this layer: the main camera leaves the box out, and
        // lastCamera draws nothing else.
        camera.cullingMask = ~(1 << NearLayer);
        // The box is behind the posts in the image of the first camera, but later cameras draw over earlier ones.
        Camera lastCamera = AddCamera(camera.transform.position, nearBox.transform.position);
        // Clearing only depth keeps the yard's colors but removes the depth of the posts, so the
        // box appears in front of them.
        lastCamera.clearFlags = CameraClearFlags.Depth;
        lastCamera.cullingMask = 1 << NearLayer;
        lastCamera.depth = 1.5f;
        // This camera is created last but has the lowest depth. If cameras were drawn in the order
        // of creation, its magenta background would cover the whole image.
        Camera firstCamera = AddCamera(default, Vector3.up);
        firstCamera.clearFlags = CameraClearFlags.SolidColor;
        firstCamera.backgroundColor = Color.magenta;
        firstCamera.depth = -1f;
        RenderFrame();
        Reference.Check(Device.Screen, "CamerasByDepth");
    }

    /// <summary>
    /// If an orthographic camera moves by whole pixels, the image only shifts. Any other difference comes from flickering shadow
    /// edges.
    /// </summary>
    [Fact]
    public void ShadowEdgesAreStableWhileCameraMoves()
    {
        AddSun(35f, -60f);
        camera.transform.position = new(-20f, 30f, -30f);
        camera.transform.LookAt(default);
        camera.orthographic = true;
        // The size is half the height of the view, so the view is 12 units high and one pixel
        // covers 12 / Height units.
        camera.orthographicSize = 6f;
        RenderFrame();
        Color[] firstImage = PixelsOf(Device.Screen);
        for (int pixels = 1; pixels < 8; pixels++)
        {
            // The steps add up, so after this line the camera is exactly as many pixels to the
            // right of its start as the loop variable says.
            camera.transform.position += camera.transform.right * (2f * camera.orthographicSize / Height);
            RenderFrame();
            Color[] shiftedImage = PixelsOf(Device.Screen);
            // Moving the camera right shifts the image left, so column x now corresponds to column
            // x + pixels of the first image. The last columns have no counterpart and are left
            // out.
            int differentPixels = 0;
            for (int y = 0; y < Height; y++)
            for (int x = 0; x < Width - pixels; x++)
                if (MathF.Abs(firstImage[y * Width + x + pixels].g - shiftedImage[y * Width + x].g) > 0.03f)
                    differentPixels++;
            // At most one pixel in a thousand may differ by more than 0.03 in green, which is
            // about 8 of 255 steps.
            Assert.InRange(differentPixels, 0, Width * Height / 1000);
        }
    }
}
