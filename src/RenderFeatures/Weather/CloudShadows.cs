using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>
/// The shadows of clouds on objects that are drawn after the shadows on opaque objects. Each object darkens at its own
/// position: see Air.glsl.
/// </summary>
static class CloudShadows
{
    static readonly int weatherClouds = Shader.PropertyToID("_WeatherClouds");
    static readonly int weatherShade = Shader.PropertyToID("_WeatherShade");
    static readonly int weatherCloudMap = Shader.PropertyToID("_WeatherCloudMap");

    /// <param name="scalesAndDrift">The scales of the two layers of clouds and their drift.</param>
    /// <param name="shadowParams">The covered share of the land, and the darkness and softness of the shadows.</param>
    public static void Enable(CommandBuffer cmd, Texture noiseMap, Vector4 scalesAndDrift, Vector4 shadowParams)
    {
        cmd.SetGlobalVector(weatherClouds, scalesAndDrift);
        cmd.SetGlobalVector(weatherShade, shadowParams);
        cmd.SetGlobalTexture(weatherCloudMap, noiseMap);
        cmd.EnableKeyword(NBRPShaderKeywords.CloudShade);
    }

    public static void Disable(CommandBuffer cmd) => cmd.DisableKeyword(NBRPShaderKeywords.CloudShade);
}
