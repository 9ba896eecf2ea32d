using Engine.Picking;

namespace Engine;

/// <summary>
/// A shape that rays hit and that areas notice while it is enabled. It stands where its object stands at that moment, with
/// the object's scale. Nothing is moved by colliders: they only tell where something is.
/// </summary>
[ScriptApi]
public abstract class Collider : Component
{
    readonly Action note;
    Matrix4x4 worldToLocal;
    bool knowsWorldToLocal;

    protected Collider() => note = NoteShape;

    /// <summary>Its leaf in the tree of all colliders.</summary>
    internal int Leaf { get; set; } = BoxTree.None;

    /// <summary>The areas that it is in.</summary>
    internal List<CapsuleCollider> Around { get; } = [];

    public override void OnEnable()
    {
        transform.Moved += note;
        // It may have been moved while it was off.
        NoteShape();
    }

    public override void OnDisable()
    {
        transform.Moved -= note;
        Colliders.Remove(this);
        Areas.Forget(this);
    }

    /// <summary>From the world into the object's own space; all zero for an object without size.</summary>
    protected ref readonly Matrix4x4 WorldToLocal
    {
        get
        {
            if (!knowsWorldToLocal)
            {
                worldToLocal = transform.World.inverse;
                if (worldToLocal == Matrix4x4.zero)
                    worldToLocal = Thickened(transform.World).inverse;
            }
            knowsWorldToLocal = true;
            return ref worldToLocal;
        }
    }

    /// <summary>What has been scaled flat is seen and so has to be hit: it counts as very thin.</summary>
    static Matrix4x4 Thickened(Matrix4x4 place)
    {
        const float Thin = 1e-4f;
        for (int axis = 0; axis < 3; axis++)
            if (place[axis].Equals(Vector4.zero))
                place[axis] = new(Vector3.Cross(place[(axis + 1) % 3], place[(axis + 2) % 3]).normalized * Thin, 0f);
        return place;
    }

    /// <summary>To be called when the shape has changed.</summary>
    protected void NoteShape()
    {
        knowsWorldToLocal = false;
        Colliders.Note(this);
    }

    /// <summary>Changes a measure of the shape.</summary>
    private protected void Set<T>(ref T measure, T value)
    {
        measure = value;
        NoteShape();
    }

    /// <summary>The box around the shape in the world.</summary>
    protected internal abstract Bounds FindBounds();

    /// <summary>Where a ray enters the shape. One that begins inside does not hit it.</summary>
    protected internal abstract bool Raycast(Ray ray, float maxDistance, out float distance);

    /// <summary>Whether the shape reaches into an area. Those that don't say are never in one, as the ground.</summary>
    protected internal virtual bool Touches(in Capsule area) => false;
}
