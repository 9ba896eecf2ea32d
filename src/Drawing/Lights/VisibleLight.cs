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
    /// The importance of a local light for the view. It changes continuously when the camera or the light moves.
    /// </summary>
    public float weight;

    /// <summary>
    /// The fade weight of the light in one of the <see cref="CullingParameters.DefaultVisibleLights"/> slots for lights that
    /// shaders fully support. It is less than 1 while the light fades, and 0 without a slot.
    /// </summary>
    public float fadeWeight;

    /// <summary>The light component, or null.</summary>
    public Light? light;
}
