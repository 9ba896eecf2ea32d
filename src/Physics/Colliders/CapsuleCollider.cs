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

    /// <summary>Gets or sets the total height. If it is less than twice the radius, the shape is a sphere.</summary>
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
                TriggerAreas.Remove(this);
            field = value;
            MarkShapeChanged();
        }
    }

    /// <summary>Raised in the next fixed step after a collider has entered the area.</summary>
    public event Action<Collider>? Entered;

    /// <summary>
    /// Raised when a collider leaves the area, which includes colliders that are disabled or destroyed inside it. Also raised
    /// for each collider in the area when the area is disabled or is no longer a trigger.
    /// </summary>
    public event Action<Collider>? Left;

    internal List<Collider> ContainedColliders { get; } = [];

    /// <summary>
    /// Gets the capsule in world space. It always stays round: the larger horizontal scale determines the radius.
    /// </summary>
    internal Capsule Shape
    {
        get
        {
            ref readonly Matrix4x4 world = ref transform.World;
            Vector3 axis = world.GetColumn(1);
            float horizontalScale = MathF.Max(((Vector3)world.GetColumn(0)).magnitude, ((Vector3)world.GetColumn(2)).magnitude);
            float length = axis.magnitude;
            float worldRadius = MathF.Abs(radius) * horizontalScale;
            float halfSegment = MathF.Max(MathF.Abs(height) * length * 0.5f - worldRadius, 0f);
            Vector3 worldCenter = world.MultiplyPoint3x4(center);
            Vector3 offset = length > 0f ? axis * (halfSegment / length) : default;
            return new(worldCenter - offset, worldCenter + offset, worldRadius);
        }
    }

    protected internal override Bounds CalculateBounds() => Shape.Bounds;

    protected internal override bool Raycast(Ray ray, float maxDistance, out float distance)
    {
        distance = 0f;
        return !isTrigger && Shape.Raycast(ray, out distance) && distance <= maxDistance;
    }

    protected internal override bool Overlaps(in Capsule area) => !isTrigger && Shape.Overlaps(area);

    internal void Notify(Collider other, bool isInside) => Events.Listeners.Call(isInside ? Entered : Left, other);
}
