using System.Collections;

namespace Engine;

/// <summary>
/// The base class of components, which define the appearance and behavior of a scene object. Subclasses override the callbacks
/// that they need; the others cost nothing. All callbacks run on the main thread. If the object is active, <see cref="OnCreate"/>
/// and <see cref="OnEnable"/> run inside the call that adds or copies the component; otherwise, they run when the object first
/// becomes active. If a callback throws an exception, the exception is logged and the other callbacks still run.
/// </summary>
[ScriptApi]
public abstract class Component : Object
{
    ComponentState state;

    [NoVAzaviz]
    protected Component() => TypeInfo = ComponentTypeInfo.Get(GetType());

    /// <summary>Gets the object that the component belongs to. The property is not set yet in the constructor.</summary>
    public SceneObject sceneObject { get; internal set; } = null!;

    public Transform transform => sceneObject.transform;

    /// <summary>Gets or sets the name of the component's object.</summary>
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

    /// <summary>Gets or sets whether the component is enabled. It runs while it is enabled and its object is active.</summary>
    [Stored]
    public bool enabled
    {
        get;
        set
        {
            field = value;
            if (sceneObject is not null)
                UpdateRunningState();
        }
    } = true;

    /// <summary>Gets whether the component runs: it exists, is enabled, and its object is active.</summary>
    public bool isActiveAndEnabled => HasState(ComponentState.Running) && !IsDestroyed;

    internal ComponentTypeInfo TypeInfo { get; }

    /// <summary>Called once before all other callbacks.</summary>
    [NoVAzaviz]
    public virtual void OnCreate() { }

    /// <summary>Called each time the component starts to run.</summary>
    [NoVAzaviz]
    public virtual void OnEnable() { }

    /// <summary>Called once, before the first update of the component.</summary>
    [NoVAzaviz]
    public virtual void Start() { }

    /// <summary>Called every frame.</summary>
    [NoVAzaviz]
    public virtual void Update() { }

    /// <summary>Called in every fixed step of game time, which can happen several times per frame or not at all.</summary>
    [NoVAzaviz]
    public virtual void FixedUpdate() { }

    /// <summary>Called every frame after all updates, routines, tweens and animations.</summary>
    [NoVAzaviz]
    public virtual void LateUpdate() { }

    /// <summary>Called each time the component stops running.</summary>
    [NoVAzaviz]
    public virtual void OnDisable() { }

    /// <summary>Called once as the last callback. Components whose <see cref="OnCreate"/> was not called are skipped.</summary>
    [NoVAzaviz]
    public virtual void OnDestroy() { }

    /// <summary>Called when the parent of the object or of one of its ancestors has changed.</summary>
    [NoVAzaviz]
    public virtual void OnParentChanged() { }

    /// <summary>
    /// Called when the program is paused or resumed. It is paused while its window is minimized, and without
    /// <see cref="Application.runInBackground"/> also while another window has the focus. After the computer has slept, the
    /// method is called with true and then with false.
    /// </summary>
    [NoVAzaviz]
    public virtual void OnApplicationPause(bool isPaused) { }

    /// <summary>Called before the program ends, while all objects still exist.</summary>
    [NoVAzaviz]
    public virtual void OnApplicationQuit() { }

    /// <summary>
    /// Called when the layer of the object is set, even to the same value and even before <see cref="OnCreate"/>.
    /// </summary>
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

    /// <summary>
    /// Starts a method that runs over several frames. The first step runs before the call returns. If the object is inactive,
    /// the method does not start and an error is logged.
    /// </summary>
    public Routine StartRoutine(IEnumerator body) => Routines.Start(this, body, null);

    /// <param name="onDeactivated">
    /// Called if the object is deactivated before the routine has completed, for the benefit of code that waits for its result.
    /// Not called if the object is destroyed or the routine is stopped.
    /// </param>
    /// <inheritdoc cref="StartRoutine(IEnumerator)"/>
    [NoVAzaviz]
    public Routine StartRoutine(IEnumerator body, Action onDeactivated) => Routines.Start(this, body, onDeactivated);

    public void StopAllRoutines() => Routines.StopAll(this);

    internal bool HasState(ComponentState flag) => (state & flag) != 0;

    internal void SetState(ComponentState flag, bool isSet) => state = isSet ? state | flag : state & ~flag;

    /// <summary>Calls <see cref="OnCreate"/> if the object is active and the callback has not run yet.</summary>
    internal void CreateIfActive()
    {
        if (HasState(ComponentState.Created) || IsDestroyed || !sceneObject.activeInHierarchy)
            return;
        SetState(ComponentState.Created, true);
        if (TypeInfo.Overrides(Callback.OnCreate))
            InvokeSafely(static c => c.OnCreate());
    }

    /// <summary>Starts or stops the component according to <see cref="enabled"/> and the state of its object.</summary>
    internal void UpdateRunningState()
    {
        bool isActive = !IsDestroyed && sceneObject.activeInHierarchy;
        if (!isActive && HasState(ComponentState.HasRoutines))
            Routines.StopDeactivated(this);
        bool shouldRun = isActive && enabled && HasState(ComponentState.Created);
        if (shouldRun == HasState(ComponentState.Running))
            return;
        SetState(ComponentState.Running, shouldRun);
        if (shouldRun)
        {
            ComponentCallbacks.Add(this);
            if (TypeInfo.Overrides(Callback.OnEnable))
                InvokeSafely(static c => c.OnEnable());
        }
        else
        {
            ComponentCallbacks.Remove(this);
            if (TypeInfo.Overrides(Callback.OnDisable))
                InvokeSafely(static c => c.OnDisable());
        }
    }

    /// <summary>Calls a callback. Exceptions are logged and not passed on.</summary>
    internal void InvokeSafely(Action<Component> callback)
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

    protected override void DestroyCore()
    {
        UpdateRunningState();
        if (HasState(ComponentState.Created) && TypeInfo.Overrides(Callback.OnDestroy))
            InvokeSafely(static c => c.OnDestroy());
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

    // Whether the list of the respective callback contains the component.
    InStarts = 16,
    InUpdates = 32,
    InFixedUpdates = 64,
    InLateUpdates = 128,
    InPauses = 256,
    InQuits = 512,
}
