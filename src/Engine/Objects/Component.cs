using System.Collections;

namespace Engine;

/// <summary>
/// What gives a scene object its looks and behaviour. A subclass overrides the callbacks that it needs; the others cost
/// nothing. They run on the main thread: <see cref="OnCreate"/> and <see cref="OnEnable"/> inside the call that adds or
/// copies the component when its object is active, otherwise when that first becomes active. A fault in one callback is
/// logged and stops only that callback.
/// </summary>
[ScriptApi]
public abstract class Component : Object
{
    ComponentState state;

    [NoVAzaviz]
    protected Component() => Kind = ComponentType.Of(GetType());

    /// <summary>The object that this component belongs to. It is not there yet in the constructor.</summary>
    public SceneObject sceneObject { get; internal set; } = null!;

    public Transform transform => sceneObject.transform;

    /// <summary>A component goes by the name of its object.</summary>
    public override string name
    {
        get => sceneObject?.name ?? "";
        set => sceneObject.name = value;
    }

    public string tag
    {
        get => sceneObject.tag;
        set => sceneObject.tag = value;
    }

    /// <summary>The component's own switch: it runs while this is on and its object is active.</summary>
    [Stored]
    public bool enabled
    {
        get;
        set
        {
            field = value;
            if (sceneObject is not null)
                FollowState();
        }
    } = true;

    /// <summary>True while the component runs: it exists, it is enabled and its object is active.</summary>
    public bool isActiveAndEnabled => HasState(ComponentState.Running) && !IsDestroyed;

    internal ComponentType Kind { get; }

    /// <summary>First of all callbacks, once.</summary>
    [NoVAzaviz]
    public virtual void OnCreate() { }

    /// <summary>Each time the component begins to run.</summary>
    [NoVAzaviz]
    public virtual void OnEnable() { }

    /// <summary>Once, before the component first takes part in a frame.</summary>
    [NoVAzaviz]
    public virtual void Start() { }

    /// <summary>Every frame.</summary>
    [NoVAzaviz]
    public virtual void Update() { }

    /// <summary>Every fixed step of game time: never, once or several times a frame.</summary>
    [NoVAzaviz]
    public virtual void FixedUpdate() { }

    /// <summary>Every frame, after all updates, routines, tweens and animation.</summary>
    [NoVAzaviz]
    public virtual void LateUpdate() { }

    /// <summary>Each time the component ceases to run.</summary>
    [NoVAzaviz]
    public virtual void OnDisable() { }

    /// <summary>Last of all callbacks, once; only for a component that was created.</summary>
    [NoVAzaviz]
    public virtual void OnDestroy() { }

    /// <summary>The object, or one above it, has come under another parent.</summary>
    [NoVAzaviz]
    public virtual void OnParentChanged() { }

    /// <summary>The program is paused (its window minimised, the machine asleep) or goes on.</summary>
    [NoVAzaviz]
    public virtual void OnApplicationPause(bool paused) { }

    /// <summary>The program is about to end; everything is still there.</summary>
    [NoVAzaviz]
    public virtual void OnApplicationQuit() { }

    /// <summary>The object has been put on another layer.</summary>
    protected internal virtual void OnLayerChanged() { }

    /// <inheritdoc cref="SceneObject.GetComponent(System.Type)"/>
    public Component? GetComponent(Type type) => sceneObject.GetComponent(type);

    /// <inheritdoc cref="SceneObject.GetComponent(System.Type)"/>
    public T? GetComponent<T>()
        where T : class => sceneObject.GetComponent<T>();

    /// <inheritdoc cref="SceneObject.GetOrAddComponent{T}"/>
    [NoVAzaviz]
    public T GetOrAddComponent<T>()
        where T : Component => sceneObject.GetOrAddComponent<T>();

    /// <summary>Starts a method that runs over several frames; its first step has run when the call returns.</summary>
    public Routine StartRoutine(IEnumerator body) => Routines.Start(this, body, null);

    /// <param name="switchedOff">
    /// Called when the object is deactivated before the routine has come to its end, for the sake of whoever waits for that. Not when it is
    /// destroyed, nor when the routine is stopped.
    /// </param>
    /// <inheritdoc cref="StartRoutine(IEnumerator)"/>
    [NoVAzaviz]
    public Routine StartRoutine(IEnumerator body, Action switchedOff) => Routines.Start(this, body, switchedOff);

    public void StopAllRoutines() => Routines.StopAll(this);

    internal bool HasState(ComponentState flag) => (state & flag) != 0;

    internal void SetState(ComponentState flag, bool on) => state = on ? state | flag : state & ~flag;

    /// <summary>Runs the creation callback when the object is active and it has not run yet.</summary>
    internal void CreateWhenActive()
    {
        if (HasState(ComponentState.Created) || IsDestroyed || !sceneObject.activeInHierarchy)
            return;
        SetState(ComponentState.Created, true);
        if (Kind.Overrides(Callback.OnCreate))
            Guard(static c => c.OnCreate());
    }

    /// <summary>Begins or ceases to run, as the component's switch and the state of its object ask.</summary>
    internal void FollowState()
    {
        bool active = !IsDestroyed && sceneObject.activeInHierarchy;
        if (!active && HasState(ComponentState.HasRoutines))
            Routines.SwitchOff(this);
        bool run = active && enabled && HasState(ComponentState.Created);
        if (run == HasState(ComponentState.Running))
            return;
        SetState(ComponentState.Running, run);
        if (run)
        {
            Components.Join(this);
            if (Kind.Overrides(Callback.OnEnable))
                Guard(static c => c.OnEnable());
        }
        else
        {
            Components.Leave(this);
            if (Kind.Overrides(Callback.OnDisable))
                Guard(static c => c.OnDisable());
        }
    }

    /// <summary>Runs one callback so that a fault in it is logged and goes no further.</summary>
    internal void Guard(Action<Component> callback)
    {
        try
        {
            callback(this);
        }
        catch (Exception e)
        {
            Debug.LogException(e, this);
        }
    }

    protected override void TakeApart()
    {
        FollowState();
        if (HasState(ComponentState.Created) && Kind.Overrides(Callback.OnDestroy))
            Guard(static c => c.OnDestroy());
        if (sceneObject.Exists())
            sceneObject.Remove(this);
    }
}

[Flags]
enum ComponentState : ushort
{
    Created = 1,
    Running = 2,
    Started = 4,
    HasRoutines = 8,

    // The component stands in the list of the callback.
    InStarts = 16,
    InUpdates = 32,
    InFixedUpdates = 64,
    InLateUpdates = 128,
    InPauses = 256,
    InQuits = 512,
}
