using System.Runtime.InteropServices;

namespace Engine;

/// <summary>
/// Where a scene object stands: its pose relative to its parent, and its children in order.
/// </summary>
/// <remarks>
/// World values are computed when somebody asks and kept until something above changes. Below a pose that is out of date
/// there are only such poses, so a change stops at the first that it finds: moving an object again and again costs as
/// much as its children once, and whoever reads all matrices computes each one time.
/// </remarks>
[ScriptApi]
public partial class Transform : Component, IStoreHooks
{
    static readonly List<Transform> none = [];

    Transform? above;
    List<Transform> below = none;

    [Stored("position")]
    Vector3 localPlace;

    [Stored("rotation")]
    Quaternion localTurn = Quaternion.identity;

    [Stored("scale")]
    Vector3 localSize = Vector3.one;

    Matrix4x4 world;
    Quaternion worldTurn;

    /// <summary>-1 for each axis that is mirrored in the world, otherwise 1.</summary>
    Vector3 sides;
    bool outOfDate = true;
    int seen = -1;

    /// <summary>Grows whenever the place in the world may have changed, once at most between two readings of it.</summary>
    internal int Version { get; private set; }

    /// <summary>Set by any change of the place in the world, the parents' changes included; whoever acts on it clears it.</summary>
    public bool hasChanged
    {
        get => Version != seen;
        set
        {
            // Only a pose that is up to date hears of the next change.
            BringUpToDate();
            seen = value ? Version - 1 : Version;
        }
    }

    public Vector3 localPosition
    {
        get => localPlace;
        set
        {
            localPlace = value;
            Changed();
        }
    }

    public Quaternion localRotation
    {
        get => localTurn;
        set
        {
            // Any other length would stretch the object, and it grows when something is turned on and on.
            localTurn = MathF.Abs(Quaternion.Dot(value, value) - 1f) < 1e-6f ? value : value.normalized;
            Changed();
        }
    }

    public Vector3 localScale
    {
        get => localSize;
        set
        {
            localSize = value;
            Changed();
        }
    }

    /// <summary>Degrees about z, then x, then y; read back within 0 to 360.</summary>
    public Vector3 localEulerAngles
    {
        get => localTurn.eulerAngles;
        set => localRotation = Quaternion.Euler(value);
    }

    public Vector3 position
    {
        get => World.GetColumn(3);
        set => localPosition = above is null ? value : above.InverseTransformPoint(value);
    }

    public Quaternion rotation
    {
        get
        {
            BringUpToDate();
            return worldTurn;
        }
        set => localRotation = above is null ? value : above.Mirror((Quaternion.Inverse(above.rotation) * value).normalized);
    }

    /// <summary>Degrees about z, then x, then y; read back within 0 to 360.</summary>
    public Vector3 eulerAngles
    {
        get => rotation.eulerAngles;
        set => rotation = Quaternion.Euler(value);
    }

    /// <summary>The size in the world along the object's own axes; not exact where turned parents stretch it askew.</summary>
    public Vector3 lossyScale => SizeOf(World, rotation);

    public Vector3 right => rotation * Vector3.right;

    public Vector3 up => rotation * Vector3.up;

    /// <summary>The direction of +z; setting it turns the object to look that way, upright.</summary>
    public Vector3 forward
    {
        get => rotation * Vector3.forward;
        set => rotation = Quaternion.LookRotation(value);
    }

    public Matrix4x4 localToWorldMatrix => World;

    /// <summary>From the world into the object's own space. Along an axis without size everything lies at 0.</summary>
    public Matrix4x4 worldToLocalMatrix
    {
        get
        {
            Matrix4x4 inverse = World.inverse;
            if (inverse != Matrix4x4.zero)
                return inverse;
            inverse =
                Matrix4x4.Scale(new(OneOver(localSize.x), OneOver(localSize.y), OneOver(localSize.z)))
                * Matrix4x4.Rotate(Quaternion.Inverse(localTurn))
                * Matrix4x4.Translate(-localPlace);
            return above is null ? inverse : inverse * above.worldToLocalMatrix;

            static float OneOver(float size) => size == 0f ? 0f : 1f / size;
        }
    }

