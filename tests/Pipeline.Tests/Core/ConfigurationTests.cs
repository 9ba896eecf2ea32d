/*
 * Checks how the renderer configuration reports duplicate features and which names the pipeline's
 * settings offer for renderers and light layers.
 */
using EngineTests;
using NimbraRenderer;

namespace PipelineTests.Core;

public class ConfigurationTests : EngineTest
{
    [Fact]
    public void DuplicateEnabledFeaturesAreLogged()
    {
        var config = new NBRPRenderConfig
        {
            m_RendererFeatures = [new RenderFeatureSkyBox(), null, new RenderFeatureSkyBox { Enable = false }],
        };
        // The list may contain null, and the disabled duplicate is allowed. The problem arises
        // only when it is enabled before the second load.
        config.OnLoad();
        config.m_RendererFeatures[2]!.Enable = true;
        config.OnLoad();
        Assert.Contains("RenderFeatureSkyBox", TakeProblem());
        Assert.True(config.HasRenderFeature<RenderFeatureSkyBox>());
        // The tuple is evaluated from left to right: the first check returns true and uses up the
        // pending state, so the second returns false.
        Assert.Equal((true, false), (config.DoCheck(), config.DoCheck()));

        var asset = new NimbraRenderPipelineAsset { m_RendererConfigArray = [config, null] };
        config.name = "Fine";
        Assert.Equal(["Default Renderer (Fine)", "0: Fine", "1: NULL (Missing RendererData)"], asset.rendererDisplayList);
        // The index -1 stands for the default renderer, and a null entry keeps its own index.
        Assert.Equal([-1, 0, 1], asset.rendererIndexList);
    }

    [Fact]
    public void LightLayersHaveNames()
    {
        var settings = new NimbraRenderPipelineGlobalSettings { lightLayerName1 = "Actors" };
        NimbraRenderPipelineGlobalSettings.UpdateGraphicsSettings(settings);
        Assert.Equal(32, new NimbraRenderPipelineAsset().renderingLayerMaskNames.Length);
        Assert.Equal(["0: Light Layer default", "1: Actors"], settings.prefixedRenderingLayerNames[..2]);
        Assert.Equal("Unused 8", settings.renderingLayerNames[8]);
        // The settings are static, so they are reset to keep them out of other tests.
        NimbraRenderPipelineGlobalSettings.UpdateGraphicsSettings(null);
    }
}
