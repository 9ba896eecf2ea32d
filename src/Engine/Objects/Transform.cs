using System.Runtime.InteropServices;

namespace Engine;

/// <summary>The position, rotation and scale of a scene object relative to its parent, and its list of children.</summary>
/// <remarks>
/// World values are calculated on demand and cached until the transform or one of its ancestors changes. All descendants of an
/// outdated transform are outdated, too. A change therefore only needs to mark descendants up to the first outdated one: moving
/// an object repeatedly marks its children once, and reading all matrices calculates each of them once.
/// </remarks>
[ScriptApi]
public partial class Transform : Component, IStoreHooks
{
    static readonly List<Transform> noChildren = [];

    Transform? parentTransform;
    List<Transform> children = noChildren;

    [Stored("position")]
    Vector3 storedPosition;

    [Stored("rotation")]
    Quaternion storedRotation = Quaternion.identity;

    [Stored("scale")]
    Vector3 storedScale = Vector3.one;

    Matrix4x4 worldMatrix;
    Quaternion worldRotation;

    /// <summary>The sign of the scale in world space along each axis: -1 if the axis is mirrored, otherwise 1.</summary>
    Vector3 scaleSigns;
    bool isOutdated = true;
    int lastReadVersion = -1;

    /// <summary>
    /// Gets a number that increases when the world transform may have changed, at most once between two reads of the world
    /// transform.
    /// </summary>
    internal int Version { get; private set; }

    /// <summary>
    /// Gets or sets whether the world transform has changed since the property was last set to false. Changes of the ancestors
    /// are included.
    /// </summary>
    public bool hasChanged
    {
        get => Version != lastReadVersion;
        set
        {
            // Only an up-to-date transform is notified of the next change.
            UpdateWorldTransform();
            lastReadVersion = value ? Version - 1 : Version;
        }
    }

    public Vector3 localPosition
    {
        get => storedPosition;
        set
        {
            storedPosition = value;
            MarkChanged();
        }
    }

    public Quaternion localRotation
    {
        get => storedRotation;
        set
        {
            // A quaternion of another length would scale the object, and the length would drift with repeated rotations.
            storedRotation = MathF.Abs(Quaternion.Dot(value, value) - 1f) < 1e-6f ? value : value.normalized;
            MarkChanged();
        }
    }

    public Vector3 localScale
    {
        get => storedScale;
        set
        {
            storedScale = value;
            MarkChanged();
        }
    }

    /// <summary>
    /// Gets or sets the local rotation as Euler angles in degrees, applied in the order z, x, y. The returned angles are from 0
    /// to below 360.
    /// </summary>
    public Vector3 localEulerAngles
    {
        get => storedRotation.eulerAngles;
        set => localRotation = Quaternion.Euler(value);
    }

    public Vector3 position
    {
        get => World.GetColumn(3);
        set => localPosition = parentTransform is null ? value : parentTransform.InverseTransformPoint(value);
    }

    public Quaternion rotation
    {
        get
        {
            UpdateWorldTransform();
            return worldRotation;
        }
        set =>
            localRotation = parentTransform is null
                ? value
                : parentTransform.MirrorRotation((Quaternion.Inverse(parentTransform.rotation) * value).normalized);
    }

    /// <summary>
    /// Gets or sets the rotation in world space as Euler angles in degrees, applied in the order z, x, y. The returned angles are
    /// from 0 to below 360.
    /// </summary>
    public Vector3 eulerAngles
    {
        get => rotation.eulerAngles;
        set => rotation = Quaternion.Euler(value);
    }

    /// <summary>
    /// Gets the scale in world space along the object's own axes. The result is approximate if rotated parents with unequal
    /// scales skew the object.
    /// </summary>
    public Vector3 lossyScale => GetScale(World, rotation);

    public Vector3 right => rotation * Vector3.right;

    public Vector3 up => rotation * Vector3.up;

    /// <summary>
    /// Gets or sets the direction of the object's +z axis in world space. Setting the direction rotates the object so that it
    /// stays upright.
    /// </summary>
    public Vector3 forward
    {
        get => rotation * Vector3.forward;
        set => rotation = Quaternion.LookRotation(value);
    }

    public Matrix4x4 localToWorldMatrix => World;

    /// <summary>
    /// Gets the matrix from world space to the object's local space. Along an axis with a scale of 0, all points are mapped to 0.
    /// </summary>
    public Matrix4x4 worldToLocalMatrix
    {
        get
        {
            Matrix4x4 inverse = World.inverse;
            if (inverse != Matrix4x4.zero)
                return inverse;
            inverse =
                Matrix4x4.Scale(new(GetReciprocal(storedScale.x), GetReciprocal(storedScale.y), GetReciprocal(storedScale.z)))
                * Matrix4x4.Rotate(Quaternion.Inverse(storedRotation))
                * Matrix4x4.Translate(-storedPosition);
            return parentTransform is null ? inverse : inverse * parentTransform.worldToLocalMatrix;

            static float GetReciprocal(float size) => size == 0f ? 0f : 1f / size;
        }
    }

