namespace Engine;

/// <summary>
/// Where a scene object stands: its pose relative to its parent, and its children in order. World values are computed
/// when somebody asks and kept until something above changes. A pose that is out of date has only such poses below it,
/// so a change stops at the first one that it finds.
/// </summary>
public class Transform : Component
{
    readonly List<Transform> children = [];
    Transform? above;
    Matrix4x4 world = Matrix4x4.identity;
    Quaternion worldRotation = Quaternion.identity;
    bool stale = true;
    int version = 1;
    int seen;

    /// <summary>The parent; setting it keeps the place in the world.</summary>
    public Transform? parent
    {
        get => above;
        set => SetParent(value);
    }

    /// <summary>The topmost object above this one, or itself.</summary>
    public Transform root => above is null ? this : above.root;

    public Vector3 localPosition
    {
        get;
        set
        {
            field = value;
            Changed();
        }
    }

    public Quaternion localRotation
    {
        get;
        set
        {
            field = value;
            Changed();
        }
    } = Quaternion.identity;

    public Vector3 localScale
    {
        get;
        set
        {
            field = value;
            Changed();
        }
    } = Vector3.one;

    public Vector3 localEulerAngles
    {
        get => localRotation.eulerAngles;
        set => localRotation = Quaternion.Euler(value);
    }

    public Vector3 position
    {
        get => localToWorldMatrix.GetColumn(3);
        set => localPosition = parent is null ? value : parent.InverseTransformPoint(value);
    }

    public Quaternion rotation
    {
        get
        {
            Refresh();
            return worldRotation;
        }
        set => localRotation = parent is null ? value : (Quaternion.Inverse(parent.rotation) * value).normalized;
    }

    public Vector3 eulerAngles
    {
        get => rotation.eulerAngles;
        set => rotation = Quaternion.Euler(value);
    }

    public Vector3 lossyScale => localToWorldMatrix.lossyScale;

    public Vector3 right => rotation * Vector3.right;

    public Vector3 up => rotation * Vector3.up;

    /// <summary>The direction of +z; setting it turns the object to look that way.</summary>
    public Vector3 forward
    {
        get => rotation * Vector3.forward;
        set => rotation = Quaternion.LookRotation(value);
    }

    public Matrix4x4 localToWorldMatrix
    {
        get
        {
            Refresh();
            return world;
        }
    }

    public Matrix4x4 worldToLocalMatrix => localToWorldMatrix.inverse;

    /// <summary>Set by any change of the place in the world, the parents' changes included; whoever acts on it clears it.</summary>
    public bool hasChanged
    {
        get => version != seen;
        set
        {
            // Only a pose that is up to date hears of the next change.
            Refresh();
            seen = value ? version - 1 : version;
        }
    }

    public int childCount => children.Count;

    public Transform GetChild(int index) => children[index];

    public void SetPositionAndRotation(Vector3 position, Quaternion rotation)
    {
        this.position = position;
        this.rotation = rotation;
    }

    /// <summary>
    /// Moves the object below another one, or to the top of its scene. It keeps its place in the world, or else its
    /// local values, which then count relative to the new parent.
    /// </summary>
    public void SetParent(Transform? parent, bool worldPositionStays = true)
    {
        if (parent == above)
            return;
        if (parent is not null && parent.IsChildOf(this))
            throw new ArgumentException($"{parent.name} is part of {name} and cannot be its parent");
        var (place, turn) = (position, rotation);
        var scene = sceneObject.scene;
        Detach();
        if (parent is null)
            scene?.Add(sceneObject);
        else
            parent.children.Add(this);
        above = parent;
        Changed();
        if (worldPositionStays)
            SetPositionAndRotation(place, turn);
        sceneObject.FollowParent();
    }

    /// <summary>True for the transform itself and all below it.</summary>
    public bool IsChildOf(Transform other) => this == other || (above is not null && above.IsChildOf(other));

    public Vector3 TransformPoint(Vector3 point) => localToWorldMatrix.MultiplyPoint3x4(point);

    public Vector3 InverseTransformPoint(Vector3 point) => worldToLocalMatrix.MultiplyPoint3x4(point);

    /// <summary>Leaves the parent, or the top of the scene.</summary>
    internal void Detach()
    {
        if (above is null)
            sceneObject.scene?.Remove(sceneObject);
        else
            above.children.Remove(this);
        above = null;
    }

    void Changed()
    {
        if (stale)
            return;
        stale = true;
        version++;
        foreach (var child in children)
            child.Changed();
    }

    void Refresh()
    {
        if (!stale)
            return;
        world = Matrix4x4.TRS(localPosition, localRotation, localScale);
        worldRotation = localRotation;
        if (parent is not null)
        {
            world = parent.localToWorldMatrix * world;
            worldRotation = parent.worldRotation * localRotation;
        }
        stale = false;
    }
}
