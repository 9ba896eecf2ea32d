/*
 * Tests the shadow map of the main light: the layout of its cascades, the conditions under which
 * it exists, and the casters that are drawn into it. The constructor sets up a sun, a box and a
 * camera, and each test changes the settings or adds objects before it renders. The results are
 * read from the static state of MainLightCSM, which describes the last rendered frame, or from the
 * center pixel of a camera with a small floating-point target.
 */
using Engine;
using Engine.Rendering;
using NimbraRenderer;

namespace PipelineTests.Shadows;

public class CascadeTests : PipelineTest
{
    readonly Light sun;

    public CascadeTests()
    {
        sun = AddSun(45f, 0f);
        AddBox(new(0f, 0f, 5f), Vector3.one, Color.white);
        AddCamera(default, Vector3.forward);
    }

    /// <summary>
    /// Tiles are square, and the expected text lists their offsets in cascade order. Two cascades
    /// in 1024 by 1024 get tiles of 512 side by side, and the unused lower or upper half is dropped
    /// from the texture. A wide texture holds four tiles in one row, a tall one holds three in a
    /// column. A count of 9 gives the same result as 4.
    /// </summary>
    [Theory]
    [InlineData(1, 1024, 1024, 1024, 1024, "0,0")]
    [InlineData(2, 1024, 1024, 1024, 512, "0,0 512,0")]
    [InlineData(2, 2048, 1024, 2048, 1024, "0,0 1024,0")]
    [InlineData(4, 1024, 1024, 1024, 1024, "0,0 512,0 0,512 512,512")]
    [InlineData(9, 1024, 1024, 1024, 1024, "0,0 512,0 0,512 512,512")]
    // The tiles fit into textures of any shape.
    [InlineData(2, 512, 4096, 512, 256, "0,0 256,0")]
    [InlineData(4, 4096, 1024, 4096, 1024, "0,0 1024,0 2048,0 3072,0")]
    [InlineData(3, 512, 2048, 512, 2048, "0,0 0,512 0,1024")]
    [InlineData(2, 1, 1, 1, 1, "0,0 0,1")]
    public void CascadeTilesFitIntoOneTexture(
        int count,
        int width,
        int height,
        int textureWidth,
        int textureHeight,
        string expectedTiles
    )
    {
        config.m_ShadowConfig.mainLightShadowCascadesCount = count;
        (config.m_ShadowConfig.mainLightShadowmapWidth, config.m_ShadowConfig.mainLightShadowmapHeight) = (width, height);
        RenderFrame();
        Assert.Equal((textureWidth, textureHeight), (MainLightCSM.renderTargetWidth, MainLightCSM.renderTargetHeight));
        // Slices without a cascade have a resolution of 0 and are left out.
        var tiles = MainLightCSM.shadowSliceData.Where(slice => slice.resolution > 0);
        Assert.Equal(expectedTiles, string.Join(" ", tiles.Select(slice => $"{slice.offsetX},{slice.offsetY}")));
    }

    /// <summary>The first cascade ends in front of the camera's near plane.</summary>
    [Fact]
    public void NoShadowMapIfMaxDistanceIsBelowNearPlane()
    {
        // Shows first that this scene does get a shadow map, so that the later result can only
        // come from the shorter distance.
        config.m_ShadowConfig.maxShadowDistance = 8f;
        RenderFrame();
        Assert.True(MainLightCSM.isCreate);
        config.m_ShadowConfig.maxShadowDistance = 0.2f;
        RenderFrame();
        Assert.False(MainLightCSM.isCreate);
    }

    [Fact]
    public void VolumeOverridesShadowSettings()
    {
        Volume volume = new SceneObject("Volume").AddComponent<Volume>();
        ShadowConfig settings = volume.profile.Add<ShadowConfig>();
        settings.mainLightShadowmapWidth.Override(256);
        settings.mainLightShadowmapHeight.Override(256);
        RenderFrame();
        // The overridden sizes have no effect while the volume's settings are not enabled.
        Assert.Equal(config.m_ShadowConfig.mainLightShadowmapWidth, MainLightCSM.renderTargetWidth);
        // Once enabled, the volume's settings replace those of the configuration as a whole. The
        // single cascade expected below also comes from the volume, although the test does not set
        // a count there.
        settings.enable.value = true;
        RenderFrame();
        Assert.Equal(
            (256, 1),
            (MainLightCSM.renderTargetWidth, MainLightCSM.shadowSliceData.Count(slice => slice.resolution > 0))
        );
    }

