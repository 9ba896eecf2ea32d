using System.Globalization;

namespace Engine.Sound;

/// <summary>Executes events and stores the state of the sound engine: scene objects, states, switches and parameters.</summary>
static class SoundEngine
{
    static readonly Dictionary<SceneObject, Emitter> emitters = [];
    static readonly Dictionary<uint, PlayingEvent> playings = [];
    static readonly Dictionary<string, string> states = [];
    static readonly Dictionary<string, float> parameters = [];
    static readonly Dictionary<SoundNode, int> lastFiles = [];
    static readonly List<PlayingEvent> ended = [];
    static uint lastPlaying;
    static ulong lastEmitter;

    /// <summary>Raised when a sound starts that is decoded while it is played. The argument is the ID of its file.</summary>
    public static event Action<string>? StreamOpened;

    public static SceneObject? ListenerObject { get; set; }

    public static Transform? Listener => ListenerObject.Exists() ? ListenerObject.transform : null;

    public static IEnumerable<PlayingEvent> Playings => playings.Values;

    public static PlayingEvent? Find(uint id) => playings.GetValueOrDefault(id);

    public static Emitter? Find(SceneObject? sceneObject) => sceneObject is null ? null : emitters.GetValueOrDefault(sceneObject);

    public static Emitter? Register(SceneObject? sceneObject)
    {
        if (!sceneObject.Exists())
            return null;
        if (!emitters.TryGetValue(sceneObject, out var emitter))
            emitters[sceneObject] = emitter = new(sceneObject, ++lastEmitter);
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
        if (SoundLibrary.Event(eventId) is not { } what)
            return null;
        SoundOutput.Start();
        emitter.Follow();
        var playing = new PlayingEvent(++lastPlaying, eventId, emitter, flags, callback, cookie);
        foreach (SoundAction action in what.actions)
            Do(action, playing);
        playing.Look();
        playings[playing.Id] = playing;
        return playing;
    }

    /// <summary>Updates all sounds once per frame and calls the callbacks of events that have ended.</summary>
    public static void Update()
    {
        foreach (var (sceneObject, emitter) in emitters)
        {
            emitter.Follow();
            if (!sceneObject.Exists() && !IsHeard(emitter))
                emitters.Remove(sceneObject);
        }
        SoundOutput.Mixer.Dispatch();
        var listener = Listener;
        foreach (PlayingEvent playing in playings.Values)
        {
            playing.Update(listener);
            if (playing.HasEnded)
                ended.Add(playing);
        }
        TellEnds();
    }

    /// <summary>Ends all sounds and resets the state of the sound engine.</summary>
    public static void Clear()
    {
        foreach (PlayingEvent playing in playings.Values)
        {
            playing.Sounds.ForEach(sound => sound.Stop(0f));
            ended.Add(playing);
        }
        TellEnds();
        emitters.Clear();
        states.Clear();
        parameters.Clear();
        lastFiles.Clear();
        ListenerObject = null;
    }

    public static string StateOf(string group) => states.GetValueOrDefault(group) ?? FirstOf(SoundLibrary.State(group));

    public static string SwitchOf(string group, Emitter emitter) =>
        emitter.Switches.GetValueOrDefault(group) ?? FirstOf(SoundLibrary.Switch(group));

    /// <summary>
    /// Sets a state. Returns false if the group does not have the value. Values for unknown groups are stored, because their bank
    /// may be loaded later. The same applies to switches and parameters.
    /// </summary>
    public static bool SetState(string group, string state)
    {
        if (SoundLibrary.State(group)?.values.Contains(state) == false)
            return false;
        string before = StateOf(group);
        states[group] = state;
        if (before != state)
            foreach (PlayingEvent playing in playings.Values)
                playing.Sounds.ForEach(sound => sound.OnStateChanged(group));
        return true;
    }

    public static bool SetSwitch(string group, string value, Emitter emitter)
    {
        if (SoundLibrary.Switch(group)?.values.Contains(value) == false)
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

    /// <summary>Adds the effect of the parameters to the volume and pitch.</summary>
    public static void Apply(List<SoundCurve> curves, Emitter emitter, ref float decibels, ref float cents)
    {
        foreach (SoundCurve curve in curves)
        {
            if (
                !emitter.Parameters.TryGetValue(curve.parameter, out float value)
                && !parameters.TryGetValue(curve.parameter, out value)
            )
                value = SoundLibrary.Parameter(curve.parameter)?.initial ?? 0f;
            if (curve.changes == SoundProperty.Volume)
                decibels += curve.At(value);
            else
                cents += curve.At(value);
        }
    }

    /// <summary>Returns the file that a sound plays next.</summary>
    public static string NextFile(SoundNode node)
    {
        int count = node.files.Count;
        if (count == 0)
            return "";
        int last = lastFiles.GetValueOrDefault(node, -1);
        // Never select the same file twice in a row, because repetition is noticeable, for example in footsteps.
        int way = node.order == SoundOrder.InTurn || last < 0 || count == 1 ? 1 : System.Random.Shared.Next(1, count);
        int next = node.order == SoundOrder.Random && last < 0 ? System.Random.Shared.Next(count) : (last + way) % count;
        lastFiles[node] = next;
        return node.files[next];
    }

    public static void TellOfStream(string file) => StreamOpened?.Invoke(file);

    // A separate method, because a lambda in the loop over all emitters would allocate a closure for each of them in every frame.
    static bool IsHeard(Emitter emitter) => playings.Values.Any(playing => playing.Emitter == emitter);

    static string FirstOf(SoundGroup? group) => group?.values.FirstOrDefault() ?? "";

    static void TellEnds()
    {
        // The callbacks may post new events or end all sounds.
        foreach (PlayingEvent playing in ended)
            playings.Remove(playing.Id);
        PlayingEvent[] told = ended.ToArray();
        ended.Clear();
        foreach (PlayingEvent playing in told)
            playing.TellEnd();
    }

    static void Do(SoundAction action, PlayingEvent playing)
    {
        switch (action.does)
        {
            case SoundActionKind.Play:
                playing.Play(action.name, action.fade);
                break;
            case SoundActionKind.SetState:
                SetState(action.name, action.value);
                // The event is not in the list of playing events yet, so update its own sounds separately.
                playing.Sounds.ForEach(sound => sound.OnStateChanged(action.name));
                break;
            case SoundActionKind.SetSwitch:
                SetSwitch(action.name, action.value, playing.Emitter);
                break;
            case SoundActionKind.SetParameter:
                SetParameter(action.name, float.Parse(action.value, CultureInfo.InvariantCulture), playing.Emitter);
                break;
            default:
                foreach (var other in playings.Values.Where(other => other.Emitter == playing.Emitter))
                foreach (var sound in other.Sounds.Where(sound => action.name == "" || sound.Name == action.name))
                    Do(action.does, sound, action.fade);
                break;
        }
    }

    static void Do(SoundActionKind what, PlayingSound sound, float seconds)
    {
        if (what == SoundActionKind.Stop)
            sound.Stop(seconds);
        else if (what == SoundActionKind.Pause)
            sound.Pause(seconds);
        else
            sound.Resume(seconds);
    }
}
