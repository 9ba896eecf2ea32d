namespace Engine;

// The parent and the children of a transform.
public partial class Transform
{
    /// <summary>
    /// Gets or sets the parent, or null if there is none. The object keeps its position, rotation and size in world space when
    /// the parent changes.
    /// </summary>
    public Transform? parent
    {
        get => parentTransform;
        set => SetParent(value);
    }

    /// <summary>Gets the topmost ancestor, or the transform itself if it has no parent.</summary>
    public Transform root => parentTransform is null ? this : parentTransform.root;

    public int childCount => children.Count;

    /// <summary>Gets or sets the index among the children of the parent, or among the root objects of the scene.</summary>
    public int siblingIndex
    {
        get =>
            parentTransform is null ? sceneObject.scene?.Roots.IndexOf(sceneObject) ?? 0 : parentTransform.children.IndexOf(this);
        set
        {
            if (parentTransform is not null)
                Move(parentTransform.children, this, value);
            else if (sceneObject.scene is { } scene)
                Move(scene.Roots, sceneObject, value);
            OnReordered();
        }
    }

    internal List<Transform> Children => children;

    public Transform GetChild(int index) => children[index];

    /// <summary>
    /// Changes the parent. Null moves the object to the top level of its scene. The object keeps its position, rotation and size
    /// in world space, or in the space of the parent if <paramref name="worldPositionStays"/> is false.
    /// </summary>
    public void SetParent(Transform? parent, bool worldPositionStays = true)
    {
        parent = GetCurrent(parent);
        if (sceneObject.transform != this)
        {
            sceneObject.transform.SetParent(parent, worldPositionStays);
            return;
        }
        if (parent == parentTransform || sceneObject.IsDestructionComplete)
            return;
        MainThread.Check();
        if (parent is not null && parent.IsChildOf(this))
            throw new ArgumentException(
                $"{parent.name} cannot become the parent of {name} because it is one of its descendants."
            );
        var (matrix, orientation) = (World, worldRotation);
        var scene = sceneObject.scene;
        Detach();
        AttachTo(parent);
        if (worldPositionStays)
            SetWorldTransform(matrix, orientation);
        if (parent is null && scene is not null)
            SceneObject.MoveToScene(scene, sceneObject);
        else
            sceneObject.UpdateFromParent();
        NotifyParentChanged();
        // The object was destroyed together with its previous parent, whose destruction no longer includes it.
        if (sceneObject.IsDestroyed)
            DestructionQueue.Add(sceneObject);
    }

    /// <summary>
    /// Returns the current transform of the object to which a transform belongs. Scripts may still refer to a transform that
    /// has been replaced. Returns null if the destruction of the object is complete.
    /// </summary>
    internal static Transform? GetCurrent(Transform? reference) =>
        reference?.sceneObject is { IsDestructionComplete: false } owner ? owner.transform : null;

    /// <summary>Moves all children to the top level of the scene. They keep their positions in world space.</summary>
    public void DetachChildren()
    {
        while (children.Count > 0)
            children[0].SetParent(null);
    }

    /// <summary>Returns whether the transform is a descendant of another transform, or that transform itself.</summary>
    public bool IsChildOf(Transform other)
    {
        for (var current = this; current is not null; current = current.parentTransform)
            if (current == other)
                return true;
        return false;
    }

    /// <summary>
    /// Returns the descendant at a path of names such as "arm/hand", or null if there is none. Inactive objects are included.
    /// </summary>
    public Transform? Find(string path)
    {
        var current = this;
        foreach (Range range in path.AsSpan().Split('/'))
        {
            current = current.FindChild(path.AsSpan(range));
            if (current is null)
                return null;
        }
        return current;
    }

    Transform? FindChild(ReadOnlySpan<char> name)
    {
        foreach (Transform child in children)
            if (name.SequenceEqual(child.name) && child.Exists())
                return child;
        return null;
    }

    /// <summary>
    /// Makes a transform without a parent the child of another transform. It keeps its local values, and no callbacks run.
    /// </summary>
    internal void AttachTo(Transform? parent)
    {
        parentTransform = parent;
        if (parent is not null)
        {
            if (parent.children == noChildren)
                parent.children = [];
            parent.children.Add(this);
        }
        OnAttached();
        MarkChanged();
    }

