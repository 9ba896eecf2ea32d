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

    /// <summary>Held while the device is used or exchanged, so that no thread uses a closed device.</summary>
    static readonly Lock usingDevice = new();

    /// <summary>The open device; null while there is none.</summary>
    static SoundDevice? device;

    public static Mixer Mixer { get; } = new();

    /// <summary>Nobody mixes but who asks for it: for tests, which take the sound and not the time that it lasts.</summary>
    public static bool IsManual { get; set; }

    /// <summary>Seconds from the mixer to the ear, as far as they are known. The limiter keeps a block.</summary>
    public static double Delay => ((Queued ?? 0) / (double)BlockBytes + 1.0) * Mixer.BlockFrames / Mixer.Rate;

    /// <summary>Gets the number of bytes that the device has not played yet; null without a working device.</summary>
    static int? Queued
    {
        get
        {
            lock (usingDevice)
                return device?.Queued;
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
            int? inDevice = Queued;
            int queued = inDevice ?? 0;
            if (queued != queuedBefore)
                (queuedBefore, taken) = (queued, now);
            // One that is being unplugged or exchanged takes nothing for a while.
            bool isFull = queued >= ahead * BlockBytes;
            bool isHeard = inDevice is not null && (!isFull || now - taken < LongestRest);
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
                lock (usingDevice)
                    device?.Write(new(block, BlockBytes));
            // After a long pause the time that has passed is not caught up with.
            due = Math.Max(due + length, now - 10 * length);
        }
    }

    /// <summary>
    /// Opens the device as soon as there is one, and again after the device or the sound server has disappeared. The system moves an open
    /// stream if the player chooses another device.
    /// </summary>
    static void WatchDevices()
    {
        var format = new SDL_AudioSpec
        {
            format = SDL_AUDIO_F32,
            channels = 2,
            freq = Mixer.Rate,
        };
        bool isReported = false;
        while (true)
        {
            if (device is { IsLost: true } lost)
            {
                Use(null);
                lost.Dispose();
            }
            if (device is null)
                Use(SoundDevice.Open(format, isRecording: false));
            string name = device?.ReadName() ?? "";
            if (device is not null && name != SoundDevice.name)
                Debug.Log($"Sound goes to {name}.");
            SoundDevice.name = name;
            if (device is null && !isReported)
            {
                string why = SDL_GetError() is { Length: > 0 } error ? $" ({error})" : "";
                Debug.Log($"There is no sound device{why}; one that is plugged in will be used.");
            }
            isReported = device is null;
            Thread.Sleep(1000);
        }
    }

    static void Use(SoundDevice? next)
    {
        lock (usingDevice)
            device = next;
    }
}
