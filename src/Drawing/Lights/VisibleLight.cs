namespace Engine.Rendering;

/// <summary>A light as it stood when a camera's picture was culled.</summary>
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

    /// <summary>The light itself, or null.</summary>
    public Light? light;
}
