/*
 * Renders one scene with the forward configuration (index 0) and the deferred one (index 1) and
 * compares the two screenshots. The constructor supplies a floor, two boxes and a camera, and each
 * test adds its lights, cookies, shadows or special materials before it calls AssertPathsMatch.
 * That method obtains both images from Draw and tolerates only small differences in a few pixels.
 * A test therefore shows that the paths agree, not that either image is correct in itself.
 */
using Engine;
using Engine.Rendering;
using NimbraRenderer;

namespace PipelineTests.Deferred;

/// <summary>Tests that the forward and the deferred pipeline render the same image of objects that both support.</summary>
public class RenderingPathTests : PipelineTest
{
    /// <summary>The largest difference of an 8-bit color value that is hardly visible on a plain surface.</summary>
    const int MaxDifference = 4;

    readonly NBRPRenderConfig deferred;
    readonly Camera camera;

    public RenderingPathTests()
    {
        deferred = CopyConfiguration("pipeline/Deferred.json");
        AddBox(new(0f, -0.5f, 5f), new(30f, 1f, 30f), new(0.7f, 0.7f, 0.6f));
        AddBox(new(-1f, 0.5f, 4f), Vector3.one, new(0.8f, 0.3f, 0.2f));
        AddBox(new(2f, 1f, 7f), new(1f, 2f, 1f), new(0.2f, 0.4f, 0.8f));
        camera = AddCamera(new(0f, 3f, -3f), new(0f, 0f, 5f));
        camera.sceneObject.AddComponent<NimbraAdditionalCameraData>();
        asset.m_RendererConfigArray = [config, deferred];
        // Without ambient light, the image depends on the lights that each test adds.
        SceneLighting.ambientProbe = default;
    }

    [Fact]
    public void LightTypesMatchInBothPaths()
    {
        AddSun(40f, 30f).intensity = 0.2f;
        AddSun(20f, 200f).intensity = 0.1f;
        AddLight(LightType.Point, new(-2f, 1f, 3f), Color.red);
        AddLight(LightType.Point, new(1f, 2f, 5f), Color.green);
        AddLight(LightType.Point, new(0f, 3f, -3f), Color.white); // around the camera
        AddLight(LightType.Spot, new(3f, 3f, 4f), Color.white).spotAngle = 70f;
        AddLight(LightType.Spot, new(-4f, 3f, 8f), Color.yellow).spotAngle = 140f;
        // The zero range replaces the 5 set by AddLight and covers a light that has no extent.
        AddLight(LightType.Point, new(2f, 1f, 2f), Color.white).range = 0f;
        AssertPathsMatch();
    }

    [Fact]
    public void ExtremeLightValuesMatchInBothPaths()
    {
        // This light and the next have ordinary intensities and keep the image bright enough for
        // the check in AssertPathsMatch. If the NaN intensity below blackened both images, they
        // would match, but the brightness check would fail.
        AddLight(LightType.Point, new(-2f, 1f, 3f), Color.red);
        AddLight(LightType.Point, new(1f, 2f, 5f), Color.green).range = float.PositiveInfinity;
        AddLight(LightType.Spot, new(3f, 3f, 4f), Color.white).spotAngle = 360f;
        AddLight(LightType.Point, new(0f, 1f, 3f), Color.white).intensity = float.NaN;
        AddLight(LightType.Area, new(-1f, 2f, 6f), Color.white);
        AssertPathsMatch();
    }

    /// <param name="offset">The distance by which all objects are moved away from the world origin.</param>
    [Theory]
    [InlineData(0f)]
    [InlineData(2000f)]
    public void LocalShadowsMatchInBothPaths(float offset)
    {
        AddLight(LightType.Point, new(0.5f, 1.5f, 4.5f), Color.white).shadows = LightShadows.Soft;
        Light spot = AddLight(LightType.Spot, new(3.5f, 3f, 6f), Color.yellow);
        (spot.shadows, spot.spotAngle, spot.transform.rotation) = (LightShadows.Hard, 80f, Quaternion.Euler(50f, -60f, 0f));
        // Runs after the lights are added so that they move along with the scene and the relative
        // layout stays the same. At 2000 units, neighboring float values are about 0.0001 apart,
        // so shadow calculations in world space lose precision there.
        foreach (SceneObject rootObject in SceneManager.activeScene.GetRootObjects())
            rootObject.transform.position += new Vector3(offset, 0f, offset);
        AssertPathsMatch();
    }

    [Fact]
    public void LightCookiesMatchInBothPaths()
    {
        var stripes = new Texture2D(8, 1, GraphicsFormat.R8G8B8A8_UNorm) { filterMode = FilterMode.Point };
        // Texels 1 and 3 become red, 5 and 7 white, and the even ones black. The pattern is not
        // symmetric, so a mirrored or shifted cookie changes the image.
        stripes.SetPixels([
            .. Enumerable
                .Range(0, 8)
                .Select(i =>
                    i % 2 == 0 ? Color.black
                    : i < 4 ? Color.red
                    : Color.white
                ),
        ]);
        stripes.Apply();
        var cubeCookie = new Cubemap(1, GraphicsFormat.R8G8B8A8_UNorm);
        // Even faces are green and odd ones blue, so confusing a face with its neighbor in the
        // numbering changes the color.
        for (int face = 0; face < 6; face++)
            cubeCookie.SetPixels([face % 2 == 0 ? Color.green : Color.blue], (CubemapFace)face);
        cubeCookie.Apply();
        Light sun = AddSun(60f, 30f);
        (sun.intensity, sun.cookie, sun.shadows) = (0.3f, stripes, LightShadows.None);
        // The height of zero is deliberate input: both paths must treat a degenerate cookie size
        // alike.
        sun.GetNimbraAdditionalLightData().lightCookieSize = new(6f, 0f);
        AddLight(LightType.Spot, new(2f, 4f, 5f), Color.white).cookie = stripes;
        // This spot light has no cookie although the lights around it do, so a cookie that leaks
        // from one light to another would show.
        AddLight(LightType.Spot, new(2f, 4f, 9f), Color.white);
        AddLight(LightType.Point, new(-2.5f, 1f, 3f), Color.white).cookie = cubeCookie;
        var destroyedCookie = new Texture2D(1, 1);
        AddLight(LightType.Spot, new(-4f, 4f, 8f), Color.white).cookie = destroyedCookie;
        // Destroyed only after the assignment, so the light still refers to a texture that no
        // longer exists when the frame is drawn.
        Engine.Object.DestroyImmediate(destroyedCookie);
        AssertPathsMatch();
    }

