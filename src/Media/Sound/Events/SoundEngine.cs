using System.Globalization;

namespace Engine.Sound;

/// <summary>Executes events and stores the state of the sound engine: scene objects, states, switches and parameters.</summary>
static class SoundEngine
{
    static readonly Dictionary<SceneObject, Emitter> emitters = [];
    static readonly Dictionary<uint, PlayingEvent> playingEvents = [];
    static readonly Dictionary<string, string> states = [];
    static readonly Dictionary<string, float> parameters = [];
    static readonly Dictionary<SoundNode, int> lastFiles = [];
    static readonly List<PlayingEvent> endedEvents = [];
    static uint lastPlayingId;
    static ulong lastEmitterId;

    /// <summary>Raised when a sound starts that is decoded while it is played. The argument is the ID of its file.</summary>
    public static event Action<string>? StreamOpened;

    public static SceneObject? ListenerObject { get; set; }

    public static Transform? Listener => ListenerObject.Exists() ? ListenerObject.transform : null;

    public static IEnumerable<PlayingEvent> PlayingEvents => playingEvents.Values;

    public static PlayingEvent? Find(uint id) => playingEvents.GetValueOrDefault(id);

    public static Emitter? Find(SceneObject? sceneObject) => sceneObject is null ? null : emitters.GetValueOrDefault(sceneObject);

    public static Emitter? Register(SceneObject? sceneObject)
    {
        if (!sceneObject.Exists())
            return null;
        if (!emitters.TryGetValue(sceneObject, out var emitter))
            emitters[sceneObject] = emitter = new(sceneObject, ++lastEmitterId);
        return emitter;
    }

    /// <summary>Executes the actions of an event. Returns null if no loaded bank contains the event.</summary>
    public static PlayingEvent? Post(
        uint eventId,
        Emitter emitter,
        uint flags,
        AkCallbackManager.EventCallback? callback,
        object? cookie
    )
    {
        if (SoundLibrary.FindEvent(eventId) is not { } soundEvent)
            return null;
        SoundOutput.Start();
        emitter.UpdatePosition();
        var playingEvent = new PlayingEvent(++lastPlayingId, eventId, emitter, flags, callback, cookie);
        foreach (SoundAction action in soundEvent.actions)
            Execute(action, playingEvent);
        playingEvent.RemoveEndedSounds();
        playingEvents[playingEvent.Id] = playingEvent;
        return playingEvent;
    }

    /// <summary>Updates all sounds once per frame and calls the callbacks of events that have ended.</summary>
    public static void Update()
    {
        foreach (var (sceneObject, emitter) in emitters)
        {
            emitter.UpdatePosition();
            if (!sceneObject.Exists() && !HasPlayingEvents(emitter))
                emitters.Remove(sceneObject);
        }
        SoundOutput.Mixer.Dispatch();
        var listener = Listener;
        foreach (PlayingEvent playingEvent in playingEvents.Values)
        {
            playingEvent.Update(listener);
            if (playingEvent.HasEnded)
                endedEvents.Add(playingEvent);
        }
        NotifyEndedEvents();
    }

    /// <summary>Ends all sounds and resets the state of the sound engine.</summary>
    public static void Clear()
    {
        foreach (PlayingEvent playingEvent in playingEvents.Values)
        {
            playingEvent.Sounds.ForEach(sound => sound.Stop(0f));
            endedEvents.Add(playingEvent);
        }
        NotifyEndedEvents();
        emitters.Clear();
        states.Clear();
        parameters.Clear();
        lastFiles.Clear();
        ListenerObject = null;
    }

    public static string GetState(string group) =>
        states.GetValueOrDefault(group) ?? GetDefaultValue(SoundLibrary.FindStateGroup(group));

    public static string GetSwitch(string group, Emitter emitter) =>
        emitter.Switches.GetValueOrDefault(group) ?? GetDefaultValue(SoundLibrary.FindSwitchGroup(group));

    /// <summary>
    /// Sets a state. Returns false if the group does not have the value. Values for unknown groups are stored, because their bank
    /// may be loaded later. The same applies to switches and parameters.
    /// </summary>
    public static bool SetState(string group, string state)
    {
        if (SoundLibrary.FindStateGroup(group)?.values.Contains(state) == false)
            return false;
        string previousState = GetState(group);
        states[group] = state;
        if (previousState != state)
            foreach (PlayingEvent playingEvent in playingEvents.Values)
                playingEvent.Sounds.ForEach(sound => sound.OnStateChanged(group));
        return true;
    }

