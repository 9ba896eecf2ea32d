using Engine.Picking;

namespace Engine;

/// <summary>
/// An upright cylinder with round ends. As a trigger it is an area: rays pass through it, and it tells which boxes and solid
/// capsules come into it and leave it, also when they are switched off or destroyed inside. What the area itself hangs on is
/// not among them, nor are other areas.
/// </summary>
[ScriptApi]
public sealed class CapsuleCollider : Collider
{
    [Stored]
    public Vector3 center
    {
        get;
        set => Set(ref field, value);
    }

    [Stored]
    public float radius
    {
        get;
        set => Set(ref field, value);
    } = 0.5f;

    /// <summary>From end to end; never less than the two round ends take.</summary>
    [Stored]
    public float height
    {
        get;
        set => Set(ref field, value);
    } = 1f;

    [Stored]
    public bool isTrigger
    {
        get;
        set
        {
            if (field != value && isActiveAndEnabled)
                Areas.Forget(this);
            field = value;
            NoteShape();
        }
    }

    /// <summary>Raised for an area with the next fixed step after something has come in.</summary>
    public event Action<Collider>? Entered;

    /// <summary>Raised for an area when something has left it or has ceased to be there.</summary>
    public event Action<Collider>? Left;

    /// <summary>What is in the area now.</summary>
    internal List<Collider> Inside { get; } = [];

    /// <summary>Where it stands in the world. It stays round: of the scales across the larger one counts.</summary>
    internal Capsule Shape
    {
        get
        {
            ref readonly Matrix4x4 world = ref transform.World;
            Vector3 along = world.GetColumn(1);
            float across = MathF.Max(((Vector3)world.GetColumn(0)).magnitude, ((Vector3)world.GetColumn(2)).magnitude);
            float length = along.magnitude;
            float thickness = MathF.Abs(radius) * across;
            float straight = MathF.Max(MathF.Abs(height) * length * 0.5f - thickness, 0f);
            Vector3 middle = world.MultiplyPoint3x4(center);
            Vector3 half = length > 0f ? along * (straight / length) : default;
            return new(middle - half, middle + half, thickness);
        }
    }

    protected internal override Bounds FindBounds() => Shape.Bounds;

    protected internal override bool Raycast(Ray ray, float maxDistance, out float distance)
    {
        distance = 0f;
        return !isTrigger && Shape.Raycast(ray, out distance) && distance <= maxDistance;
    }

    protected internal override bool Touches(in Capsule area) => !isTrigger && Shape.Touches(area);

    internal void Tell(Collider other, bool isInside) => Events.Listeners.Call(isInside ? Entered : Left, other);
}
