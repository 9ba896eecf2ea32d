namespace Engine.Sound;

/// <summary>
/// One sound that an event has begun, with the voices that play it: several while one piece of music goes into the next. It changes
/// with the state that chooses it.
/// </summary>
sealed class PlayingSound(PlayingEvent playing, string name, float fade) : IVoiceOwner
{
    /// <summary>So deep can sounds stand for other sounds.</summary>
    const int Deepest = 8;

    readonly List<Part> parts = [];

    /// <summary>State groups that had a say in what is heard now.</summary>
    readonly HashSet<string> states = [];

    /// <summary>It goes on even while there is nothing to hear, until it is stopped.</summary>
    bool stays;

    /// <summary>No file begins any more but the one that is ready.</summary>
    bool isLastRound;
    bool isPaused;

    /// <summary>The state has come back before another piece has begun: the one that is heard stays.</summary>
    bool isBack;
    Part? latest;
    SoundNode? chosen;

    public string Name => name;

    public bool IsStopping { get; private set; }

    /// <summary>It does not end by itself, or not while it is paused.</summary>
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

    /// <summary>A state has another value. Music begins on the next bar of the one before.</summary>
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

    /// <summary>What repeats itself comes to its end.</summary>
    public void Break()
    {
        (stays, isLastRound) = (false, true);
        Tell(OrderKind.StopLooping, 0f, default);
    }

    /// <summary>Goes to another place, which may depend on how long the sound is.</summary>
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

    /// <summary>Tells the mixer how loud and how high the sound is wanted now.</summary>
    public void Update(Transform? listener)
    {
        foreach (Part part in parts)
            part.Update(playing.Emitter, listener);
    }

    public void OnVoiceStarted(Voice voice)
    {
        latest = parts.Find(part => part.Voice == voice);
        // The one before had just given way when it was told to stay.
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
        // Whoever was to follow may be heard already, which is told a little later.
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

    /// <summary>A sound of several files that repeats itself has the next one ready.</summary>
    void Continue()
    {
        if (latest is not { Loops: false } part || !part.Nodes[^1].loops || IsStopping || isLastRound)
            return;
        if (AddPart((part.Nodes, part.Bank)) is { } next)
            Begin(next, OrderKind.StartAfter, part.Voice, 0f);
    }

    /// <summary>The sound with the files, behind those that stand for it; null for silence.</summary>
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

    /// <summary>A voice for the next file of a sound; null, and a line in the log, when it cannot be heard.</summary>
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
            Debug.LogWarning($"The sound \"{node.name}\" is left out: too many play at once.");
            return null;
        }
        if (wave.IsCompressed)
            SoundEngine.TellOfStream($"{SoundEvent.IdOf(file)}");
        var part = new Part(choice.Nodes, choice.Bank, wave, voice);
        parts.Add(part);
        return part;
    }

    /// <summary>A file of the sound and its voice.</summary>
    sealed class Part(SoundNode[] nodes, PackedBank bank, StoredWave wave, Voice voice)
    {
        readonly float volume = nodes.Sum(node => node.volume + Spread(node.volumeSpread));
        readonly float pitch = nodes.Sum(node => node.pitch + Spread(node.pitchSpread));

        public SoundNode[] Nodes => nodes;
        public PackedBank Bank => bank;
        public StoredWave Wave => wave;
        public Voice Voice => voice;

        /// <summary>The file itself goes from its end to its beginning.</summary>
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
            // A stereo sound has the middle already.
            if (wave.Channels == 2)
                gain *= MathF.Sqrt(2f);
            voice.Left = left * gain;
            voice.Right = right * gain;
            voice.Pitch = cents == 0f ? 1f : MathF.Pow(2f, cents / 1200f);
        }

        static float Spread(float most) => most == 0f ? 0f : (System.Random.Shared.NextSingle() * 2f - 1f) * most;
    }
}
