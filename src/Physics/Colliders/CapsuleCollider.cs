using Engine.Picking;

namespace Engine;

/// <summary>
/// An upright capsule. As a trigger, it is an area that rays pass through and that reports boxes and other solid capsules that
/// enter and leave it. Colliders that are disabled or destroyed inside the area leave it. The area ignores its own parents and
/// other areas.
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

    /// <summary>Gets or sets the total height. It is at least twice the radius.</summary>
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

    /// <summary>Raised in the next fixed step after a collider has entered the area.</summary>
    public event Action<Collider>? Entered;

    /// <summary>Raised when a collider has left the area or was disabled or destroyed in it.</summary>
    public event Action<Collider>? Left;

    /// <summary>Gets the colliders that are in the area.</summary>
    internal List<Collider> Inside { get; } = [];

    /// <summary>
    /// Gets the capsule in world space. It always stays round: the larger horizontal scale determines the radius.
    /// </summary>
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
