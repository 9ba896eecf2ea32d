using SDL;
using static SDL.SDL3;

namespace Engine.Sound;

/// <summary>
/// Sends the mix to the sound device. A separate thread mixes a few blocks ahead, so that short delays of the application are not
/// audible. Without a device, the thread mixes at the same speed, so that sounds end at the correct time.
/// </summary>
static unsafe class SoundOutput
{
    /// <summary>
    /// The minimum number of blocks that are mixed in advance, which corresponds to 32 ms. On a busy computer, the number
    /// increases to at most <see cref="MaxQueuedBlocks"/>.
    /// </summary>
    const int MinQueuedBlocks = 3;
    const int MaxQueuedBlocks = 12;
    const int BlockBytes = Mixer.BlockFrames * 2 * sizeof(float);

    /// <summary>The time in nanoseconds after which a device that consumes no audio counts as stalled.</summary>
    const ulong StallTimeout = 200_000_000;

    static readonly Lock startGate = new();
    static Thread? thread;

    /// <summary>Held while the device is used or exchanged, so that no thread uses a closed device.</summary>
    static readonly Lock deviceGate = new();

    /// <summary>The open device; null while there is none.</summary>
    static SoundDevice? device;

    public static Mixer Mixer { get; } = new();

    /// <summary>Gets or sets whether the mixer thread is disabled. Tests set this and mix the sound themselves.</summary>
    public static bool IsManual { get; set; }

    /// <summary>
    /// Gets the delay in seconds from the mixer to the device's output, as far as it is known. It includes one block in the
    /// limiter.
    /// </summary>
    public static double Delay => ((QueuedBytes ?? 0) / (double)BlockBytes + 1.0) * Mixer.BlockFrames / Mixer.Rate;

    /// <summary>Gets the number of bytes that the device has not played yet; null without a working device.</summary>
    static int? QueuedBytes
    {
        get
        {
            lock (deviceGate)
                return device?.QueuedBytes;
        }
    }

    /// <summary>Starts the mixer thread if it is not running.</summary>
    public static void Start()
    {
        lock (startGate)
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
        ulong blockDuration = (ulong)Mixer.BlockFrames * SDL_NS_PER_SECOND / Mixer.Rate;
        ulong nextBlockTime = SDL_GetTicksNS();
        ulong stableSince = nextBlockTime;
        // Start with the maximum, because the game uses all cores while it starts.
        int targetBlocks = MaxQueuedBlocks;
        int previousQueued = 0;
        ulong lastConsumption = nextBlockTime;
        while (true)
        {
            ulong now = SDL_GetTicksNS();
            int? deviceQueued = QueuedBytes;
            int queuedBytes = deviceQueued ?? 0;
            if (queuedBytes != previousQueued)
                (previousQueued, lastConsumption) = (queuedBytes, now);
            // A device that is being unplugged or replaced consumes no audio for a while.
            bool isFull = queuedBytes >= targetBlocks * BlockBytes;
            bool isConsuming = deviceQueued is not null && (!isFull || now - lastConsumption < StallTimeout);
            if (isConsuming ? isFull : now < nextBlockTime)
            {
                SDL_DelayNS(SDL_NS_PER_MS * 2);
                continue;
            }
            if (isConsuming && queuedBytes < BlockBytes)
                (targetBlocks, stableSince) = (Math.Min(targetBlocks + 4, MaxQueuedBlocks), now);
            else if (targetBlocks > MinQueuedBlocks && now - stableSince > 3 * SDL_NS_PER_SECOND)
                (targetBlocks, stableSince) = (targetBlocks - 1, now);
            Mixer.Mix(new(block, Mixer.BlockFrames * 2));
            if (isConsuming)
                lock (deviceGate)
                    device?.Write(new(block, BlockBytes));
            // Do not catch up on the missed time after a long delay.
            nextBlockTime = Math.Max(nextBlockTime + blockDuration, now - 10 * blockDuration);
        }
    }

    /// <summary>
    /// Opens the device as soon as there is one, and again after the device or the sound server has disappeared. The system
    /// moves an open stream if the player chooses another device.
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
            if (device is { IsLost: true } lostDevice)
            {
                SetDevice(null);
                lostDevice.Dispose();
            }
            if (device is null)
                SetDevice(SoundDevice.Open(format, isRecording: false));
            string name = device?.ReadName() ?? "";
            if (device is not null && name != SoundDevice.name)
                Debug.Log($"Sound goes to {name}.");
            SoundDevice.name = name;
            if (device is null && !isReported)
            {
                string reason = SDL_GetError() is { Length: > 0 } error ? $" ({error})" : "";
                Debug.Log($"There is no sound device{reason}; one that is plugged in will be used.");
            }
            isReported = device is null;
            Thread.Sleep(1000);
        }
    }

    static void SetDevice(SoundDevice? newDevice)
    {
        lock (deviceGate)
            device = newDevice;
    }
}
