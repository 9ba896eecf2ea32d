/*
 * Exercises the switches that a player's graphics options use: changing whole pipeline assets, and
 * toggling single features, shadow sizes and bloom through QualitySettingManager. Some tests
 * render and check pixels or the names of the executed passes, others only inspect the loaded
 * configurations. Several switches are static, so tests that set them restore them in a finally
 * block, even if an assertion fails.
 */
using Engine;
using Engine.Rendering;
using NimbraRenderer;

namespace RenderFeaturesTests.Settings;

/// <summary>Tests the quality levels of the client and the functions behind the graphics options.</summary>
public class QualityTests : EffectTest
{
    /// <summary>
    /// The name is part of the resource path, so its spelling must match the asset exactly.
    /// </summary>
    static NimbraRenderPipelineAsset LoadPipeline(string name) =>
        Resources.Load<NimbraRenderPipelineAsset>($"pipeline/{name}.json")!;

    /// <summary>
    /// Changes the quality level in every frame. The white box stays white, and no contents of the previous level remain.
    /// </summary>
    [Fact]
    public void QualityLevelCanChangeInEveryFrame()
    {
        RenderTargets.FillUndefined = true;
        AddSun(40f, 30f);
        AddBox(new(0f, -2f, 6f), new(20f, 1f, 20f), Color.white);
        AddUnlitBox(new(0f, 0f, 5f), Vector3.one * 2f, Color.white);
        profile.Add<TAA>().EnableParameter.Override(true);
        profile.Add<GTAO>().Enable.Override(true);
        profile.Add<Bloom>().intensity.Override(0.5f);
        (RenderPathQuality, NimbraRenderPipelineAsset)[] levels =
        [
            (RenderPathQuality.High, LoadPipeline("Pipeline")),
            (RenderPathQuality.Medium, LoadPipeline("NBRPRenderPipelineAsset_Mideum")),
            (RenderPathQuality.Low, LoadPipeline("NBRPRenderPipelineAsset_Low")),
        ];
        try
        {
            for (int i = 0; i < 18; i++)
            {
                // The index runs 0, 2, 1, 0, 2, 1 and so on, that is High, Low, Medium. Each frame
                // thus has another level than the one before, and 18 frames make six rounds.
                var (level, pipeline) = levels[i * 2 % 3];
                QualitySettingManager.Update(level, pipeline);
                RenderFrame();
                Assert.True(ScreenColor().g > 0.95f, $"{pipeline.name}: {ScreenColor()}");
                // Of two pixels at the left edge, 60 rows above and below the middle, at least one
                // must be dark. An image that is white everywhere would pass the check of the box
                // but fails here.
                Assert.True(ScreenColor(3, Height / 2 + 60).b < 0.4f || ScreenColor(3, Height / 2 - 60).b < 0.4f, pipeline.name);
            }
        }
        finally
        {
            // The flag is static and would affect the tests that follow.
            RenderTargets.FillUndefined = false;
        }
    }

    /// <summary>
    /// The pipeline assets must keep their names, because effect objects check them to hide themselves on lower quality levels.
    /// </summary>
    [Theory]
    [InlineData("NBRPRenderPipelineAsset_Low")]
    [InlineData("NBRPRenderPipelineAsset_Mideum")]
    public void LowerLevelsOmitExpensiveFeatures(string name)
    {
        NimbraRenderPipelineAsset pipeline = LoadPipeline(name);
        Assert.Equal(name, pipeline.name);
        NBRPRenderConfig defaultConfig = pipeline.m_DefaultConfig!;
        Assert.True(defaultConfig.HasRenderFeature<DRenderFeatureCutinEffect>());
        Assert.True(defaultConfig.HasRenderFeature<DRenderFeatureUberPostEffect>());
        Assert.False(defaultConfig.HasRenderFeature<RenderFeatureGTAO>());
        // This is still the configuration of the test fixture, as a contrast to the lower levels.
        // The loop variable below has the same name and hides the field.
        Assert.False(config.m_RendererFeatures.OfType<RenderFeatureCSM>().Single().m_FarInTurn);
        // The configurations for evening scenes and for portraits also belong to the quality level.
        foreach (
            NBRPRenderConfig? config in pipeline.m_RendererConfigArray.Where(candidate =>
                candidate!.HasRenderFeature<RenderFeatureCSM>()
            )
        )
        {
            // Only configurations with cascaded shadows get here, because the others have no far
            // cascade setting to compare.
            Assert.False(config!.HasRenderFeature<RenderFeatureGTAO>());
            Assert.True(config.m_RendererFeatures.OfType<RenderFeatureCSM>().Single().m_FarInTurn);
            Assert.Equal(defaultConfig.m_CoarseDistance, config.m_CoarseDistance);
        }
    }