    [Theory]
    [InlineData(RenderFeatureTransparentShadowColor.Type.Directional)]
    [InlineData(RenderFeatureTransparentShadowColor.Type.Spot)]
    public void TransparentShadowsMatchInBothPaths(RenderFeatureTransparentShadowColor.Type type)
    {
        // Both configurations must get the same feature. Existing ones are removed first, so that
        // exactly one remains and handles the light type under test.
        foreach (NBRPRenderConfig configuration in (NBRPRenderConfig[])[config, deferred])
        {
            configuration.m_RendererFeatures.RemoveAll(feature => feature is RenderFeatureTransparentShadowColor);
            configuration.m_RendererFeatures.Add(
                new RenderFeatureTransparentShadowColor { m_Layer = LayerMask.All, m_LightType = type }
            );
        }
        // In the spot case the sun is switched off by its intensity, which leaves the spot light
        // as the only source. In the directional case both lights shine.
        AddSun(60f, 30f).intensity = type == RenderFeatureTransparentShadowColor.Type.Spot ? 0f : 0.5f;
        Light spot = AddLight(LightType.Spot, new(-1f, 4f, 3f), Color.white);
        (spot.shadows, spot.spotAngle) = (LightShadows.Soft, 90f);
        // The second pane is outside the view but still tints a visible surface.
        foreach (Vector3 position in (Vector3[])[new(-2f, 1.6f, 4f), new(0f, 3.5f, 3f)])
        {
            SceneObject pane = AddBox(position, new(1f, 0.05f, 1f), default);
            pane.GetComponent<Renderer>()!.sharedMaterial = new(Shader.Find("Objects/Transparent")!)
            {
                color = new(0.1f, 0.9f, 0.2f, 0.8f),
            };
        }
        AssertPathsMatch();
    }

    /// <summary>Distorting objects only affect the distortion effect, which is not enabled here.</summary>
    [Fact]
    public void DistortingObjectsAreInvisibleInBothPaths()
    {
        AddSun(60f, 30f).shadows = LightShadows.None;
        SceneObject distortingBox = AddBox(new(0f, 1f, 2f), Vector3.one, default);
        distortingBox.GetComponent<Renderer>()!.sharedMaterial = new(Shader.Find("Objects/Distorting")!);
        distortingBox.layer = LayerMask.NameToLayer("Distortion");
        AssertPathsMatch();
    }

    [Fact]
    public void FurMatchesInBothPaths()
    {
        AddSun(40f, 30f);
        AddLight(LightType.Point, new(1.5f, 2f, 2f), Color.red);
        SceneObject furBox = AddBox(new(0f, 1f, 3f), Vector3.one * 1.5f, default);
        furBox.GetComponent<Renderer>()!.sharedMaterial = new(Shader.Find("Objects/Fur")!);
        furBox.tag = "Fur";
        AssertPathsMatch();
    }

    /// <summary>
    /// Gives every light a range of 5, an intensity of 4 and a steep downward direction. Callers
    /// override single values on the returned light, for example the range or the spot angle.
    /// </summary>
    static Light AddLight(LightType type, Vector3 position, Color color)
    {
        Light light = new SceneObject("Light").AddComponent<Light>();
        (light.type, light.color, light.range, light.intensity) = (type, color, 5f, 4f);
        light.transform.position = position;
        light.transform.rotation = Quaternion.Euler(80f, 20f, 0f);
        return light;
    }

    void AssertPathsMatch()
    {
        byte[] forwardPixels = Draw(0);
        byte[] deferredPixels = Draw(1);
        // Ignore alpha: the image is opaque.
        Assert.True(forwardPixels.Where((_, i) => i % 4 != 3).Max() > 100, "The image is too dark for a comparison.");
        // A pixel counts once if any of its three color channels differs by more than
        // MaxDifference: 100 against 104 is equal, 100 against 105 is not. Up to 20 such pixels
        // are accepted in the whole image.
        int differentPixels = 0;
        for (int i = 0; i < forwardPixels.Length; i += 4)
            if (Enumerable.Range(i, 3).Any(c => Math.Abs(forwardPixels[c] - deferredPixels[c]) > MaxDifference))
                differentPixels++;
        Assert.True(differentPixels <= 20, $"{differentPixels} pixels differ between the forward and the deferred image.");
    }

    byte[] Draw(int configIndex)
    {
        camera.GetComponent<NimbraAdditionalCameraData>()!.renderConfigIndex = configIndex;
        // The first frame after the configuration switch is rendered but not captured; only the
        // second is compared.
        RenderFrame();
        RenderFrame();
        // The decoded image has four bytes per pixel, which the index steps in AssertPathsMatch
        // rely on.
        return ImageFile.Decode(ScreenCapture.EncodePng(Device.Screen))!.Texels;
    }
}
