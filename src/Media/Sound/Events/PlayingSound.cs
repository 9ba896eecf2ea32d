namespace Engine.Sound;

/// <summary>
/// A sound that an event has started, with the voices that play it. There are several voices while one piece of music changes to
/// another. The sound follows the states that select it.
/// </summary>
sealed class PlayingSound(PlayingEvent playing, string name, float fade) : IVoiceOwner
{
    /// <summary>The maximum number of sounds that refer to each other.</summary>
    const int Deepest = 8;

    readonly List<Part> parts = [];

    /// <summary>The state groups that have influenced the selection of the current sound.</summary>
    readonly HashSet<string> states = [];

    /// <summary>Whether the sound continues to exist while it is silent, until it is stopped.</summary>
    bool stays;

    /// <summary>Whether no further file starts after the one that is already scheduled.</summary>
    bool isLastRound;
    bool isPaused;

    /// <summary>Whether the state was restored before the music changed, so that the current piece continues.</summary>
    bool isBack;
    Part? latest;
    SoundNode? chosen;

    public string Name => name;

    public bool IsStopping { get; private set; }

    /// <summary>Gets whether the sound does not end automatically, at least while it is paused.</summary>
    public bool IsEndless => stays || isPaused || parts.Exists(part => part.Nodes[^1].loops);

    public bool HasEnded => parts.Count == 0 && (IsStopping || !stays);

    public void Start()
    {
        if (Choose() is not { } choice)
            return;
        chosen = choice.Nodes[^1];
        if (AddPart(choice) is { } part)
            Begin(part, OrderKind.Start, null, fade);
    }

    /// <summary>Selects the sound again after a state has changed. Music changes at the next bar of the current piece.</summary>
    public void OnStateChanged(string group)
    {
        if (IsStopping || !states.Contains(group))
            return;
        var choice = Choose();
        var next = choice?.Nodes[^1];
        if (next == chosen)
            return;
        float fadeOut = chosen?.fade ?? 0f;
        chosen = next;
        isBack = latest is { } heard && heard.Nodes[^1] == next && parts[^1] != heard;
        if (isBack)
            SoundOutput.Mixer.Tell(new(OrderKind.Stay, latest!.Voice));
        else
            ChangeOnBar(choice, fadeOut);
    }

    void ChangeOnBar((SoundNode[] Nodes, PackedBank Bank)? choice, float fadeOut)
    {
        var leader = latest;
        if (choice is { } found && AddPart(found) is { } part)
            Begin(part, leader is null ? OrderKind.Start : OrderKind.StartOnBar, leader?.Voice, fadeOut);
        else if (leader is not null)
            SoundOutput.Mixer.Tell(new(OrderKind.EndOnBar, leader.Voice, fadeOut));
    }

    public void Stop(float seconds, AkCurveInterpolation curve = AkCurveInterpolation.AkCurveInterpolation_Linear)
    {
        IsStopping = true;
        Tell(OrderKind.Stop, seconds, curve);
    }

    public void Pause(float seconds, AkCurveInterpolation curve = AkCurveInterpolation.AkCurveInterpolation_Linear)
    {
        isPaused = true;
        Tell(OrderKind.Pause, seconds, curve);
    }

    public void Resume(float seconds, AkCurveInterpolation curve = AkCurveInterpolation.AkCurveInterpolation_Linear)
    {
        isPaused = false;
        Tell(OrderKind.Resume, seconds, curve);
    }

    /// <summary>Ends the repetition: a looping sound plays until its end.</summary>
    public void Break()
    {
        (stays, isLastRound) = (false, true);
        Tell(OrderKind.StopLooping, 0f, default);
    }

    /// <summary>Jumps to another position, which is calculated from the length of the sound.</summary>
    public void Seek(Func<StoredWave, double> seconds)
    {
        if (latest is not { } part)
            return;
        StoredWave wave = part.Wave;
        long frame = Math.Clamp((long)(seconds(wave) * wave.Rate), 0, wave.Frames - 1);
        SoundOutput.Mixer.Tell(
            new(OrderKind.Jump, part.Voice, Source: wave.IsCompressed ? wave.Open(part.Loops, frame) : null, At: frame)
        );
    }

    /// <summary>Updates the volume and pitch of the voices.</summary>
    public void Update(Transform? listener)
    {
        foreach (Part part in parts)
            part.Update(playing.Emitter, listener);
    }

    public void OnVoiceStarted(Voice voice)
    {
        latest = parts.Find(part => part.Voice == voice);
        // The current piece had already ended when the mixer received the order to keep it.
        if (isBack)
            ChangeOnBar(Choose(), latest!.Nodes[^1].fade);
        isBack = false;
        Continue();
    }

    public void OnVoiceEnded(Voice voice)
    {
        isBack = false;
        int place = parts.FindIndex(part => part.Voice == voice);
        parts.RemoveAt(place);
        // The next voice may already be playing, although its notification has not arrived yet.
        if (latest?.Voice == voice)
            latest = place < parts.Count ? parts[^1] : null;
        playing.Look();
    }

