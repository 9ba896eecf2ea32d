namespace Engine;

/// <summary>Where particles are born, and in which direction they leave.</summary>
[ScriptApi]
[Stored]
public sealed class ParticleShape
{
    public ParticleShapeKind kind = ParticleShapeKind.Cone;

    /// <summary>Of the sphere, or of the cone's mouth.</summary>
    public float radius = 0.5f;

    /// <summary>Degrees by which the outermost ones of a cone lean out; 0 sends all straight on.</summary>
    public float angle = 25f;

    /// <summary>The sides of a box.</summary>
    public Vector3 box = Vector3.one;
}

[ScriptApi]
public enum ParticleShapeKind
{
    /// <summary>All from one point, in any direction.</summary>
    Point = 0,

    /// <summary>From within a sphere, outwards.</summary>
    Sphere = 1,

    /// <summary>From a disc, in the direction of the object's +z.</summary>
    Cone = 2,

    /// <summary>From within a box, in the direction of the object's +z.</summary>
    Box = 3,
}