    /// <summary>
    /// Called when the parent of the object has changed, or when the transform of the object or its parent has been replaced.
    /// Subclasses whose position depends on the parent calculate their local values here.
    /// </summary>
    protected virtual void OnAttached() { }

    /// <summary>Called when the <see cref="siblingIndex"/> of the object or one of its ancestors has been set.</summary>
    protected virtual void OnReordered()
    {
        foreach (Transform child in children)
            child.OnReordered();
    }

    /// <summary>Replaces the previous transform of the object. Takes over its values, parent and children.</summary>
    internal void Replace(Transform previous)
    {
        (storedPosition, storedRotation, storedScale) = (previous.storedPosition, previous.storedRotation, previous.storedScale);
        (parentTransform, children) = (previous.parentTransform, previous.children);
        if (parentTransform is not null)
            parentTransform.children[parentTransform.children.IndexOf(previous)] = this;
        foreach (Transform child in children)
            child.parentTransform = this;
        (previous.parentTransform, previous.children) = (null, noChildren);
        Vector3 previousPosition = storedPosition;
        OnAttached();
        storedPosition = previousPosition;
        foreach (Transform child in children)
        {
            child.OnAttached();
            // The new transform is already marked as changed, so the call must be made for each child.
            child.MarkChanged();
        }
    }

    /// <summary>Removes the links of a destroyed object to its parent and children.</summary>
    internal void RemoveLinks()
    {
        foreach (Transform child in children)
            child.parentTransform = null;
        children = noChildren;
        // A parent that is being destroyed clears its list of children itself. Any other parent must not find this object any
        // more.
        if (parentTransform is null || !parentTransform.sceneObject.IsDestructionStarted)
            Detach();
    }

    void Detach()
    {
        if (parentTransform is null)
            sceneObject.scene?.Roots.Remove(sceneObject);
        else
            parentTransform.children.Remove(this);
        parentTransform = null;
    }

    void SetWorldTransform(in Matrix4x4 matrix, Quaternion orientation)
    {
        if (parentTransform is null)
        {
            (storedPosition, storedRotation, storedScale) = (matrix.GetColumn(3), orientation, GetScale(matrix, orientation));
            return;
        }
        if (parentTransform.lossyScale.Equals(Vector3.zero))
            return; // With a parent of size 0, no local values can produce the position. Keep the current ones.
        Matrix4x4 local = parentTransform.worldToLocalMatrix * matrix;
        storedPosition = local.GetColumn(3);
        storedRotation = parentTransform.MirrorRotation(
            (Quaternion.Inverse(parentTransform.worldRotation) * orientation).normalized
        );
        Vector3 scale = GetScale(local, storedRotation),
            worldScale = GetScale(matrix, orientation);
        storedScale = new(
            KeepIfUndefined(scale.x, worldScale.x, storedScale.x),
            KeepIfUndefined(scale.y, worldScale.y, storedScale.y),
            KeepIfUndefined(scale.z, worldScale.z, storedScale.z)
        );

        // Keeps the local scale if the size is only 0 because the parent has no size. The object is then visible again when the
        // parent grows.
        static float KeepIfUndefined(float scale, float worldScale, float current) =>
            scale == 0f && worldScale != 0f ? current : scale;
    }

    void NotifyParentChanged()
    {
        var components = sceneObject.Components;
        for (int i = 0; i < components.Count; i++)
            if (
                components[i].TypeInfo.Overrides(Callback.OnParentChanged)
                && components[i].HasState(ComponentState.Created)
                && components[i].Exists()
            )
                components[i].InvokeSafely(static c => c.OnParentChanged());
        for (int i = 0; i < children.Count; i++)
            children[i].NotifyParentChanged();
    }

    static void Move<T>(List<T> siblings, T item, int index)
    {
        siblings.Remove(item);
        siblings.Insert(Math.Clamp(index, 0, siblings.Count), item);
    }
}