    [Fact]
    public void ListenersDrawCastersIntoEachTile()
    {
        int callCount = 0;
        void CountCall(CommandBuffer cmd) => callCount++;
        // Fails while the listener is being called.
        static void Fail(CommandBuffer cmd) => throw new InvalidOperationException("broken");
        // Returns normally and only records an invalid copy, so the failure appears when the
        // command buffer is executed.
        static void FailAtExecution(CommandBuffer cmd) => cmd.CopyTexture(RenderTargetId.None, RenderTargetId.None);

        config.m_ShadowConfig.mainLightShadowCascadesCount = 4;
        // The counting listener is added before and after the failing ones. If a failure stopped
        // the remaining listeners, the count would be below 2 * 4.
        NBRPShadowUtils.OnDrawShadow += CountCall;
        NBRPShadowUtils.OnDrawShadow += Fail;
        NBRPShadowUtils.OnDrawShadow += FailAtExecution;
        NBRPShadowUtils.OnDrawShadow += CountCall;
        RenderFrame();
        Assert.Equal(2 * 4, callCount);
        // The exception from recording is reported before the failure from execution, so the
        // problems have to be taken in this order.
        Assert.Contains("broken", TakeProblem());
        Assert.Contains("Cannot draw the shadow caster of a listener", TakeProblem());

        // Removes one of the two counting registrations. The other adds 4 calls for the next
        // frame, so the total grows from 8 to 12.
        NBRPShadowUtils.OnDrawShadow -= CountCall;
        NBRPShadowUtils.OnDrawShadow -= Fail;
        NBRPShadowUtils.OnDrawShadow -= FailAtExecution;
        RenderFrame();
        Assert.Equal(3 * 4, callCount);
        // The event is static, so a listener left here would also be called in other tests.
        NBRPShadowUtils.OnDrawShadow -= CountCall;
    }

    [Fact]
    public void LightLayersSelectShadowCasters()
    {
        config.m_EnableLightLayer = true;
        AddBox(new(0f, -1f, 5f), new(10f, 1f, 10f), Color.white);
        Renderer caster = AddBox(new(0f, 1f, 5f), Vector3.one, Color.white).GetComponent<Renderer>()!;
        // The caster's center is 1.5 above the ground's surface. At 45 degrees its shadow moves
        // 1.5 along Z, from 5 to 6.5, which is where the camera looks.
        Camera camera = AddCamera(new(4f, 4f, 6.5f), new(0f, -0.5f, 6.5f));
        camera.targetTexture = new(64, 64, 24, GraphicsFormat.R16G16B16A16_SFloat);
        NimbraAdditionalLightData lightData = sun.GetNimbraAdditionalLightData();
        Assert.True(IsDark());
        // The caster now shares no layer with the light and loses its shadow. Adding layer 2 to
        // the light's mask brings it back.
        caster.renderingLayerMask = 2;
        Assert.False(IsDark());
        lightData.lightLayerMask = 1 | 2;
        Assert.True(IsDark());
        (lightData.customShadowLayers, lightData.shadowLayerMask) = (true, 1);
        // With separate shadow layers, the caster's layer 2 is missing from the shadow mask,
        // although the light's own mask still contains it.
        Assert.False(IsDark());

        // Renders a new frame on each call, so the result reflects the masks set just before.
        bool IsDark()
        {
            RenderFrame();
            return PixelOf(camera.targetTexture, 32, 32).r < 0.3f;
        }
    }

    /// <summary>
    /// The sun is at an elevation of 45 degrees, in one of four directions. The shadow caster is outside the view.
    /// </summary>
    [Theory]
    [InlineData(0f, -14f)]
    [InlineData(180f, 26f)]
    [InlineData(90f, 6f)]
    [InlineData(270f, 6f)]
    public void CastersOutsideViewCastShadowsIntoIt(float direction, float z)
    {
        sun.transform.rotation = Quaternion.Euler(45f, direction, 0f);
        AddBox(new(0f, -1f, 0f), new(100f, 1f, 100f), Color.white);
        Camera camera = AddCamera(new(20f, 2f, 0f), new(20f, -0.5f, 6f));
        camera.fieldOfView = 30f;
        camera.targetTexture = new(64, 64, 24, GraphicsFormat.R16G16B16A16_SFloat);
        RenderFrame();
        // Measured before the caster exists, as a reference for the same pixel in shadow.
        float litBrightness = PixelOf(camera.targetTexture, 32, 32).r;
        Assert.InRange(litBrightness, 0.5f, 2f);
        // The caster is 20 units above the ground, so at 45 degrees its shadow lands 20 units away
        // in the direction of the light. For direction 0, z = -14 leads to 6, and for 180, 26
        // leads to 6. For 90 and 270, x starts at 0 or 40 and leads to 20. Each case hits the
        // point (20, 6) that the camera looks at.
        float offsetX = direction switch
        {
            90f => -20f,
            270f => 20f,
            _ => 0f,
        };
        AddBox(new(20f + offsetX, 19.5f, z), new(3f, 3f, 3f), Color.white);
        RenderFrame();
        Assert.InRange(PixelOf(camera.targetTexture, 32, 32).r, 0f, litBrightness * 0.7f);
    }

