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
    const float UsualHeight = 1080f;

    static readonly List<EventSystem> running = [];
    static EventSystem? latest;
    static bool hasStep;

    readonly EventData keyData = new();
    SceneObject? chosen;

    /// <summary>Gets the active event system, or the last active one. While that is disabled, the UI does not respond.</summary>
    public static EventSystem current => Running ?? (latest.Exists() ? latest : Make());

    /// <summary>Gets the active event system, or null.</summary>
    internal static EventSystem? Running => running.Count > 0 ? running[^1] : null;

    /// <summary>
    /// The distance in pixels that a pressed pointer must move to start a drag, on a screen with a height of 1080 pixels.
    /// </summary>
    public float dragThreshold = 12f;

    /// <summary>Gets or sets the object that receives keyboard input.</summary>
    public SceneObject? selected
    {
        get => chosen.Exists() && chosen.activeInHierarchy ? chosen : null;
        set => Select(value);
    }

    /// <summary>Gets whether a finger or a mouse button is holding a control that handles it, such as a slider.</summary>
    [NoVAzaviz]
    public static bool isControlHeld => Running?.GetComponent<VoskStandaloneInputModule>() is { HoldsControl: true };

    /// <summary>Gets the distance that starts a drag, in pixels of the current screen.</summary>
    internal float PixelsToDrag => dragThreshold * Screen.height / UsualHeight;

    public override void OnEnable()
    {
        Running?.LetGo();
        running.Add(this);
        latest = this;
    }

    public override void OnDisable()
    {
        LetGo();
        running.Remove(this);
    }

    public override void Start()
    {
        if (GetComponent<VoskStandaloneInputModule>() is null)
            sceneObject.AddComponent<VoskStandaloneInputModule>();
    }

    /// <summary>Deselects an object if it is selected. The object may already be inactive.</summary>
    internal void Deselect(SceneObject former)
    {
        if (chosen == former)
            selected = null;
    }

    /// <summary>
    /// Returns whether the mouse is over an object or anything below it, according to the events that were sent.
    /// </summary>
    internal bool IsPointerOver(SceneObject o) =>
        GetComponent<VoskStandaloneInputModule>()?.GetPointer(-1) is { } mouse && mouse.Over.Contains(o);

    /// <summary>Sends an event to the selected object. Returns whether a handler has used it.</summary>
    internal bool SendToSelected(EventKind kind, EventData? data = null)
    {
        data ??= keyData;
        data.Reset();
        Send(selected, kind, data);
        return data.used;
    }

    /// <summary>Starts to process pointers and keys. Called when there is a canvas.</summary>
    internal static void Begin()
    {
        if (hasStep)
            return;
        hasStep = true;
        Frame.UIInput.Add(RunFrame);
    }

    static void RunFrame()
    {
        // A press that is not processed belongs to no element.
        IReadOnlyList<ButtonChange> changes = InputEvents.ButtonChanges;
        for (int i = 0; i < changes.Count; i++)
            if (changes[i].IsDown && changes[i].Button < presses.Length)
                presses[changes[i].Button] = default;
        if (
            CanvasUpdates.Canvases.Count > 0
            && current is { isActiveAndEnabled: true } system
            && system.GetComponent<VoskStandaloneInputModule>() is { isActiveAndEnabled: true } input
        )
            input.Process();
    }

    /// <summary>Releases all pointers, because the event system will not receive their next events.</summary>
    void LetGo() => GetComponent<VoskStandaloneInputModule>()?.LetGo();

    static EventSystem Make()
    {
        var made = new SceneObject("EventSystem");
        DontDestroyOnLoad(made);
        made.AddComponent<VoskStandaloneInputModule>();
        return made.AddComponent<EventSystem>();
    }

    void Select(SceneObject? wanted)
    {
        SceneObject? former = chosen;
        if (former == wanted)
            return;
        chosen = wanted;
        Send(former, EventKind.Deselect, keyData);
        // A handler may have selected another object.
        if (chosen == wanted)
            Send(wanted, EventKind.Select, keyData);
    }
}