    void Tell(OrderKind kind, float seconds, AkCurveInterpolation curve)
    {
        foreach (Part part in parts)
            SoundOutput.Mixer.Tell(new(kind, part.Voice, seconds, Curve: curve));
    }

    void Begin(Part part, OrderKind kind, Voice? leader, float seconds)
    {
        part.Update(playing.Emitter, SoundEngine.Listener);
        double bar = part.Nodes[^1].bar * part.Wave.Rate;
        SoundOutput.Mixer.Tell(new(kind, part.Voice, seconds, leader, part.Wave.Open(part.Loops), 0.0, bar));
        if (kind != OrderKind.Start)
            return;
        latest = part;
        Continue();
    }

    /// <summary>Schedules the next file of a repeating sound with several files.</summary>
    void Continue()
    {
        if (latest is not { Loops: false } part || !part.Nodes[^1].loops || IsStopping || isLastRound)
            return;
        if (AddPart((part.Nodes, part.Bank)) is { } next)
            Begin(next, OrderKind.StartAfter, part.Voice, 0f);
    }

    /// <summary>
    /// Selects the sound with the files to play and returns it together with the sounds that refer to it. Returns null for
    /// silence.
    /// </summary>
    (SoundNode[] Nodes, PackedBank Bank)? Choose()
    {
        states.Clear();
        var nodes = new List<SoundNode>();
        for (string next = name; next != "" && nodes.Count < Deepest; )
        {
            if (SoundLibrary.Sound(next) is not var (node, bank))
            {
                Debug.LogError($"There is no sound \"{next}\" in the loaded banks.");
                return null;
            }
            nodes.Add(node);
            if (node.group == "")
                return ([.. nodes], bank);
            bool isState = SoundLibrary.State(node.group) is not null;
            if (isState)
                states.Add(node.group);
            stays |= isState && node.loops;
            string value = isState ? SoundEngine.StateOf(node.group) : SoundEngine.SwitchOf(node.group, playing.Emitter);
            next = node.choices.Find(choice => choice.value == value)?.sound ?? "";
        }
        return null;
    }

    /// <summary>
    /// Prepares a voice for the next file of a sound. If that is not possible, logs the reason and returns null.
    /// </summary>
    Part? AddPart((SoundNode[] Nodes, PackedBank Bank) choice)
    {
        SoundNode node = choice.Nodes[^1];
        string file = SoundEngine.NextFile(node);
        if (!choice.Bank.Waves.TryGetValue(file, out var wave))
        {
            Debug.LogError($"The sound \"{node.name}\" has no samples.");
            return null;
        }
        if (SoundOutput.Mixer.Take(this) is not { } voice)
        {
            Debug.LogWarning($"The sound \"{node.name}\" is not played, because too many sounds are playing.");
            return null;
        }
        if (wave.IsCompressed)
            SoundEngine.TellOfStream($"{SoundEvent.IdOf(file)}");
        var part = new Part(choice.Nodes, choice.Bank, wave, voice);
        parts.Add(part);
        return part;
    }

    /// <summary>A sound file with the voice that plays it.</summary>
    sealed class Part(SoundNode[] nodes, PackedBank bank, StoredWave wave, Voice voice)
    {
        readonly float volume = nodes.Sum(node => node.volume + Spread(node.volumeSpread));
        readonly float pitch = nodes.Sum(node => node.pitch + Spread(node.pitchSpread));

        public SoundNode[] Nodes => nodes;
        public PackedBank Bank => bank;
        public StoredWave Wave => wave;
        public Voice Voice => voice;

        /// <summary>Gets whether the file itself repeats, because the sound has no other files.</summary>
        public bool Loops => nodes[^1] is { loops: true, files.Count: 1 };

        public void Update(Emitter emitter, Transform? listener)
        {
            SoundNode node = nodes[^1];
            float decibels = volume,
                cents = pitch;
            foreach (SoundNode level in nodes)
                SoundEngine.Apply(level.curves, emitter, ref decibels, ref cents);
            for (var bus = SoundLibrary.Bus(node.bus); bus is not null; bus = SoundLibrary.Bus(bus.parent))
            {
                decibels += bus.volume;
                SoundEngine.Apply(bus.curves, emitter, ref decibels, ref cents);
            }
            var (left, right) = Place.Of(emitter.Position, node.near, node.far, listener);
            float gain = MathF.Pow(10f, decibels / 20f) * emitter.Volume;
            // The panning reduces the volume of the center, which a stereo sound already contains.
            if (wave.Channels == 2)
                gain *= MathF.Sqrt(2f);
            voice.Left = left * gain;
            voice.Right = right * gain;
            voice.Pitch = cents == 0f ? 1f : MathF.Pow(2f, cents / 1200f);
        }

        static float Spread(float most) => most == 0f ? 0f : (System.Random.Shared.NextSingle() * 2f - 1f) * most;
    }
}