    /// <summary>
    /// Portraits use the color settings of volumes, also with a higher UI resolution, and keep the area around the character
    /// transparent.
    /// </summary>
    [Theory]
    [InlineData(1f)]
    [InlineData(1.5f)]
    public void PortraitConfigurationKeepsTransparency(float uiScale)
    {
        NBRPRenderConfig portrait = CopyConfiguration("pipeline/Portrait.json");
        portrait.m_RenderUIScale = uiScale;
        // The pass names are recorded by this feature, so it must belong to the configuration that
        // renders, here the portrait.
        portrait.m_RendererFeatures.Add(passes);
        asset.m_RendererConfigArray = [config, portrait];
        camera.GetComponent<NimbraAdditionalCameraData>()!.renderConfigIndex = 1;
        camera.backgroundColor = Color.white;
        profile.Add<ColorAdjustments>().postExposure.Override(-1f);
        RenderFrame();
        // An exposure of -1 halves the light: white becomes 1 * 2^-1 = 0.5.
        Assert.Equal(0.5f, ScreenColor().g, 0.02f);
        // The additional pass may only run if the UI has a higher resolution than the scene.
        Assert.Equal(uiScale > 1f, passes.Names.Contains("UpSampleBuffer"));
        camera.backgroundColor = Color.clear;
        camera.targetTexture = new(8, 8, 24);
        RenderFrame();
        Assert.Equal(0f, PixelOf(camera.targetTexture, 4, 4).a);
        camera.targetTexture = null;
    }

    [Fact]
    public void GraphicsOptionsChangeConfigurations()
    {
        NBRPRenderConfig deferredConfig = CopyConfiguration("pipeline/Deferred.json");
        asset.m_RendererConfigArray = [config, deferredConfig];
        QualitySettingManager.SetFeatureEnable("RenderFeatureCSM", false);
        Assert.False(deferredConfig.m_RendererFeatures.OfType<RenderFeatureCSM>().Single().Enable);
        Assert.False(QualitySettingManager.GetFeatureEnable("RenderFeatureCSM"));
        Assert.False(QualitySettingManager.GetAllFeatureEnable()["RenderFeatureCSM"]);
        // An unknown name yields false instead of an exception.
        Assert.False(QualitySettingManager.GetFeatureEnable("No such feature"));
        // The first argument becomes the height of the shadow map and the second one its width.
        QualitySettingManager.SetShadowQuality(512, 1024, true, false, true);
        Assert.Equal(
            (1024, 512),
            (config.m_ShadowConfig.mainLightShadowmapWidth, config.m_ShadowConfig.mainLightShadowmapHeight)
        );
        // Bloom needs an intensity above zero here, so that its pass can show up in the names.
        profile.Add<Bloom>().intensity.Override(1f);
        try
        {
            QualitySettingManager.SetBloomType(BloomType.Dualkwase);
            RenderFrame();
            Assert.Contains("DualKawaseBloom", passes.Names);
        }
        finally
        {
            // The chosen type is static state; null removes the choice for other tests.
            BloomSettings.SelectedMode = null;
        }
        QualitySettingManager.SetBloomEnable(false);
        RenderFrame();
        // This relies on Names covering only the latest frame, since the pass was listed in the
        // frame before.
        Assert.DoesNotContain("DualKawaseBloom", passes.Names);
    }
}
