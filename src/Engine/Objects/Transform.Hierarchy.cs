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
        get => above;
        set => SetParent(value);
    }

    /// <summary>Gets the topmost ancestor, or the transform itself if it has no parent.</summary>
    public Transform root => above is null ? this : above.root;

    public int childCount => below.Count;

    /// <summary>Gets or sets the index among the children of the parent, or among the root objects of the scene.</summary>
    public int siblingIndex
    {
        get => above is null ? sceneObject.scene?.Roots.IndexOf(sceneObject) ?? 0 : above.below.IndexOf(this);
        set
        {
            if (above is not null)
                Move(above.below, this, value);
            else if (sceneObject.scene is { } scene)
                Move(scene.Roots, sceneObject, value);
            OnReordered();
        }
    }

    internal List<Transform> Children => below;

    public Transform GetChild(int index) => below[index];

    /// <summary>
    /// Changes the parent. Null moves the object to the top level of its scene. The object keeps its position, rotation and size
    /// in world space, or in the space of the parent if <paramref name="worldPositionStays"/> is false.
    /// </summary>
    public void SetParent(Transform? parent, bool worldPositionStays = true)
    {
        parent = Present(parent);
        if (sceneObject.transform != this)
        {
            sceneObject.transform.SetParent(parent, worldPositionStays);
            return;
        }
        if (parent == above || sceneObject.IsApart)
            return;
        MainThread.Check();
        if (parent is not null && parent.IsChildOf(this))
            throw new ArgumentException(
                $"{parent.name} cannot become the parent of {name} because it is one of its descendants."
            );
        var (place, turn) = (World, worldTurn);
        var scene = sceneObject.scene;
        Leave();
        Join(parent);
        if (worldPositionStays)
            PlaceInWorld(place, turn);
        if (parent is null && scene is not null)
            SceneObject.Enter(scene, sceneObject);
        else
            sceneObject.FollowParent();
        TellParentChanged();
        // The object was destroyed together with its previous parent, whose destruction no longer includes it.
        if (sceneObject.IsDestroyed)
            Destruction.AtFrameEnd(sceneObject);
    }

    /// <summary>
    /// Returns the current transform of an object to which a script refers by a transform that has been replaced. Returns null if
    /// the object is destroyed.
    /// </summary>
    internal static Transform? Present(Transform? held) => held?.sceneObject is { IsApart: false } there ? there.transform : null;

    /// <summary>Moves all children to the top level of the scene. They keep their positions in world space.</summary>
    public void DetachChildren()
    {
        while (below.Count > 0)
            below[0].SetParent(null);
    }

    /// <summary>Returns whether the transform is a descendant of another one or the same.</summary>
    public bool IsChildOf(Transform other)
    {
        for (var at = this; at is not null; at = at.above)
            if (at == other)
                return true;
        return false;
    }

    /// <summary>
    /// Returns the descendant at a path of names such as "arm/hand", or null if there is none. Inactive objects are included.
    /// </summary>
    public Transform? Find(string path)
    {
        var at = this;
        foreach (Range part in path.AsSpan().Split('/'))
        {
            at = at.Child(path.AsSpan(part));
            if (at is null)
                return null;
        }
        return at;
    }

    Transform? Child(ReadOnlySpan<char> name)
    {
        foreach (Transform child in below)
            if (name.SequenceEqual(child.name) && child.Exists())
                return child;
        return null;
    }

    /// <summary>
    /// Makes a transform without a parent the child of another one. It keeps its local values, and no callbacks run.
    /// </summary>
    internal void Join(Transform? parent)
    {
        above = parent;
        if (parent is not null)
        {
            if (parent.below == none)
                parent.below = [];
            parent.below.Add(this);
        }
        OnJoined();
        Changed();
    }

    /// <summary>
    /// Called when the object gets a parent, or when the parent's transform is replaced. Subclasses whose position depends on the
    /// parent calculate their local values here.
    /// </summary>
    protected virtual void OnJoined() { }

    /// <summary>Called when the index of the object or one of its ancestors among its siblings has changed.</summary>
    protected virtual void OnReordered()
    {
        foreach (Transform child in below)
            child.OnReordered();
    }

    /// <summary>Replaces the previous transform of the object. Takes over its values, parent and children.</summary>
    internal void TakePlaceOf(Transform former)
    {
        (localPlace, localTurn, localSize) = (former.localPlace, former.localTurn, former.localSize);
        (above, below) = (former.above, former.below);
        if (above is not null)
            above.below[above.below.IndexOf(former)] = this;
        foreach (Transform child in below)
            child.above = this;
        (former.above, former.below) = (null, none);
        Vector3 place = localPlace;
        OnJoined();
        localPlace = place;
        foreach (Transform child in below)
        {
            child.OnJoined();
            // The new transform is already marked as changed, so the call must be made for each child.
            child.Changed();
        }
    }

    /// <summary>Removes the links of a destroyed object to its parent and children.</summary>
    internal void ComeApart()
    {
        foreach (Transform child in below)
            child.above = null;
        below = none;
        // A parent that is being destroyed clears its list of children itself. Any other parent must not find this object any
        // more.
        if (above is null || !above.sceneObject.IsEnded)
            Leave();
    }

    void Leave()
    {
        if (above is null)
            sceneObject.scene?.Roots.Remove(sceneObject);
        else
            above.below.Remove(this);
        above = null;
    }

    void PlaceInWorld(in Matrix4x4 place, Quaternion turn)
    {
        if (above is null)
        {
            (localPlace, localTurn, localSize) = (place.GetColumn(3), turn, SizeOf(place, turn));
            return;
        }
        if (above.lossyScale.Equals(Vector3.zero))
            return; // With a parent of size 0, no local values can produce the position. Keep the current ones.
        Matrix4x4 local = above.worldToLocalMatrix * place;
        localPlace = local.GetColumn(3);
        localTurn = above.Mirror((Quaternion.Inverse(above.worldTurn) * turn).normalized);
        Vector3 size = SizeOf(local, localTurn),
            before = SizeOf(place, turn);
        localSize = new(
            Kept(size.x, before.x, localSize.x),
            Kept(size.y, before.y, localSize.y),
            Kept(size.z, before.z, localSize.z)
        );

        // Keeps the local scale if the size is only 0 because the parent has no size. The object is then visible again when the
        // parent grows.
        static float Kept(float size, float before, float own) => size == 0f && before != 0f ? own : size;
    }

    void TellParentChanged()
    {
        var components = sceneObject.Components;
        for (int i = 0; i < components.Count; i++)
            if (
                components[i].Kind.Overrides(Callback.OnParentChanged)
                && components[i].HasState(ComponentState.Created)
                && components[i].Exists()
            )
                components[i].Guard(static c => c.OnParentChanged());
        for (int i = 0; i < below.Count; i++)
            below[i].TellParentChanged();
    }

    static void Move<T>(List<T> siblings, T item, int to)
    {
        siblings.Remove(item);
        siblings.Insert(Math.Clamp(to, 0, siblings.Count), item);
    }
}
