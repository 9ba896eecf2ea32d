using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>
/// Applies cloud shadows to objects that are drawn after the full-screen pass for opaque objects. The shaders of these objects
/// calculate the shadow at their own position. See content/shaders/include/Air.glsl.
/// </summary>
static class CloudShadows
{
    static readonly int weatherClouds = Shader.PropertyToID("_WeatherClouds");
    static readonly int weatherShade = Shader.PropertyToID("_WeatherShade");
    static readonly int weatherCloudMap = Shader.PropertyToID("_WeatherCloudMap");

    /// <param name="scalesAndDrift">The scales of the two cloud layers (xy) and the distances that they have moved (zw).</param>
    /// <param name="shadowParams">The cloud cover from 0 to 1 (x), and the opacity (y) and softness (z) of the shadows.</param>
    public static void Enable(CommandBuffer cmd, Texture noiseMap, Vector4 scalesAndDrift, Vector4 shadowParams)
    {
        cmd.SetGlobalVector(weatherClouds, scalesAndDrift);
        cmd.SetGlobalVector(weatherShade, shadowParams);
        cmd.SetGlobalTexture(weatherCloudMap, noiseMap);
        cmd.EnableKeyword(NBRPShaderKeywords.CloudShade);
    }

    public static void Disable(CommandBuffer cmd) => cmd.DisableKeyword(NBRPShaderKeywords.CloudShade);
}
