namespace Engine;

/// <summary>
/// An object in a scene. It has a name, a transform and components that define its appearance and behavior. The object is active
/// if it and all its ancestors are set to active. An object that belongs to no scene, such as a template, is never active and
/// receives no callbacks.
/// </summary>
[ScriptApi]
public sealed partial class SceneObject : Object
{
    readonly List<Component> components = new(2);

    /// <summary>Creates an object at the top level of the active scene.</summary>
    public SceneObject(string name = "New Object", bool active = true)
        : this(name, active, new Transform())
    {
        MainThread.Check();
        Enter(SceneManager.activeScene, this);
    }

    /// <summary>Creates an object that does not belong to a scene yet.</summary>
    internal SceneObject(string name, bool active, Transform transform)
    {
        this.name = name;
        activeSelf = active;
        this.transform = transform;
        transform.sceneObject = this;
        components.Add(transform);
    }

    public Transform transform { get; private set; }

    /// <summary>Gets or sets the tag, an arbitrary string by which objects can be found.</summary>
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

    /// <summary>Gets or sets the layer from 0 to 31. Cameras, lights and raycasts select objects by their layers.</summary>
    public int layer
    {
        get;
        set
        {
            field = value is >= 0 and < 32
                ? value
                : throw new ArgumentOutOfRangeException(nameof(layer), value, "A layer must be from 0 to 31.");
            foreach (Component component in components)
                component.OnLayerChanged();
        }
    }

    /// <summary>Gets the scene that contains the object, or null for a template.</summary>
    public Scene? scene { get; private set; }

    /// <summary>Gets whether the object itself is set to active, regardless of its ancestors.</summary>
    public bool activeSelf { get; private set; }

    /// <summary>Gets whether the object and all its ancestors are set to active.</summary>
    public bool activeInHierarchy { get; private set; }

    /// <summary>
    /// Gets the components in their order, starting with the transform. Destroyed components remain in the list until their
    /// destruction is complete.
    /// </summary>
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
    /// Adds a component. If the object is active, the callbacks OnCreate and OnEnable of the component run before the call
    /// returns. If the type is a transform, it replaces the object's transform, unless that already has the type.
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

    /// <summary>Adds a component with the values of a component of another object.</summary>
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
        // If the component requires another type of transform, that transform is also new.
        transform.CreateWhenActive();
        transform.FollowState();
        added.CreateWhenActive();
        added.FollowState();
    }

    /// <summary>Creates a component and adds it to the object without calling its callbacks.</summary>
    internal Component Attach(Type type)
    {
        if (IsDestroyed)
            throw new InvalidOperationException($"A component cannot be added to {this} because the object has been destroyed.");
        if (type.IsAbstract || !type.IsSubclassOf(typeof(Component)))
            throw new ArgumentException($"{type.Name} is not a component type that can be added to an object.");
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
    /// Moves objects without a parent, and their children, to the top level of a scene and runs the resulting callbacks.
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

    /// <summary>Updates the scene and the active state from the parent, if there is one.</summary>
    internal void FollowParent()
    {
        var changed = Scratch<Component>.Rent();
        var parent = transform.parent?.sceneObject;
        Spread(parent is null ? scene : parent.scene, parent?.activeInHierarchy ?? true, changed);
        RunCallbacks(changed);
    }

    /// <summary>
    /// Runs the callbacks of components whose state has changed. All components are created before the first is enabled, so that
    /// they can use each other in OnEnable.
    /// </summary>
    static void RunCallbacks(List<Component> changed)
    {
        foreach (Component component in changed)
            component.CreateWhenActive();
        foreach (Component component in changed)
            component.FollowState();
        Scratch<Component>.Return(changed);
    }

    /// <summary>
    /// Passes the scene and the active state on to all descendants, as far as they change, and collects the affected components.
    /// </summary>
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

    /// <summary>
    /// Disables all components of the object and its descendants while all of them still exist, then destroys them.
    /// </summary>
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
