namespace Engine.Rendering;

/// <summary>The state of a visible light at the time of culling.</summary>
[ScriptApi(WithoutMembers = true)]
public record struct VisibleLight
{
    public LightType lightType;

    /// <summary>The color multiplied by the intensity, in linear color space.</summary>
    public Color finalColor;

    /// <summary>The light's transform without scale: column 2 is its direction, column 3 its position.</summary>
    public Matrix4x4 localToWorldMatrix;
    public float range;
    public float spotAngle;

    /// <summary>The screen area that the light can reach, with coordinates from 0 to 1.</summary>
    public Rect screenRect;

    /// <summary>
    /// The importance of the light for the view: the intensity of a directional light; for a local light, its brightness and
    /// size on the screen, increased if it already had a slot in the previous frame.
    /// </summary>
    public float weight;

    /// <summary>
    /// The weight from 0 to 1 with which the light fades in and out. It is 0 for lights that have none of the
    /// <see cref="CullingParameters.DefaultVisibleLights"/> slots.
    /// </summary>
    public float fadeWeight;

    /// <summary>The light component, or null.</summary>
    public Light? light;
}
