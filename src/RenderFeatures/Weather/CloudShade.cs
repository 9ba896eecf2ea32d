using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>
/// The shadows of clouds on objects that are drawn after the shadows on opaque objects. Each object darkens at its own position: see Air.glsl.
/// </summary>
static class CloudShade
{
    static readonly int layers = Shader.PropertyToID("_WeatherClouds");
    static readonly int shade = Shader.PropertyToID("_WeatherShade");
    static readonly int map = Shader.PropertyToID("_WeatherCloudMap");

    /// <param name="places">The scales of the two layers of clouds and their drift.</param>
    /// <param name="look">The covered share of the land, and the darkness and softness of the shadows.</param>
    public static void Begin(CommandBuffer cmd, Texture clouds, Vector4 places, Vector4 look)
    {
        cmd.SetGlobalVector(layers, places);
        cmd.SetGlobalVector(shade, look);
        cmd.SetGlobalTexture(map, clouds);
        cmd.EnableKeyword(NBRPShaderKeywords.CloudShade);
    }

    public static void End(CommandBuffer cmd) => cmd.DisableKeyword(NBRPShaderKeywords.CloudShade);
}
