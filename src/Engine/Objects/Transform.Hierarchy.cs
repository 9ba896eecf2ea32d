namespace Engine;

// Parents and children.
public partial class Transform
{
    /// <summary>The object that this one stands below; setting it keeps the place in the world.</summary>
    public Transform? parent
    {
        get => above;
        set => SetParent(value);
    }

    /// <summary>The topmost object above this one, or itself.</summary>
    public Transform root => above is null ? this : above.root;

    public int childCount => below.Count;

    /// <summary>The object's place among its parent's children, or among the topmost objects of its scene.</summary>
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
    /// Moves the object below another one, or to the top of its scene. It keeps its place in the world, or else its
    /// local values, which then count relative to the new parent.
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
            throw new ArgumentException($"{parent.name} stands below {name} and cannot be its parent");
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
        // A destroyed parent takes its children along only while they are with it.
        if (sceneObject.IsDestroyed)
            Destruction.AtFrameEnd(sceneObject);
    }

    /// <summary>
    /// What a parent that a script still holds stands for: the transform that has taken its place, and none once the object is gone.
    /// </summary>
    internal static Transform? Present(Transform? held) => held?.sceneObject is { IsApart: false } there ? there.transform : null;

    /// <summary>Moves all children to the top of the scene; they keep their places in the world.</summary>
    public void DetachChildren()
    {
        while (below.Count > 0)
            below[0].SetParent(null);
    }

    /// <summary>True for the transform itself and all below it.</summary>
    public bool IsChildOf(Transform other)
    {
        for (var at = this; at is not null; at = at.above)
            if (at == other)
                return true;
        return false;
    }

    /// <summary>The object below this one at a path such as "arm/hand": names of children, inactive ones too.</summary>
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

    /// <summary>Hangs a transform that stands nowhere below another one, with its local values and without callbacks.</summary>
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
    /// The object has come to stand below another one, or that has become another kind of transform. Kinds that are placed by what
    /// they stand below find their local values here.
    /// </summary>
    protected virtual void OnJoined() { }

    /// <summary>The object, or one above it, has another place among its siblings.</summary>
    protected virtual void OnReordered()
    {
        foreach (Transform child in below)
            child.OnReordered();
    }

    /// <summary>Takes the place of the transform that the object had before.</summary>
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
            // This pose is new and out of date, and so must be those below it.
            child.Changed();
        }
    }

    /// <summary>The end of a destroyed object: its links to what stood above and below it go.</summary>
    internal void ComeApart()
    {
        foreach (Transform child in below)
            child.above = null;
        below = none;
        // A parent that is being taken apart drops all its children at once. One whose turn is still to come must not find this one.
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
            return; // A parent of no size has no room for any place: the local values stay.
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

        // What is flat only because its parent is comes back with that.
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
