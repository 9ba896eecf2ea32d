using Engine.Picking;

namespace Engine;

/// <summary>
/// The base class for shapes that rays hit and trigger areas detect. Colliders follow their objects and have no influence on
/// movement.
/// </summary>
[ScriptApi]
public abstract class Collider : Component
{
    readonly Action note;
    Matrix4x4 worldToLocal;
    bool knowsWorldToLocal;

    protected Collider() => note = NoteShape;

    /// <summary>Gets or sets the collider's leaf in the tree of all colliders.</summary>
    internal int Leaf { get; set; } = BoxTree.None;

    /// <summary>Gets the areas that contain the collider.</summary>
    internal List<CapsuleCollider> Around { get; } = [];

    public override void OnEnable()
    {
        transform.Moved += note;
        // The object may have moved while the collider was disabled.
        NoteShape();
    }

    public override void OnDisable()
    {
        transform.Moved -= note;
        Colliders.Remove(this);
        Areas.Forget(this);
    }

    /// <summary>Gets the matrix from world space to the object's local space. It is zero if the object has no size.</summary>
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

    /// <summary>Gives flat objects a small thickness. They are visible, so rays must hit them.</summary>
    static Matrix4x4 Thickened(Matrix4x4 place)
    {
        const float Thin = 1e-4f;
        for (int axis = 0; axis < 3; axis++)
            if (place[axis].Equals(Vector4.zero))
                place[axis] = new(Vector3.Cross(place[(axis + 1) % 3], place[(axis + 2) % 3]).normalized * Thin, 0f);
        return place;
    }

    /// <summary>Marks the shape as changed. Subclasses call this after each change.</summary>
    protected void NoteShape()
    {
        knowsWorldToLocal = false;
        Colliders.Note(this);
    }

    /// <summary>Sets a property of the shape and marks it as changed.</summary>
    private protected void Set<T>(ref T measure, T value)
    {
        measure = value;
        NoteShape();
    }

    /// <summary>Returns the bounds of the shape in world space.</summary>
    protected internal abstract Bounds FindBounds();

    /// <summary>Returns the distance at which a ray enters the shape. A ray that starts inside does not hit it.</summary>
    protected internal abstract bool Raycast(Ray ray, float maxDistance, out float distance);

    /// <summary>
    /// Returns whether the shape overlaps an area. Shapes that do not override this method, such as terrain, are never in an
    /// area.
    /// </summary>
    protected internal virtual bool Touches(in Capsule area) => false;
}
