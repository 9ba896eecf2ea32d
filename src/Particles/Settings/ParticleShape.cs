namespace Engine;

/// <summary>The shape from which particles are emitted and their initial direction.</summary>
[ScriptApi]
[Stored]
public sealed class ParticleShape
{
    public ParticleShapeKind kind = ParticleShapeKind.Cone;

    /// <summary>The radius of the sphere, or of the base of the cone.</summary>
    public float radius = 0.5f;

    /// <summary>The angle in degrees between the axis and the side of the cone. 0 emits all particles straight ahead.</summary>
    public float angle = 25f;

    /// <summary>The size of the box in units.</summary>
    public Vector3 box = Vector3.one;
}

[ScriptApi]
public enum ParticleShapeKind
{
    /// <summary>Emits from one point in all directions.</summary>
    Point = 0,

    /// <summary>Emits from random points in a sphere, away from its center.</summary>
    Sphere = 1,

    /// <summary>Emits from a disc in the object's +z direction, spread by the angle.</summary>
    Cone = 2,

    /// <summary>Emits from random points in a box in the object's +z direction.</summary>
    Box = 3,
}