    public static bool SetSwitch(string group, string value, Emitter emitter)
    {
        if (SoundLibrary.FindSwitchGroup(group)?.values.Contains(value) == false)
            return false;
        emitter.Switches[group] = value;
        return true;
    }

    /// <param name="emitter">The object for which the value is set, or null for all objects without their own value.</param>
    public static bool SetParameter(string name, float value, Emitter? emitter)
    {
        if (!float.IsFinite(value))
            return false;
        (emitter?.Parameters ?? parameters)[name] = value;
        return true;
    }

    /// <summary>Adds the changes that the curves define for the current parameter values to the volume and pitch.</summary>
    public static void Apply(List<SoundCurve> curves, Emitter emitter, ref float decibels, ref float cents)
    {
        foreach (SoundCurve curve in curves)
        {
            if (
                !emitter.Parameters.TryGetValue(curve.parameter, out float value)
                && !parameters.TryGetValue(curve.parameter, out value)
            )
                value = SoundLibrary.FindParameter(curve.parameter)?.initial ?? 0f;
            if (curve.changes == SoundProperty.Volume)
                decibels += curve.Evaluate(value);
            else
                cents += curve.Evaluate(value);
        }
    }

    /// <summary>Returns the file that a sound plays next.</summary>
    public static string SelectNextFile(SoundNode node)
    {
        int count = node.files.Count;
        if (count == 0)
            return "";
        int last = lastFiles.GetValueOrDefault(node, -1);
        // Never select the same file twice in a row, because repetition is noticeable, for example in footsteps.
        int step = node.order == SoundOrder.InTurn || last < 0 || count == 1 ? 1 : System.Random.Shared.Next(1, count);
        int next = node.order == SoundOrder.Random && last < 0 ? System.Random.Shared.Next(count) : (last + step) % count;
        lastFiles[node] = next;
        return node.files[next];
    }

    public static void RaiseStreamOpened(string file) => StreamOpened?.Invoke(file);

    // A separate method, because a lambda in the loop over all emitters would allocate a closure for each of them in every frame.
    static bool HasPlayingEvents(Emitter emitter) => playingEvents.Values.Any(playingEvent => playingEvent.Emitter == emitter);

    static string GetDefaultValue(SoundGroup? group) => group?.values.FirstOrDefault() ?? "";

    static void NotifyEndedEvents()
    {
        // The callbacks may post new events or end all sounds.
        foreach (PlayingEvent playingEvent in endedEvents)
            playingEvents.Remove(playingEvent.Id);
        PlayingEvent[] events = endedEvents.ToArray();
        endedEvents.Clear();
        foreach (PlayingEvent playingEvent in events)
            playingEvent.NotifyEnd();
    }

    static void Execute(SoundAction action, PlayingEvent playingEvent)
    {
        switch (action.does)
        {
            case SoundActionKind.Play:
                playingEvent.Play(action.name, action.fade);
                break;
            case SoundActionKind.SetState:
                SetState(action.name, action.value);
                // The event is not in the list of playing events yet, so update its own sounds separately.
                playingEvent.Sounds.ForEach(sound => sound.OnStateChanged(action.name));
                break;
            case SoundActionKind.SetSwitch:
                SetSwitch(action.name, action.value, playingEvent.Emitter);
                break;
            case SoundActionKind.SetParameter:
                SetParameter(action.name, float.Parse(action.value, CultureInfo.InvariantCulture), playingEvent.Emitter);
                break;
            default:
                foreach (var other in playingEvents.Values.Where(other => other.Emitter == playingEvent.Emitter))
                foreach (var sound in other.Sounds.Where(sound => action.name == "" || sound.Name == action.name))
                    Execute(action.does, sound, action.fade);
                break;
        }
    }

    static void Execute(SoundActionKind kind, PlayingSound sound, float seconds)
    {
        if (kind == SoundActionKind.Stop)
            sound.Stop(seconds);
        else if (kind == SoundActionKind.Pause)
            sound.Pause(seconds);
        else
            sound.Resume(seconds);
    }
}
