namespace Engine.Sound;

/// <summary>
/// A sound that an event has started, with the voices that play it. There are several voices while one piece of music changes
/// to another. If a state selects the piece, the music changes with the state.
/// </summary>
sealed class PlayingSound(PlayingEvent playingEvent, string name, float fade) : IVoiceOwner
{
    /// <summary>The maximum number of sounds in a chain in which each sound selects the next one.</summary>
    const int MaxDepth = 8;

    readonly List<Track> tracks = [];

    /// <summary>The state groups that have influenced the selection of the current sound.</summary>
    readonly HashSet<string> states = [];

    /// <summary>Whether the sound continues to exist while it is silent, until it is stopped.</summary>
    bool isPersistent;

    /// <summary>Whether no further file starts after the one that is already scheduled.</summary>
    bool isLastFile;
    bool isPaused;

    /// <summary>Whether the state was restored before the music changed, so that the current piece continues.</summary>
    bool isChangeCanceled;
    Track? currentTrack;
    SoundNode? selectedSound;

    public string Name => name;

    public bool IsStopping { get; private set; }

    /// <summary>
    /// Gets whether the sound continues until it is stopped, because it repeats, waits for a state or is paused.
    /// </summary>
    public bool IsEndless => isPersistent || isPaused || tracks.Exists(track => track.Nodes[^1].loops);

    public bool HasEnded => tracks.Count == 0 && (IsStopping || !isPersistent);

    public void Start()
    {
        if (SelectSound() is not { } selection)
            return;
        selectedSound = selection.Nodes[^1];
        if (AddTrack(selection) is { } track)
            StartTrack(track, OrderKind.Start, null, fade);
    }

    /// <summary>Selects the sound again after a state has changed. Music changes at the next bar of the current piece.</summary>
    public void OnStateChanged(string group)
    {
        if (IsStopping || !states.Contains(group))
            return;
        var selection = SelectSound();
        var newSound = selection?.Nodes[^1];
        if (newSound == selectedSound)
            return;
        float fadeOut = selectedSound?.fade ?? 0f;
        selectedSound = newSound;
        isChangeCanceled = currentTrack is { } current && current.Nodes[^1] == newSound && tracks[^1] != current;
        if (isChangeCanceled)
            SoundOutput.Mixer.Send(new(OrderKind.Stay, currentTrack!.Voice));
        else
            ChangeOnBar(selection, fadeOut);
    }

    void ChangeOnBar((SoundNode[] Nodes, PackedBank Bank)? selection, float fadeOut)
    {
        var leader = currentTrack;
        if (selection is { } sound && AddTrack(sound) is { } track)
            StartTrack(track, leader is null ? OrderKind.Start : OrderKind.StartOnBar, leader?.Voice, fadeOut);
        else if (leader is not null)
            SoundOutput.Mixer.Send(new(OrderKind.EndOnBar, leader.Voice, fadeOut));
    }

    public void Stop(float seconds, AkCurveInterpolation curve = AkCurveInterpolation.AkCurveInterpolation_Linear)
    {
        IsStopping = true;
        SendToAll(OrderKind.Stop, seconds, curve);
    }

    public void Pause(float seconds, AkCurveInterpolation curve = AkCurveInterpolation.AkCurveInterpolation_Linear)
    {
        isPaused = true;
        SendToAll(OrderKind.Pause, seconds, curve);
    }

    public void Resume(float seconds, AkCurveInterpolation curve = AkCurveInterpolation.AkCurveInterpolation_Linear)
    {
        isPaused = false;
        SendToAll(OrderKind.Resume, seconds, curve);
    }

    /// <summary>Ends the repetition: a looping sound plays until its end.</summary>
    public void Break()
    {
        (isPersistent, isLastFile) = (false, true);
        SendToAll(OrderKind.StopLooping, 0f, default);
    }

    /// <summary>Jumps to another position. The function returns the position in seconds for the current sound file.</summary>
    public void Seek(Func<StoredWave, double> seconds)
    {
        if (currentTrack is not { } track)
            return;
        StoredWave wave = track.Wave;
        long frame = Math.Clamp((long)(seconds(wave) * wave.Rate), 0, wave.Frames - 1);
        SoundOutput.Mixer.Send(
            new(OrderKind.Jump, track.Voice, Source: wave.IsCompressed ? wave.Open(track.Loops, frame) : null, Position: frame)
        );
    }

    /// <summary>Updates the volume and pitch of the voices.</summary>
    public void Update(Transform? listener)
    {
        foreach (Track track in tracks)
            track.Update(playingEvent.Emitter, listener);
    }

    public void OnVoiceStarted(Voice voice)
    {
        currentTrack = tracks.Find(track => track.Voice == voice);
        // The current piece had already ended when the mixer received the order to keep it.
        if (isChangeCanceled)
            ChangeOnBar(SelectSound(), currentTrack!.Nodes[^1].fade);
        isChangeCanceled = false;
        ScheduleNextFile();
    }

