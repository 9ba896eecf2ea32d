using Engine.Platform;
using Engine.UI;

namespace Engine.Events;

/// <summary>
/// Sends pointer and keyboard events to UI elements. It is created with the first canvas. If a scene contains an event system,
/// that one is used instead.
/// </summary>
[ScriptApi]
public sealed partial class EventSystem : Component
{
    /// <summary>The screen height in pixels to which <see cref="dragThreshold"/> refers.</summary>
    const float ReferenceHeight = 1080f;

    static readonly List<EventSystem> activeSystems = [];
    static EventSystem? lastActive;
    static bool isRegistered;

    readonly EventData keyEventData = new();
    SceneObject? selectedObject;

    /// <summary>
    /// Gets the active event system, or else the last active one, which does not respond while it is disabled. If neither
    /// exists, a new one is created.
    /// </summary>
    public static EventSystem current => Active ?? (lastActive.Exists() ? lastActive : Create());

    /// <summary>Gets the active event system, or null.</summary>
    internal static EventSystem? Active => activeSystems.Count > 0 ? activeSystems[^1] : null;

    /// <summary>
    /// The distance in pixels that a pressed pointer must move to start a drag, on a screen with a height of 1080 pixels.
    /// </summary>
    public float dragThreshold = 12f;

    /// <summary>Gets or sets the object that receives keyboard input. Returns null while this object is inactive.</summary>
    public SceneObject? selected
    {
        get => selectedObject.Exists() && selectedObject.activeInHierarchy ? selectedObject : null;
        set => Select(value);
    }

    /// <summary>
    /// Gets whether a finger or a mouse button is held down on an element that handles presses or drags, such as a slider.
    /// </summary>
    [NoVAzaviz]
    public static bool isControlHeld => Active?.GetComponent<VoskStandaloneInputModule>() is { IsHoldingControl: true };

    /// <summary>Gets the distance that starts a drag, in pixels of the current screen.</summary>
    internal float DragDistance => dragThreshold * Screen.height / ReferenceHeight;

    public override void OnEnable()
    {
        Active?.ReleasePointers();
        activeSystems.Add(this);
        lastActive = this;
    }

    public override void OnDisable()
    {
        ReleasePointers();
        activeSystems.Remove(this);
    }

    public override void Start()
    {
        if (GetComponent<VoskStandaloneInputModule>() is null)
            sceneObject.AddComponent<VoskStandaloneInputModule>();
    }

    /// <summary>Deselects an object if it is selected. The object may already be inactive.</summary>
    internal void Deselect(SceneObject previous)
    {
        if (selectedObject == previous)
            selected = null;
    }

    /// <summary>
    /// Returns whether the mouse is over an object or anything below it, according to the events that were sent.
    /// </summary>
    internal bool IsPointerOver(SceneObject target) =>
        GetComponent<VoskStandaloneInputModule>()?.GetPointer(-1) is { } mouse && mouse.HoveredObjects.Contains(target);

    /// <summary>Sends an event to the selected object. Returns whether a handler has used it.</summary>
    internal bool SendToSelected(EventKind kind, EventData? data = null)
    {
        data ??= keyEventData;
        data.Reset();
        Send(selected, kind, data);
        return data.used;
    }

    /// <summary>Starts to process pointers and keys. Called when there is a canvas.</summary>
    internal static void Register()
    {
        if (isRegistered)
            return;
        isRegistered = true;
        Frame.UIInput.Add(RunFrame);
    }

    static void RunFrame()
    {
        // A press that is not processed belongs to no element.
        IReadOnlyList<ButtonChange> changes = InputEvents.ButtonChanges;
        for (int i = 0; i < changes.Count; i++)
            if (changes[i].IsDown && changes[i].Button < lastPresses.Length)
                lastPresses[changes[i].Button] = default;
        if (
            CanvasUpdates.Canvases.Count > 0
            && current is { isActiveAndEnabled: true } system
            && system.GetComponent<VoskStandaloneInputModule>() is { isActiveAndEnabled: true } input
        )
            input.Process();
    }

    /// <summary>Releases all pointers, because the event system will not receive their next events.</summary>
    void ReleasePointers() => GetComponent<VoskStandaloneInputModule>()?.ReleasePointers();

    static EventSystem Create()
    {
        var systemObject = new SceneObject("EventSystem");
        DontDestroyOnLoad(systemObject);
        systemObject.AddComponent<VoskStandaloneInputModule>();
        return systemObject.AddComponent<EventSystem>();
    }

    void Select(SceneObject? target)
    {
        SceneObject? previous = selectedObject;
        if (previous == target)
            return;
        selectedObject = target;
        Send(previous, EventKind.Deselect, keyEventData);
        // A handler may have selected another object.
        if (selectedObject == target)
            Send(target, EventKind.Select, keyEventData);
    }
}
