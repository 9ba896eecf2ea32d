/*
 * Checks the shadow arithmetic of NBRPShadowUtils and the resolution tiers of NBRPShadowConfig
 * against fixed numbers, without rendering a frame. The tests share no state and call the helpers
 * directly.
 */
using Engine;
using Engine.Rendering;
using EngineTests;
using NimbraRenderer;

namespace PipelineTests.Shadows;

public class ShadowMathTests : EngineTest
{
    /// <summary>
    /// Tiles are square and halve in size until enough fit. In an atlas of 1024 x 512, tiles of 512
    /// give only two places, so three tiles need a size of 256, which gives eight.
    /// </summary>
    [Theory]
    [InlineData(1024, 1024, 1, 1024)]
    [InlineData(1024, 1024, 2, 512)]
    [InlineData(1024, 1024, 4, 512)]
    [InlineData(1024, 512, 3, 256)]
    [InlineData(2048, 1024, 2, 1024)]
    public void TileResolutionFillsAtlas(int width, int height, int tiles, int expected) =>
        Assert.Equal(expected, NBRPShadowUtils.GetMaxTileResolutionInAtlas(width, height, tiles));

    /// <summary>
    /// The fade is distance * scale + bias, where 100 is a squared distance. With a border of 0.1
    /// it is 0 at 81, which is 90% of the way, and 1 at 100. Without a border it jumps from 0 to 1
    /// just behind 100.
    /// </summary>
    [Theory]
    [InlineData(0f, 1000f, -100_000f)]
    [InlineData(0.1f, 1f / 19f, -81f / 19f)]
    public void DistanceFadeCoversBorder(float border, float expectedScale, float expectedBias)
    {
        NBRPShadowUtils.GetScaleAndBiasForLinearDistanceFade(100f, border, out float scale, out float bias);
        Assert.Equal(expectedScale, scale, 4);
        Assert.Equal(expectedBias, bias, 3);
    }

    [Fact]
    public void ShadowTransformMapsToAtlasTile()
    {
        var tile = new ShadowSliceData { offsetX = 512, resolution = 512 };
        tile.shadowTransform = NBRPShadowUtils.GetShadowTransform(Matrix4x4.identity, Matrix4x4.identity);
        Assert.Equal(new(0f, 0f, 0f), tile.shadowTransform.MultiplyPoint(-Vector3.one));
        // The tile covers the right half of the atlas: x is scaled by 512 / 1024 and moved by 0.5,
        // while y keeps its full range because the atlas is only 512 high.
        NBRPShadowUtils.ApplySliceTransform(ref tile, 1024, 512);
        Assert.Equal(new(0.5f, 0f, 0f), tile.shadowTransform.MultiplyPoint(-Vector3.one));
        Assert.Equal(new(1f, 1f, 1f), tile.shadowTransform.MultiplyPoint(Vector3.one));
    }

    /// <summary>
    /// Soft shadows multiply the bias by 2.5, so the directional depth goes from -2 to -5. A point
    /// light gets no normal bias.
    /// </summary>
    [Theory]
    [InlineData(LightType.Directional, false, -2f, -3f)]
    [InlineData(LightType.Directional, true, -5f, -7.5f)]
    // At the end of its range of 10 units, the spot light's tile is as wide as that of the directional light.
    [InlineData(LightType.Spot, false, -10f, -15f)]
    [InlineData(LightType.Point, true, -25f, 0f)]
    public void BiasIsScaledByTexelSize(LightType type, bool soft, float depth, float normal)
    {
        Light light = new SceneObject("Light").AddComponent<Light>();
        light.shadows = soft ? LightShadows.Soft : LightShadows.Hard;
        var data = new ShadowData { supportsSoftShadows = true };
        data.bias.Add(new(2f, 3f, 0f, 0f));
        var visibleLight = new VisibleLight
        {
            light = light,
            lightType = type,
            range = 10f,
        };
        // The projection is 100 units wide and the resolution is 100, so a directional texel
        // measures one unit and the bias settings 2 and 3 come back as -2 and -3.
        var projection = Matrix4x4.Ortho(-50f, 50f, -50f, 50f, 0f, 1f);
        Vector4 bias = NBRPShadowUtils.GetShadowBias(visibleLight, 0, data, projection, 100f);
        Assert.Equal((depth, normal), (MathF.Round(bias.x, 3), MathF.Round(bias.y, 3)));
        // Only one bias entry exists, so index 1 must give a zero bias and a logged problem
        // instead of an exception.
        Assert.Equal(default, NBRPShadowUtils.GetShadowBias(visibleLight, 1, data, projection, 100f));
        Assert.Equal("1 is not a valid light index.", TakeProblem());
    }

    [Fact]
    public void ShadowResolutionFollowsTier()
    {
        var settings = new NBRPShadowConfig();
        // Tiers outside the range still give a usable resolution: 7 gives the same as 2.
        Assert.Equal([256, 512, 1024, 1024], new[] { -1, 1, 2, 7 }.Select(settings.GetAdditionalLightsShadowResolution));
    }
}
