using Engine.Platform;
using Engine.UI;

namespace Engine.Events;

/// <summary>
/// Tells elements what pointers and keys do to them. It makes itself with the first canvas; a scene that brings one of its own is
/// served by that.
/// </summary>
[ScriptApi]
public sealed partial class EventSystem : Component
{
    /// <summary>The height of the screen for which <see cref="dragThreshold"/> is given.</summary>
    const float UsualHeight = 1080f;

    static readonly List<EventSystem> running = [];
    static EventSystem? latest;
    static bool hasStep;

    readonly EventData keyData = new();
    SceneObject? chosen;

    /// <summary>The one at work, or that was last: while that is off, nothing answers.</summary>
    public static EventSystem current => Running ?? (latest.Exists() ? latest : Make());

    /// <summary>The one at work, if there is any.</summary>
    internal static EventSystem? Running => running.Count > 0 ? running[^1] : null;

    /// <summary>How far a pressed pointer moves before that is a drag and no click, on a screen that is 1080 pixels high.</summary>
    public float dragThreshold = 12f;

    /// <summary>The object that keys go to.</summary>
    public SceneObject? selected
    {
        get => chosen.Exists() && chosen.activeInHierarchy ? chosen : null;
        set => Select(value);
    }

    /// <summary>A finger or a button of the mouse holds something that hears of it, as a slider.</summary>
    [NoVAzaviz]
    public static bool isControlHeld => Running?.GetComponent<VoskStandaloneInputModule>() is { HoldsControl: true };

    /// <summary>The way that makes a drag, in pixels of this screen.</summary>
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

    /// <summary>Keys do not go to an object any longer, which may be off already.</summary>
    internal void Deselect(SceneObject former)
    {
        if (chosen == former)
            selected = null;
    }

    /// <summary>The mouse is over the object or something below it, as both know.</summary>
    internal bool IsPointerOver(SceneObject o) =>
        GetComponent<VoskStandaloneInputModule>()?.GetPointer(-1) is { } mouse && mouse.Over.Contains(o);

    /// <summary>Hands an event without any particulars to the selected object. The answer tells whether somebody has used it.</summary>
    internal bool SendToSelected(EventKind kind, EventData? data = null)
    {
        data ??= keyData;
        data.Reset();
        Send(selected, kind, data);
        return data.used;
    }

    /// <summary>There is a canvas, so pointers and keys are listened to from now on.</summary>
    internal static void Begin()
    {
        if (hasStep)
            return;
        hasStep = true;
        Frame.UIInput.Add(RunFrame);
    }

    static void RunFrame()
    {
        // A press that nobody listens to goes to no element.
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

    /// <summary>Of what happens to the pointers it will not hear.</summary>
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
        // Somebody may have selected something else meanwhile.
        if (chosen == wanted)
            Send(wanted, EventKind.Select, keyData);
    }
}
