namespace Engine;

/// <summary>
/// A thing in a scene: a name, a place (its transform) and the components that make it what it is. It is active while
/// its own switch and those of all above it are on. An object that belongs to no scene, such as a template, is not
/// active and none of its callbacks run.
/// </summary>
public sealed class SceneObject : Object
{
    readonly List<Component> components = [];

    /// <summary>A new object at the top of the active scene.</summary>
    public SceneObject(string name = "New Object", bool active = true)
        : this(name, active, SceneManager.activeScene) { }

    internal SceneObject(string name, bool active, Scene? scene)
    {
        MainThread.Check();
        this.name = name;
        activeSelf = active;
        transform = new Transform { sceneObject = this };
        components.Add(transform);
        if (scene is not null)
            MoveToScene(scene);
    }

    public Transform transform { get; private set; }

    public string tag { get; set; } = "Untagged";

    /// <summary>The layer, 0 to 31, by which cameras, lights and picking choose objects.</summary>
    public int layer { get; set; }

    /// <summary>The scene that the object is in; null for a template.</summary>
    public Scene? scene { get; private set; }

    /// <summary>The object's own switch.</summary>
    public bool activeSelf { get; private set; }

    /// <summary>True when the object's own switch and those of all above it are on.</summary>
    public bool activeInHierarchy { get; private set; }

    public void SetActive(bool active)
    {
        if (activeSelf == active)
            return;
        activeSelf = active;
        FollowParent();
    }

    public bool CompareTag(string tag) => this.tag == tag;

    /// <summary>Adds a component; its creation and enable callbacks have run when the call returns, if the object is active.</summary>
    public Component AddComponent(Type type)
    {
        MainThread.Check();
        var component = Attach(type);
        component.CreateWhenActive();
        component.FollowState();
        return component;
    }

    public T AddComponent<T>()
        where T : Component => (T)AddComponent(typeof(T));

    /// <summary>The first component that is a <paramref name="type"/>: a class, one of its bases, or an interface.</summary>
    public Component? GetComponent(Type type)
    {
        foreach (var component in components)
            if (type.IsInstanceOfType(component) && component.Exists())
                return component;
        return null;
    }

    public T? GetComponent<T>()
        where T : class
    {
        foreach (var component in components)
            if (component is T found && component.Exists())
                return found;
        return null;
    }

    /// <summary>All components of a type on this object and below it, in the order of the hierarchy.</summary>
    public List<T> GetComponentsInChildren<T>(bool includeInactive = false)
        where T : class
    {
        var found = new List<T>();
        Collect(found, includeInactive);
        return found;
    }

    void Collect<T>(List<T> found, bool includeInactive)
        where T : class
    {
        if (!activeInHierarchy && !includeInactive)
            return;
        foreach (var component in components)
            if (component is T match && component.Exists())
                found.Add(match);
        for (int i = 0; i < transform.childCount; i++)
            transform.GetChild(i).sceneObject.Collect(found, includeInactive);
    }

    internal IReadOnlyList<Component> Components => components;

    /// <summary>Makes a component and hangs it on the object without running any callback.</summary>
    internal Component Attach(Type type)
    {
        var component = (Component)Activator.CreateInstance(type)!;
        component.sceneObject = this;
        components.Add(component);
        return component;
    }

    internal void Remove(Component component) => components.Remove(component);

    /// <summary>Puts an object without a parent, and all below it, at the top of a scene.</summary>
    internal void MoveToScene(Scene? target)
    {
        scene?.Remove(this);
        scene = target;
        target?.Add(this);
        FollowParent();
    }

    /// <summary>
    /// Takes over scene and active state from the parent, for all below too, and runs the callbacks that follow: all
    /// creations first, so that a component may use its neighbours when it is enabled.
    /// </summary>
    internal void FollowParent()
    {
        var changed = new List<Component>();
        Spread(changed);
        foreach (var component in changed)
            component.CreateWhenActive();
        foreach (var component in changed)
            component.FollowState();
    }

    void Spread(List<Component> changed)
    {
        var parent = transform.parent?.sceneObject;
        if (parent is not null)
            scene = parent.scene;
        bool active = activeSelf && scene is not null && (parent is null || parent.activeInHierarchy);
        if (active != activeInHierarchy)
        {
            activeInHierarchy = active;
            changed.AddRange(components);
        }
        for (int i = 0; i < transform.childCount; i++)
            transform.GetChild(i).sceneObject.Spread(changed);
    }

    internal override void MarkDestroyed()
    {
        base.MarkDestroyed();
        foreach (var component in components)
            component.MarkDestroyed();
        for (int i = 0; i < transform.childCount; i++)
            transform.GetChild(i).sceneObject.MarkDestroyed();
    }

    internal override void TakeApart()
    {
        MarkDestroyed();
        foreach (var component in components.ToArray())
            component.TakeApart();
        while (transform.childCount > 0)
            transform.GetChild(transform.childCount - 1).sceneObject.TakeApart();
        transform.Detach();
    }
}