    /// <summary>True while the local values are those of a new object.</summary>
    internal bool IsAtOrigin =>
        localPlace.Equals(Vector3.zero) && localTurn.Equals(Quaternion.identity) && localSize.Equals(Vector3.one);

    /// <summary>The local-to-world matrix where it lies, for those who read thousands a frame.</summary>
    [NoVAzaviz]
    public ref readonly Matrix4x4 World
    {
        get
        {
            BringUpToDate();
            return ref world;
        }
    }

    /// <summary>
    /// Raised when the place in the world has changed, once until somebody asks for the new one. Nothing may be moved in it.
    /// </summary>
    [NoVAzaviz]
    public event Action? Moved;

    public void SetPositionAndRotation(Vector3 position, Quaternion rotation)
    {
        this.position = position;
        this.rotation = rotation;
    }

    /// <summary>Moves the object, along its own axes or those of the world.</summary>
    public void Translate(Vector3 way, Space relativeTo = Space.Self) =>
        position += relativeTo == Space.Self ? rotation * way : way;

    /// <summary>Turns the object by Euler angles, about its own axes or those of the world.</summary>
    public void Rotate(Vector3 degrees, Space relativeTo = Space.Self)
    {
        var turn = Quaternion.Euler(degrees);
        if (relativeTo == Space.Self)
            localRotation = (localTurn * turn).normalized;
        else
            rotation = turn * rotation;
    }

    /// <summary>Turns the object to look at a point, upright. Towards its own place there is nowhere to look.</summary>
    public void LookAt(Vector3 point) => LookAt(point, Vector3.up);

    public void LookAt(Vector3 point, Vector3 up)
    {
        if (point != position)
            rotation = Quaternion.LookRotation(point - position, up);
    }

    /// <summary>A point given in the object's own space, in the world.</summary>
    public Vector3 TransformPoint(Vector3 point) => World.MultiplyPoint3x4(point);

    /// <summary>A point in the world, in the object's own space.</summary>
    public Vector3 InverseTransformPoint(Vector3 point) => worldToLocalMatrix.MultiplyPoint3x4(point);

    /// <summary>A direction given in the object's own space, in the world; its length stays.</summary>
    public Vector3 TransformDirection(Vector3 direction) => rotation * direction;

    /// <summary>A direction in the world, in the object's own space; its length stays.</summary>
    public Vector3 InverseTransformDirection(Vector3 direction) => Quaternion.Inverse(rotation) * direction;

    void IStoreHooks.BeforeStoring() { }

    void IStoreHooks.AfterLoading() => localRotation = localTurn;

    void Changed()
    {
        if (outOfDate)
            return;
        outOfDate = true;
        Version++;
        Moved?.Invoke();
        foreach (var child in CollectionsMarshal.AsSpan(below))
            child.Changed();
    }

    void BringUpToDate()
    {
        if (!outOfDate)
            return;
        world = Matrix4x4.TRS(localPlace, localTurn, localSize);
        worldTurn = localTurn;
        sides = new(localSize.x < 0f ? -1f : 1f, localSize.y < 0f ? -1f : 1f, localSize.z < 0f ? -1f : 1f);
        if (above is not null)
        {
            world = above.World * world;
            worldTurn = above.worldTurn * above.Mirror(localTurn);
            sides = Vector3.Scale(above.sides, sides);
        }
        outOfDate = false;
    }

    /// <summary>What a turn below this object looks like from outside, and the other way round: in a mirror, left turns are right turns.</summary>
    Quaternion Mirror(Quaternion turn) =>
        new(turn.x * sides.y * sides.z, turn.y * sides.z * sides.x, turn.z * sides.x * sides.y, turn.w);

    /// <summary>The scale that is left of a matrix when the rotation is taken out; it keeps the sign of each axis.</summary>
    static Vector3 SizeOf(in Matrix4x4 matrix, Quaternion rotation)
    {
        var back = Quaternion.Inverse(rotation);
        return new(
            (back * (Vector3)matrix.GetColumn(0)).x,
            (back * (Vector3)matrix.GetColumn(1)).y,
            (back * (Vector3)matrix.GetColumn(2)).z
        );
    }
}

/// <summary>The axes that a movement or rotation goes by.</summary>
[ScriptApi]
public enum Space
{
    World,
    Self,
}
