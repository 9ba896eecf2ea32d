/*
 * Renders a lit box with valid settings, sets one field of the configuration to an invalid value
 * by reflection, and expects the next frame to look the same at its center.
 */
using Engine;
using Engine.Rendering;
using NimbraRenderer;

namespace PipelineTests.Core;

/// <summary>Tests that invalid values in a configuration do not change the image.</summary>
public class SettingLimitTests : PipelineTest
{
    /// <param name="warning">A part of the expected warning, or null if none is expected.</param>
    [Theory]
    [InlineData(nameof(NBRPRenderConfig.m_DepthFormat), (DepthBits)(-1))]
    [InlineData(nameof(NBRPRenderConfig.m_RenderScale), 100f)]
    [InlineData(nameof(NBRPRenderConfig.m_RenderScale), float.NaN)]
    [InlineData(nameof(NBRPRenderConfig.m_RenderUIScale), 0f)]
    [InlineData(nameof(NBRPRenderConfig.m_AdditionalLightsCookieResolution), 0, "atlas is extremely full")]
    [InlineData(nameof(NBRPRenderConfig.m_AdditionalLightsCookieFormat), (LightCookieFormat)(-1), "is not supported")]
    public void SceneIsVisibleWithInvalidSetting(string setting, object value, string? warning = null)
    {
        AddBox(new(0f, 0f, 10f), new(8f, 8f, 1f), Color.white);
        // The light needs a cookie, or the cookie settings would have no effect. A white one
        // leaves the light's color unchanged.
        Light light = new SceneObject("Light").AddComponent<Light>();
        (light.type, light.range, light.intensity, light.cookie) = (LightType.Spot, 20f, 100f, Texture2D.whiteTexture);
        AddCamera(default, Vector3.forward);
        RenderFrame();
        Color expected = CenterColor();
        // Without this check, two black images would count as equal.
        Assert.True(expected.g > 0.1f, $"{expected}");

        // Reflection needs a value of a type that the field accepts, hence the casts to enum types
        // in the cases.
        typeof(NBRPRenderConfig).GetField(setting)!.SetValue(config, value);
        RenderFrame();
        Assert.Equal(expected.g, CenterColor().g, 0.03f);
        // Only the cookie settings are expected to report a problem; the others must be corrected
        // without one being checked here.
        if (warning is not null)
            Assert.Contains(warning, TakeProblem());

        static Color CenterColor() => PixelOf(Device.Screen, Width / 2, Height / 2);
    }
}
