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

    /// <summary>The light itself, or null.</summary>
    public Light? light;

    /// <summary>
    /// What is left of something that only the weightiest lamps have, when the first one without it has the given weight: as a lamp
    /// comes near to that, it goes down from 1 to 0.
    /// </summary>
    public readonly float ShareBefore(float dropped) => Fading.Share(weight, dropped);
}
