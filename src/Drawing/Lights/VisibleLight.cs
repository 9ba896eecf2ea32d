namespace Engine.Rendering;

/// <summary>A light as it stood when a camera's picture was culled.</summary>
[ScriptApi(WithoutMembers = true)]
public record struct VisibleLight
{
    public LightType lightType;

    /// <summary>Colour times intensity in linear values.</summary>
    public Color finalColor;

    /// <summary>The light's pose without scale: column 2 is where it shines, column 3 its place.</summary>
    public Matrix4x4 localToWorldMatrix;
    public float range;
    public float spotAngle;

    /// <summary>The part of the picture that the light can reach, 0 to 1.</summary>
    public Rect screenRect;

    /// <summary>How much a lamp matters to the picture. It changes steadily while the camera, the lamp or its light does.</summary>
    public float weight;

    /// <summary>
    /// What the light has of its place among those that shaders know all about, of which there are
    /// <see cref="CullingParameters.DefaultVisibleLights"/>: less than 1 while it fades, 0 without a place.
    /// </summary>
    public float share;

    /// <summary>The light itself, or null.</summary>
    public Light? light;
}
