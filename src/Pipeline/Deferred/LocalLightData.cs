using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>
/// The data of a point or spot light for the deferred shader. The layout must match content/shaders/include/LampVolume.glsl.
/// </summary>
readonly struct LocalLightData
{
    public readonly Vector4 Position;
    public readonly Vector4 Color;
    public readonly Vector4 Attenuation;
    public readonly Vector4 Direction;
    public readonly Vector4 Cone;

    /// <param name="additionalIndex">The index of the light in the shader's shadow and cookie arrays, or -1 if it has
    /// neither.</param>
    public LocalLightData(LightData lights, int index, int additionalIndex)
    {
        NBRPLightUtils.InitializeLightConstants_Common(
            lights.visibleLights,
            index,
            out Position,
            out Color,
            out Attenuation,
            out Direction,
            out _
        );
        Color.w = lights.supportsLightLayers ? NBRPLightUtils.GetLightLayers(lights, index) : 0f;
        Direction.w = additionalIndex;
        VisibleLight light = lights.visibleLights[index];
        if (light.lightType == LightType.Spot)
        {
            var (sin, cos) = MathF.SinCos(light.spotAngle * 0.5f * Mathf.Deg2Rad);
            Cone = new(sin, cos, 0f, 0f);
        }
    }
}
