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
        MoveToScene(SceneManager.activeScene, this);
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
                Tags.ChangeTag(this, field, value);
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

    /// <summary>Gets the scene that contains the object, or null for templates and destroyed objects.</summary>
    public Scene? scene { get; private set; }

    /// <summary>Gets whether the object itself is set to active, regardless of its ancestors.</summary>
    public bool activeSelf { get; private set; }

    /// <summary>
    /// Gets whether the object is active: it belongs to a scene, and it and all its ancestors are set to active.
    /// </summary>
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
        UpdateFromParent();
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
        InitializeComponent(component);
        return component;
    }

    public T AddComponent<T>()
        where T : Component => (T)AddComponent(typeof(T));

    /// <summary>Adds a component with the values of a component of another object.</summary>
    [NoVAzaviz]
    public T AddComponentCopy<T>(T original)
        where T : Component
    {
        MainThread.Check();
        var copy = (T)Attach(original.GetType());
        ObjectCopier.CopyFields(original, copy);
        InitializeComponent(copy);
        return copy;
    }

    void InitializeComponent(Component component)
    {
        // If the component requires another type of transform, that transform is also new.
        transform.CreateIfActive();
        transform.UpdateRunningState();
        component.CreateIfActive();
        component.UpdateRunningState();
    }

    /// <summary>Creates a component and adds it to the object without calling its callbacks.</summary>
    internal Component Attach(Type type)
    {
        if (IsDestroyed)
            throw new InvalidOperationException($"A component cannot be added to {this} because the object has been destroyed.");
        if (type.IsAbstract || !type.IsSubclassOf(typeof(Component)))
            throw new ArgumentException($"{type.Name} is not a component type that can be added to an object.");
        var component = (Component)Activator.CreateInstance(type)!;
        if (component.TypeInfo.RequiredTransform is { } requiredType && !requiredType.IsInstanceOfType(transform))
            Attach(requiredType);
        component.sceneObject = this;
        if (component is Transform replacement)
        {
            replacement.Replace(transform);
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
    internal static void MoveToScene(Scene target, params ReadOnlySpan<SceneObject> roots)
    {
        var changedComponents = ListPool<Component>.Rent();
        foreach (SceneObject root in roots)
        {
            root.scene?.Roots.Remove(root);
            target.Roots.Add(root);
            root.UpdateHierarchy(target, isParentActive: true, changedComponents);
        }
        RunCallbacks(changedComponents);
    }

    /// <summary>Updates the scene and the active state from the parent, if there is one.</summary>
    internal void UpdateFromParent()
    {
        var changedComponents = ListPool<Component>.Rent();
        var parent = transform.parent?.sceneObject;
        UpdateHierarchy(parent is null ? scene : parent.scene, parent?.activeInHierarchy ?? true, changedComponents);
        RunCallbacks(changedComponents);
    }

    /// <summary>
    /// Runs the callbacks of components whose state has changed. All components are created before the first is enabled, so that
    /// they can use each other in OnEnable.
    /// </summary>
    static void RunCallbacks(List<Component> changedComponents)
    {
        foreach (Component component in changedComponents)
            component.CreateIfActive();
        foreach (Component component in changedComponents)
            component.UpdateRunningState();
        ListPool<Component>.Return(changedComponents);
    }

    /// <summary>
    /// Passes the scene and the active state on to all descendants, as far as they change, and collects the affected components.
    /// </summary>
    void UpdateHierarchy(Scene? target, bool isParentActive, List<Component> changedComponents)
    {
        bool isActive = activeSelf && isParentActive && target is not null;
        if (scene == target && activeInHierarchy == isActive)
            return;
        if (scene != target)
        {
            Tags.ChangeScene(this, scene, target);
            scene = target;
        }
        if (activeInHierarchy != isActive)
        {
            activeInHierarchy = isActive;
            changedComponents.AddRange(components);
        }
        foreach (Transform child in transform.Children)
            child.sceneObject.UpdateHierarchy(target, isActive, changedComponents);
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
    protected override void DestroyCore()
    {
        var activeComponents = ListPool<Component>.Rent();
        UpdateHierarchy(scene, isParentActive: false, activeComponents);
        foreach (Component component in activeComponents)
            component.UpdateRunningState();
        ListPool<Component>.Return(activeComponents);

        for (int i = 0; i < components.Count; i++)
            components[i].CompleteDestruction();
        var children = ListPool<Transform>.Rent();
        children.AddRange(transform.Children);
        foreach (Transform child in children)
            child.sceneObject.CompleteDestruction();
        ListPool<Transform>.Return(children);

        transform.RemoveLinks();
        Tags.ChangeScene(this, scene, null);
        scene = null;
    }
}
