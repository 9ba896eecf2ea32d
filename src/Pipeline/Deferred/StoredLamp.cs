using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>What the shader of the deferred path knows of a lamp: the record that content/shaders/include/LampVolume.glsl declares.</summary>
readonly struct StoredLamp
{
    public readonly Vector4 Place;
    public readonly Vector4 Color;
    public readonly Vector4 Attenuation;
    public readonly Vector4 Direction;
    public readonly Vector4 Cone;

    /// <param name="number">The lamp's place in the lists that shaders have of shadows and cookies; -1 without either.</param>
    public StoredLamp(LightData lights, int index, int number)
    {
        NBRPLightUtils.InitializeLightConstants_Common(
            lights.visibleLights,
            index,
            out Place,
            out Color,
            out Attenuation,
            out Direction,
            out _
        );
        Color.w = lights.supportsLightLayers ? NBRPLightUtils.LayersOf(lights, index) : 0f;
        Direction.w = number;
        VisibleLight light = lights.visibleLights[index];
        if (light.lightType == LightType.Spot)
        {
            var (sin, cos) = MathF.SinCos(light.spotAngle * 0.5f * Mathf.Deg2Rad);
            Cone = new(sin, cos, 0f, 0f);
        }
    }
}
