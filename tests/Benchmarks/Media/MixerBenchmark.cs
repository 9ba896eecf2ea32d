using System.Runtime.InteropServices;
using Engine;
using Engine.Sound;
using static SDL.SDL3;

namespace Benchmarks.Media;

/// <summary>
/// Measures the mixing of 64 looping 44.1 kHz sounds with different pitches and positions to 48 kHz stereo. The goal is twice
/// the time of an optimized native library, which needs 0.38 % of a core of the reference machine.
/// </summary>
sealed class MixerBenchmark : Benchmark, IVoiceOwner
{
    const int Voices = 64;
    const int SourceRate = 44100;

    public override void Run()
    {
        var mixer = new Mixer();
        for (int i = 0; i < Voices; i++)
        {
            var samples = new short[SourceRate];
            for (int at = 0; at < samples.Length; at++)
                samples[at] = (short)(8000 * Math.Sin(at * (100 + 10 * i) * 2.0 * Math.PI / SourceRate));
            Voice voice = mixer.Take(this)!;
            voice.Pitch = 0.8f + 0.006f * i;
            (voice.Left, voice.Right) = (i / 64f * 0.05f, (1f - i / 64f) * 0.05f);
            var wave = new StoredWave(MemoryMarshal.AsBytes<short>(samples).ToArray(), 1, SourceRate, samples.Length, false);
            mixer.Tell(new(OrderKind.Start, voice, Source: wave.Open(loops: true)));
        }
        var block = new float[Mixer.BlockFrames * 2];
        var (nanoseconds, bytes) = Measure(() => mixer.Mix(block), callsPerRound: 2000);
        double blockLength = Mixer.BlockFrames * 1e9 / Mixer.Rate;
        Report($"CPU load of {Voices} voices", nanoseconds / blockLength * 100, "% of a core", 0.76);
        Report("    managed memory", bytes, "bytes per block", 0);
    }

    void IVoiceOwner.OnVoiceStarted(Voice voice) { }

    void IVoiceOwner.OnVoiceEnded(Voice voice) { }
}

/// <summary>
/// Measures the latency of a sound from the call to the device, and gaps in the sound while all cores are busy. SDL writes the
/// output to a file, at the rate at which a real device would request the blocks.
/// </summary>
sealed class HeardSound : Benchmark, IVoiceOwner
{
    const int Seconds = 30;

    public override void Run()
    {
        string file = Path.GetTempFileName();
        SDL_SetHint(SDL_HINT_AUDIO_DRIVER, "disk");
        SDL_SetHint(SDL_HINT_AUDIO_DISK_OUTPUT_FILE, file);
        MainThread.Claim();
        SoundOutput.Start();
        var flat = new short[Mixer.Rate];
        Array.Fill(flat, (short)8000);
        var wave = new StoredWave(MemoryMarshal.AsBytes<short>(flat).ToArray(), 1, Mixer.Rate, flat.Length, false);

        // During the start, the output buffers more audio than later.
        Thread.Sleep(TimeSpan.FromSeconds(Seconds));
        long before = new FileInfo(file).Length;
        SoundOutput.Mixer.Tell(new(OrderKind.Start, SoundOutput.Mixer.Take(this)!, Source: wave.Open(loops: true)));
        using var done = new CancellationTokenSource();
        Task[] work = Enumerable.Range(0, Environment.ProcessorCount).Select(_ => Task.Run(() => Work(done.Token))).ToArray();
        Thread.Sleep(TimeSpan.FromSeconds(Seconds));
        done.Cancel();
        Task.WaitAll(work);

        using FileStream written = File.Open(file, FileMode.Open, FileAccess.Read, FileShare.ReadWrite);
        var bytes = new byte[written.Length];
        written.ReadExactly(bytes);
        var heard = MemoryMarshal.Cast<byte, float>(bytes)[(int)(before / sizeof(float))..];
        int begin = heard.IndexOfAnyExcept(0f);
        Report("latency of a sound", begin / 2 * 1000.0 / Mixer.Rate, "ms", 60);
        int missing = heard[begin..].Count(0f);
        Report($"gaps in {Seconds} s while all cores are busy", missing / 2 * 1000.0 / Mixer.Rate, "ms", 0);
        File.Delete(file);
    }

    static void Work(CancellationToken end)
    {
        double sum = 0.0;
        for (int i = 0; !end.IsCancellationRequested; i++)
            sum += Math.Sqrt(i);
        GC.KeepAlive(sum);
    }

    void IVoiceOwner.OnVoiceStarted(Voice voice) { }

    void IVoiceOwner.OnVoiceEnded(Voice voice) { }
}
