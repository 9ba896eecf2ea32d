namespace Engine;

/// <summary>
/// A thing in a scene: a name, a place (its transform) and the components that make it what it is. It is active while
/// its own switch and those of all above it are on. An object that belongs to no scene, such as a template, is not
/// active, and none of its callbacks run.
/// </summary>
[ScriptApi]
public sealed partial class SceneObject : Object
{
    readonly List<Component> components = new(2);

    /// <summary>A new object at the top of the active scene.</summary>
    public SceneObject(string name = "New Object", bool active = true)
        : this(name, active, new Transform())
    {
        MainThread.Check();
        Enter(SceneManager.activeScene, this);
    }

    /// <summary>An object that belongs to no scene yet.</summary>
    internal SceneObject(string name, bool active, Transform transform)
    {
        this.name = name;
        activeSelf = active;
        this.transform = transform;
        transform.sceneObject = this;
        components.Add(transform);
    }

    public Transform transform { get; private set; }

    /// <summary>A word by which objects are found; any text will do.</summary>
    public string tag
    {
        get;
        set
        {
            if (scene is not null)
                Tags.Change(this, field, value);
            field = value;
        }
    } = Tags.None;

    /// <summary>The layer, 0 to 31, by which cameras, lights and picking choose objects.</summary>
    public int layer
    {
        get;
        set
        {
            field = value is >= 0 and < 32
                ? value
                : throw new ArgumentOutOfRangeException(nameof(layer), value, "layers are 0 to 31");
            foreach (Component component in components)
                component.OnLayerChanged();
        }
    }

    /// <summary>The scene that the object is in; null for a template.</summary>
    public Scene? scene { get; private set; }

    /// <summary>The object's own switch.</summary>
    public bool activeSelf { get; private set; }

    /// <summary>True when the object's own switch and those of all above it are on.</summary>
    public bool activeInHierarchy { get; private set; }

    /// <summary>The components in order, the transform first; a destroyed one stays among them until the frame ends.</summary>
    internal List<Component> Components => components;

    public void SetActive(bool active)
    {
        if (activeSelf == active)
            return;
        MainThread.Check();
        activeSelf = active;
        FollowParent();
    }

    public bool CompareTag(string tag) => this.tag == tag;

    /// <summary>
    /// Adds a component. If the object is active, the component's creation and enable callbacks have run when the call
    /// returns. A kind of transform takes the place of the one that is there, unless that is of this kind already.
    /// </summary>
    public Component AddComponent(Type type)
    {
        MainThread.Check();
        if (type.IsAssignableTo(typeof(Transform)) && type.IsInstanceOfType(transform))
            return transform;
        Component component = Attach(type);
        Begin(component);
        return component;
    }

    public T AddComponent<T>()
        where T : Component => (T)AddComponent(typeof(T));

    /// <summary>Adds a component that is set like one of another object.</summary>
    [NoVAzaviz]
    public T AddCopy<T>(T original)
        where T : Component
    {
        MainThread.Check();
        var copy = (T)Attach(original.GetType());
        Copying.CopyFields(original, copy);
        Begin(copy);
        return copy;
    }

    void Begin(Component added)
    {
        // The kind of transform that it needs may have come with it.
        transform.CreateWhenActive();
        transform.FollowState();
        added.CreateWhenActive();
        added.FollowState();
    }

    /// <summary>Makes a component and hangs it on the object without running any callback.</summary>
    internal Component Attach(Type type)
    {
        if (IsDestroyed)
            throw new InvalidOperationException($"{this} has been destroyed, so nothing can be added to it");
        if (type.IsAbstract || !type.IsSubclassOf(typeof(Component)))
            throw new ArgumentException($"{type.Name} is no component that an object can have");
        var component = (Component)Activator.CreateInstance(type)!;
        if (component.Kind.Transform is { } kind && !kind.IsInstanceOfType(transform))
            Attach(kind);
        component.sceneObject = this;
        if (component is Transform replacement)
        {
            replacement.TakePlaceOf(transform);
            transform.MarkDestroyed();
            components[0] = transform = replacement;
        }
        else
            components.Add(component);
        return component;
    }

    internal void Remove(Component component) => components.Remove(component);

    /// <summary>
    /// Puts objects without a parent, and all below them, at the top of a scene and runs the callbacks that follow.
    /// </summary>
    internal static void Enter(Scene target, params ReadOnlySpan<SceneObject> roots)
    {
        var changed = Scratch<Component>.Rent();
        foreach (SceneObject root in roots)
        {
            root.scene?.Roots.Remove(root);
            target.Roots.Add(root);
            root.Spread(target, activeAbove: true, changed);
        }
        RunCallbacks(changed);
    }

    /// <summary>Takes over scene and active state from the object above, if there is one.</summary>
    internal void FollowParent()
    {
        var changed = Scratch<Component>.Rent();
        var parent = transform.parent?.sceneObject;
        Spread(parent is null ? scene : parent.scene, parent?.activeInHierarchy ?? true, changed);
        RunCallbacks(changed);
    }

    /// <summary>All creations come first, so that a component may use the others when it is enabled.</summary>
    static void RunCallbacks(List<Component> changed)
    {
        foreach (Component component in changed)
            component.CreateWhenActive();
        foreach (Component component in changed)
            component.FollowState();
        Scratch<Component>.Return(changed);
    }

    /// <summary>Hands scene and active state down as far as they change, and notes whose components are concerned.</summary>
    void Spread(Scene? target, bool activeAbove, List<Component> changed)
    {
        bool active = activeSelf && activeAbove && target is not null;
        if (scene == target && activeInHierarchy == active)
            return;
        if (scene != target)
        {
            Tags.Move(this, scene, target);
            scene = target;
        }
        if (activeInHierarchy != active)
        {
            activeInHierarchy = active;
            changed.AddRange(components);
        }
        foreach (Transform child in transform.Children)
            child.sceneObject.Spread(target, active, changed);
    }

    internal override void MarkDestroyed()
    {
        base.MarkDestroyed();
        foreach (Component component in components)
            component.MarkDestroyed();
        foreach (Transform child in transform.Children)
            child.sceneObject.MarkDestroyed();
    }

    /// <summary>All that belongs to the object is disabled first, while everything is still there, then destroyed.</summary>
    protected override void TakeApart()
    {
        var parts = Scratch<Component>.Rent();
        Spread(scene, activeAbove: false, parts);
        foreach (Component component in parts)
            component.FollowState();
        Scratch<Component>.Return(parts);

        for (int i = 0; i < components.Count; i++)
            components[i].Dismantle();
        var below = Scratch<Transform>.Rent();
        below.AddRange(transform.Children);
        foreach (Transform child in below)
            child.sceneObject.Dismantle();
        Scratch<Transform>.Return(below);

        transform.ComeApart();
        Tags.Move(this, scene, null);
        scene = null;
    }
}