    /// <summary>The distant object is, for example, a sky dome, or an object whose position a script has set to NaN.</summary>
    [Theory]
    [InlineData(30000f)]
    [InlineData(float.NaN)]
    public void DistantObjectDoesNotRemoveSmallShadows(float distance)
    {
        AddBox(new(0f, -1f, 0f), new(100f, 1f, 100f), Color.white);
        // This box is only 0.2 high and rests on the ground. Its shadow reaches from z = 5.1 to
        // 5.3, so the view is centered on 5.2. It disappears easily if the shadow map loses
        // precision.
        AddBox(new(20f, -0.4f, 5f), Vector3.one * 0.2f, Color.white);
        Camera camera = AddCamera(new(20f, 2f, 7f), new(20f, -0.5f, 5.2f));
        camera.fieldOfView = 10f;
        camera.targetTexture = new(64, 64, 24, GraphicsFormat.R16G16B16A16_SFloat);
        RenderFrame();
        float shadowBrightness = PixelOf(camera.targetTexture, 32, 32).r;
        Assert.InRange(shadowBrightness, 0f, 0.3f);
        // The object is moved towards the sun from a point one unit beside the small box, so its
        // own shadow cannot cover the measured pixel. A distance of NaN makes all coordinates NaN.
        AddBox(new Vector3(21f, -0.5f, 5f) - sun.transform.forward * distance, Vector3.one * 0.1f, Color.white);
        RenderFrame();
        Assert.Equal(shadowBrightness, PixelOf(camera.targetTexture, 32, 32).r, 0.02f);
    }

    /// <summary>Tests a cloud that is so large that one end is much nearer to the sun than the other end.</summary>
    [Fact]
    public void LargeCloudShadesTerrain()
    {
        AddBox(new(0f, -1f, 0f), new(100f, 1f, 100f), Color.white);
        // Along the light's direction, the two ends of the cloud are about 10000 * 0.707 = 7071
        // units apart. The ray from the measured point to the sun meets it near z = -2000, well
        // within its extent.
        AddBox(new(0f, 2000f, 0f), new(10000f, 1f, 10000f), Color.white);
        Camera camera = AddCamera(new(20f, 2f, 0f), new(20f, -0.5f, 6f));
        camera.targetTexture = new(64, 64, 24, GraphicsFormat.R16G16B16A16_SFloat);
        RenderFrame();
        Assert.InRange(PixelOf(camera.targetTexture, 32, 32).r, 0f, 0.3f);
    }

    [Fact]
    public void NoShadowMapIfShadowsAreDisabled()
    {
        var camera = SceneObject.Find("Camera")!.AddComponent<NimbraAdditionalCameraData>();
        RenderFrame();
        Assert.True(MainLightCSM.isCreate);
        camera.renderShadows = false;
        RenderFrame();
        Assert.False(MainLightCSM.isCreate);
        // Shadows are enabled for the camera again, so that the last check depends on the light's
        // setting alone.
        camera.renderShadows = true;
        sun.shadows = LightShadows.None;
        RenderFrame();
        Assert.False(MainLightCSM.isCreate);
    }

    /// <summary>Scripts can set any size for the shadow maps, including 0.</summary>
    [Fact]
    public void ZeroSizeDisablesShadowMaps()
    {
        Light light = new SceneObject("Light").AddComponent<Light>();
        (light.shadows, light.transform.position) = (LightShadows.Soft, new(0f, 1f, 3f));
        // One dimension of 0 is enough for each map. The frame must also render without a shadow
        // map for the additional light.
        config.m_ShadowConfig.mainLightShadowmapHeight = config.m_ShadowConfig.additionalLightsShadowmapWidth = 0;
        RenderFrame();
        Assert.False(MainLightCSM.isCreate);
    }

    [Fact]
    public void ShadowMapSizeIsLimitedByGpu()
    {
        // The requested width is far beyond any texture size and must be reduced to the device's
        // limit. The small height keeps the texture from taking much memory.
        config.m_ShadowConfig.mainLightShadowmapWidth = int.MaxValue;
        config.m_ShadowConfig.mainLightShadowmapHeight = 16;
        RenderFrame();
        Assert.Equal(DeviceInfo.maxTextureSize, MainLightCSM.renderTargetWidth);
    }
}