    public void OnVoiceEnded(Voice voice)
    {
        isChangeCanceled = false;
        int index = tracks.FindIndex(track => track.Voice == voice);
        tracks.RemoveAt(index);
        // The next voice may already be playing, although its notification has not arrived yet.
        if (currentTrack?.Voice == voice)
            currentTrack = index < tracks.Count ? tracks[^1] : null;
        playingEvent.RemoveEndedSounds();
    }

    void SendToAll(OrderKind kind, float seconds, AkCurveInterpolation curve)
    {
        foreach (Track track in tracks)
            SoundOutput.Mixer.Send(new(kind, track.Voice, seconds, Curve: curve));
    }

    void StartTrack(Track track, OrderKind kind, Voice? leader, float seconds)
    {
        track.Update(playingEvent.Emitter, SoundEngine.Listener);
        double bar = track.Nodes[^1].bar * track.Wave.Rate;
        SoundOutput.Mixer.Send(new(kind, track.Voice, seconds, leader, track.Wave.Open(track.Loops), 0.0, bar));
        if (kind != OrderKind.Start)
            return;
        currentTrack = track;
        ScheduleNextFile();
    }

    /// <summary>Schedules the next file of a repeating sound with several files.</summary>
    void ScheduleNextFile()
    {
        if (currentTrack is not { Loops: false } track || !track.Nodes[^1].loops || IsStopping || isLastFile)
            return;
        if (AddTrack((track.Nodes, track.Bank)) is { } next)
            StartTrack(next, OrderKind.StartAfter, track.Voice, 0f);
    }

    /// <summary>
    /// Follows the selections by states and switches to a sound with files. Returns all sounds on the way, the one with the
    /// files last. Returns null if silence is selected or a sound does not exist.
    /// </summary>
    (SoundNode[] Nodes, PackedBank Bank)? SelectSound()
    {
        states.Clear();
        var nodes = new List<SoundNode>();
        for (string next = name; next != "" && nodes.Count < MaxDepth; )
        {
            if (SoundLibrary.FindSound(next) is not var (node, bank))
            {
                Debug.LogError($"There is no sound \"{next}\" in the loaded banks.");
                return null;
            }
            nodes.Add(node);
            if (node.group == "")
                return ([.. nodes], bank);
            bool isState = SoundLibrary.FindStateGroup(node.group) is not null;
            if (isState)
                states.Add(node.group);
            isPersistent |= isState && node.loops;
            string value = isState ? SoundEngine.GetState(node.group) : SoundEngine.GetSwitch(node.group, playingEvent.Emitter);
            next = node.choices.Find(choice => choice.value == value)?.sound ?? "";
        }
        return null;
    }

    /// <summary>
    /// Prepares a voice for the next file of a sound. If that is not possible, logs the reason and returns null.
    /// </summary>
    Track? AddTrack((SoundNode[] Nodes, PackedBank Bank) selection)
    {
        SoundNode node = selection.Nodes[^1];
        string file = SoundEngine.SelectNextFile(node);
        if (!selection.Bank.Waves.TryGetValue(file, out var wave))
        {
            Debug.LogError($"The sound \"{node.name}\" has no samples.");
            return null;
        }
        if (SoundOutput.Mixer.AllocateVoice(this) is not { } voice)
        {
            Debug.LogWarning($"The sound \"{node.name}\" is not played, because too many sounds are playing.");
            return null;
        }
        if (wave.IsCompressed)
            SoundEngine.RaiseStreamOpened($"{SoundEvent.GetId(file)}");
        var track = new Track(selection.Nodes, selection.Bank, wave, voice);
        tracks.Add(track);
        return track;
    }

    /// <summary>A sound file with the voice that plays it.</summary>
    sealed class Track(SoundNode[] nodes, PackedBank bank, StoredWave wave, Voice voice)
    {
        readonly float volume = nodes.Sum(node => node.volume + GetRandomOffset(node.volumeSpread));
        readonly float pitch = nodes.Sum(node => node.pitch + GetRandomOffset(node.pitchSpread));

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
            foreach (SoundNode ancestor in nodes)
                SoundEngine.Apply(ancestor.curves, emitter, ref decibels, ref cents);
            for (var bus = SoundLibrary.FindBus(node.bus); bus is not null; bus = SoundLibrary.FindBus(bus.parent))
            {
                decibels += bus.volume;
                SoundEngine.Apply(bus.curves, emitter, ref decibels, ref cents);
            }
            var (left, right) = Spatializer.GetGains(emitter.Position, node.near, node.far, listener);
            float gain = MathF.Pow(10f, decibels / 20f) * emitter.Volume;
            // The panning reduces the volume of the center, which a stereo sound already contains.
            if (wave.Channels == 2)
                gain *= MathF.Sqrt(2f);
            voice.Left = left * gain;
            voice.Right = right * gain;
            voice.Pitch = cents == 0f ? 1f : MathF.Pow(2f, cents / 1200f);
        }

        static float GetRandomOffset(float maxOffset) =>
            maxOffset == 0f ? 0f : (System.Random.Shared.NextSingle() * 2f - 1f) * maxOffset;
    }
}
