using Engine.Picking;

namespace Engine;

/// <summary>
/// The base class for shapes that rays hit and trigger areas detect. Colliders follow their objects and have no influence on
/// movement.
/// </summary>
[ScriptApi]
public abstract class Collider : Component
{
    readonly Action onMoved;
    Matrix4x4 worldToLocal;
    bool isWorldToLocalValid;

    protected Collider() => onMoved = MarkShapeChanged;

    /// <summary>Gets or sets the collider's leaf in the tree of all colliders.</summary>
    internal int Leaf { get; set; } = ColliderTree.None;

    internal List<CapsuleCollider> ContainingAreas { get; } = [];

    public override void OnEnable()
    {
        transform.Moved += onMoved;
        // The object may have moved while the collider was disabled.
        MarkShapeChanged();
    }

    public override void OnDisable()
    {
        transform.Moved -= onMoved;
        Colliders.Remove(this);
        TriggerAreas.Remove(this);
    }

    /// <summary>
    /// Gets the matrix from world space to the object's local space. It is zero if the object's scale is zero along two or more
    /// axes.
    /// </summary>
    protected ref readonly Matrix4x4 WorldToLocal
    {
        get
        {
            if (!isWorldToLocalValid)
            {
                worldToLocal = transform.World.inverse;
                if (worldToLocal == Matrix4x4.zero)
                    worldToLocal = Thicken(transform.World).inverse;
            }
            isWorldToLocalValid = true;
            return ref worldToLocal;
        }
    }

    /// <summary>Returns the matrix with a small thickness for flat objects, so that rays can hit them.</summary>
    static Matrix4x4 Thicken(Matrix4x4 matrix)
    {
        const float Thickness = 1e-4f;
        for (int axis = 0; axis < 3; axis++)
            if (matrix[axis].Equals(Vector4.zero))
                matrix[axis] = new(Vector3.Cross(matrix[(axis + 1) % 3], matrix[(axis + 2) % 3]).normalized * Thickness, 0f);
        return matrix;
    }

    /// <summary>Marks the shape as changed. Subclasses call this after each change.</summary>
    protected void MarkShapeChanged()
    {
        isWorldToLocalValid = false;
        Colliders.MarkChanged(this);
    }

    /// <summary>Sets a property and marks the shape as changed.</summary>
    private protected void Set<T>(ref T storage, T value)
    {
        storage = value;
        MarkShapeChanged();
    }

    /// <summary>Returns the bounds of the shape in world space.</summary>
    protected internal abstract Bounds CalculateBounds();

    /// <summary>
    /// Returns whether a ray hits the shape, and at which distance. A ray that starts inside a box or capsule does not hit it.
    /// </summary>
    protected internal abstract bool Raycast(Ray ray, float maxDistance, out float distance);

    /// <summary>
    /// Returns whether the shape overlaps an area. Shapes that do not override this method, such as terrain, are never in an
    /// area.
    /// </summary>
    protected internal virtual bool Overlaps(in Capsule area) => false;
}