    /// <summary>Gets whether the local values are those of a new object: no offset, no rotation and a scale of 1.</summary>
    internal bool IsAtOrigin =>
        storedPosition.Equals(Vector3.zero) && storedRotation.Equals(Quaternion.identity) && storedScale.Equals(Vector3.one);

    /// <summary>
    /// Gets a reference to the matrix from local space to world space. This avoids a copy in code that reads thousands of
    /// matrices per frame.
    /// </summary>
    [NoVAzaviz]
    public ref readonly Matrix4x4 World
    {
        get
        {
            UpdateWorldTransform();
            return ref worldMatrix;
        }
    }

    /// <summary>
    /// Raised when the world transform has changed. The event is raised again only after the new world transform has been read.
    /// Listeners must not move objects.
    /// </summary>
    [NoVAzaviz]
    public event Action? Moved;

    public void SetPositionAndRotation(Vector3 position, Quaternion rotation)
    {
        this.position = position;
        this.rotation = rotation;
    }

    /// <summary>Moves the object along its own axes or those of the world.</summary>
    public void Translate(Vector3 translation, Space relativeTo = Space.Self) =>
        position += relativeTo == Space.Self ? rotation * translation : translation;

    /// <summary>Rotates the object by Euler angles in degrees, about its own axes or those of the world.</summary>
    public void Rotate(Vector3 degrees, Space relativeTo = Space.Self)
    {
        var change = Quaternion.Euler(degrees);
        if (relativeTo == Space.Self)
            localRotation = (storedRotation * change).normalized;
        else
            rotation = change * rotation;
    }

    /// <summary>
    /// Rotates the object so that its +z axis points to a position in world space and it stays upright. Does nothing if the
    /// object is at that position.
    /// </summary>
    public void LookAt(Vector3 point) => LookAt(point, Vector3.up);

    public void LookAt(Vector3 point, Vector3 up)
    {
        if (point != position)
            rotation = Quaternion.LookRotation(point - position, up);
    }

    /// <summary>Converts a position from the object's local space to world space.</summary>
    public Vector3 TransformPoint(Vector3 point) => World.MultiplyPoint3x4(point);

    /// <summary>Converts a position from world space to the object's local space.</summary>
    public Vector3 InverseTransformPoint(Vector3 point) => worldToLocalMatrix.MultiplyPoint3x4(point);

    /// <summary>Converts a direction from the object's local space to world space. Its length does not change.</summary>
    public Vector3 TransformDirection(Vector3 direction) => rotation * direction;

    /// <summary>Converts a direction from world space to the object's local space. Its length does not change.</summary>
    public Vector3 InverseTransformDirection(Vector3 direction) => Quaternion.Inverse(rotation) * direction;

    void IStoreHooks.BeforeStoring() { }

    void IStoreHooks.AfterLoading() => localRotation = storedRotation;

    void MarkChanged()
    {
        if (isOutdated)
            return;
        isOutdated = true;
        Version++;
        Moved?.Invoke();
        foreach (var child in CollectionsMarshal.AsSpan(children))
            child.MarkChanged();
    }

    void UpdateWorldTransform()
    {
        if (!isOutdated)
            return;
        worldMatrix = Matrix4x4.TRS(storedPosition, storedRotation, storedScale);
        worldRotation = storedRotation;
        scaleSigns = new(storedScale.x < 0f ? -1f : 1f, storedScale.y < 0f ? -1f : 1f, storedScale.z < 0f ? -1f : 1f);
        if (parentTransform is not null)
        {
            worldMatrix = parentTransform.World * worldMatrix;
            worldRotation = parentTransform.worldRotation * parentTransform.MirrorRotation(storedRotation);
            scaleSigns = Vector3.Scale(parentTransform.scaleSigns, scaleSigns);
        }
        isOutdated = false;
    }

    /// <summary>
    /// Converts a local rotation to world space, or a world rotation to local space, if this transform mirrors: mirroring
    /// reverses rotations.
    /// </summary>
    Quaternion MirrorRotation(Quaternion original) =>
        new(
            original.x * scaleSigns.y * scaleSigns.z,
            original.y * scaleSigns.z * scaleSigns.x,
            original.z * scaleSigns.x * scaleSigns.y,
            original.w
        );

    /// <summary>Returns the scale of a matrix without the rotation. The sign of each axis is kept.</summary>
    static Vector3 GetScale(in Matrix4x4 matrix, Quaternion rotation)
    {
        var inverse = Quaternion.Inverse(rotation);
        return new(
            (inverse * (Vector3)matrix.GetColumn(0)).x,
            (inverse * (Vector3)matrix.GetColumn(1)).y,
            (inverse * (Vector3)matrix.GetColumn(2)).z
        );
    }
}

/// <summary>The coordinate system of a movement or rotation.</summary>
[ScriptApi]
public enum Space
{
    World,
    Self,
}
