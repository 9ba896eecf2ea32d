using SDL;
using static SDL.SDL3;

namespace Engine.Sound;

/// <summary>
/// Brings the mix to the sound device. A thread of its own keeps a little more mixed than the device has played, so that a pause of
/// the program is not heard. Without a device it mixes all the same, as quickly as one would play: every sound comes to its end at
/// its time.
/// </summary>
static unsafe class SoundOutput
{
    /// <summary>How many blocks lie ready for the device: 32 ms, and more for as long as the machine is too busy for that.</summary>
    const int FewestAhead = 3;
    const int MostAhead = 12;
    const int BlockBytes = Mixer.BlockFrames * 2 * sizeof(float);

    /// <summary>In nanoseconds.</summary>
    const ulong LongestRest = 200_000_000;

    static readonly Lock starting = new();
    static Thread? thread;

    /// <summary>The open device; 0 while there is none.</summary>
    static volatile nint device;

    public static Mixer Mixer { get; } = new();

    /// <summary>Nobody mixes but who asks for it: for tests, which take the sound and not the time that it lasts.</summary>
    public static bool IsManual { get; set; }

    /// <summary>Seconds from the mixer to the ear, as far as they are known.</summary>
    public static double Delay
    {
        get
        {
            // The limiter keeps a block.
            int queued = device is not 0 and var open ? Math.Max(SDL_GetAudioStreamQueued((SDL_AudioStream*)open), 0) : 0;
            return (queued / (double)BlockBytes + 1.0) * Mixer.BlockFrames / Mixer.Rate;
        }
    }

    /// <summary>Starts the thread when it does not run yet.</summary>
    public static void Start()
    {
        lock (starting)
        {
            if (thread is not null || IsManual)
                return;
            thread = new(Run) { Name = "Mixer", IsBackground = true };
            thread.Start();
            new Thread(WatchDevices) { Name = "Sound devices", IsBackground = true }.Start();
        }
    }

    static void Run()
    {
        SDL_SetCurrentThreadPriority(SDL_ThreadPriority.SDL_THREAD_PRIORITY_TIME_CRITICAL);
        var block = stackalloc float[Mixer.BlockFrames * 2];
        ulong length = (ulong)Mixer.BlockFrames * SDL_NS_PER_SECOND / Mixer.Rate;
        ulong due = SDL_GetTicksNS();
        ulong calmSince = due;
        // The game begins with much work for all cores.
        int ahead = MostAhead;
        int queuedBefore = 0;
        ulong taken = due;
        while (true)
        {
            ulong now = SDL_GetTicksNS();
            nint open = device;
            int queued = open == 0 ? 0 : SDL_GetAudioStreamQueued((SDL_AudioStream*)open);
            if (queued != queuedBefore)
                (queuedBefore, taken) = (queued, now);
            // One that is being unplugged or exchanged takes nothing for a while.
            bool isFull = queued >= ahead * BlockBytes;
            bool isHeard = open != 0 && (!isFull || now - taken < LongestRest);
            if (isHeard ? isFull : now < due)
            {
                SDL_DelayNS(SDL_NS_PER_MS * 2);
                continue;
            }
            if (isHeard && queued < BlockBytes)
                (ahead, calmSince) = (Math.Min(ahead + 4, MostAhead), now);
            else if (ahead > FewestAhead && now - calmSince > 3 * SDL_NS_PER_SECOND)
                (ahead, calmSince) = (ahead - 1, now);
            Mixer.Mix(new(block, Mixer.BlockFrames * 2));
            if (isHeard)
                SDL_PutAudioStreamData((SDL_AudioStream*)open, (nint)block, BlockBytes);
            // After a long pause the time that has passed is not caught up with.
            due = Math.Max(due + length, now - 10 * length);
        }
    }

    /// <summary>
    /// Opens the device as soon as there is one. Later changes of the person's choice are followed by SDL; here it is noticed when
    /// the last device goes and when there is one again.
    /// </summary>
    static void WatchDevices()
    {
        bool told = false;
        while (true)
        {
            bool any = SoundDevice.Exists(forRecording: false);
            if (any != (device != 0))
            {
                if (any)
                    Open();
                else
                    Close();
            }
            if (device == 0 && !told)
            {
                string why = SDL_GetError() is { Length: > 0 } error ? $" ({error})" : "";
                Debug.Log($"There is no sound device{why}; one that is plugged in will be used.");
            }
            told = device == 0;
            Thread.Sleep(1000);
        }
    }

    static void Open()
    {
        SDL_SetHint(SDL_HINT_AUDIO_DEVICE_SAMPLE_FRAMES, Mixer.BlockFrames.ToString());
        var format = new SDL_AudioSpec
        {
            format = SDL_AUDIO_F32,
            channels = 2,
            freq = Mixer.Rate,
        };
        SDL_AudioStream* stream = SDL_OpenAudioDeviceStream(SDL_AUDIO_DEVICE_DEFAULT_PLAYBACK, &format, null, 0);
        if (stream == null)
            return;
        SDL_ResumeAudioStreamDevice(stream);
        device = (nint)stream;
        SoundDevice.name = SDL_GetAudioDeviceName(SDL_GetAudioStreamDevice(stream)) ?? "";
        Debug.Log($"Sound goes to {SoundDevice.name}.");
    }

    static void Close()
    {
        nint open = device;
        device = 0;
        SoundDevice.name = "";
        // The mixer may still be at its last block.
        Thread.Sleep(100);
        SDL_DestroyAudioStream((SDL_AudioStream*)open);
    }
}
