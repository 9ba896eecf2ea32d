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
            for (int index = 0; index < samples.Length; index++)
                samples[index] = (short)(8000 * Math.Sin(index * (100 + 10 * i) * 2.0 * Math.PI / SourceRate));
            Voice voice = mixer.AllocateVoice(this)!;
            voice.Pitch = 0.8f + 0.006f * i;
            (voice.Left, voice.Right) = (i / 64f * 0.05f, (1f - i / 64f) * 0.05f);
            var wave = new StoredWave(MemoryMarshal.AsBytes<short>(samples).ToArray(), 1, SourceRate, samples.Length, false);
            mixer.Send(new(OrderKind.Start, voice, Source: wave.Open(loops: true)));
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
sealed class SoundLatency : Benchmark, IVoiceOwner
{
    const int Seconds = 30;

    public override void Run()
    {
        string file = Path.GetTempFileName();
        SDL_SetHint(SDL_HINT_AUDIO_DRIVER, "disk");
        SDL_SetHint(SDL_HINT_AUDIO_DISK_OUTPUT_FILE, file);
        MainThread.Claim();
        SoundOutput.Start();
        var samples = new short[Mixer.Rate];
        Array.Fill(samples, (short)8000);
        var wave = new StoredWave(MemoryMarshal.AsBytes<short>(samples).ToArray(), 1, Mixer.Rate, samples.Length, false);

        // During the start, the output buffers more audio than later.
        Thread.Sleep(TimeSpan.FromSeconds(Seconds));
        long initialLength = new FileInfo(file).Length;
        SoundOutput.Mixer.Send(new(OrderKind.Start, SoundOutput.Mixer.AllocateVoice(this)!, Source: wave.Open(loops: true)));
        using var done = new CancellationTokenSource();
        Task[] work = Enumerable
            .Range(0, Environment.ProcessorCount)
            .Select(_ => Task.Run(() => KeepCoreBusy(done.Token)))
            .ToArray();
        Thread.Sleep(TimeSpan.FromSeconds(Seconds));
        done.Cancel();
        Task.WaitAll(work);

        using FileStream output = File.Open(file, FileMode.Open, FileAccess.Read, FileShare.ReadWrite);
        var bytes = new byte[output.Length];
        output.ReadExactly(bytes);
        var played = MemoryMarshal.Cast<byte, float>(bytes)[(int)(initialLength / sizeof(float))..];
        int firstSample = played.IndexOfAnyExcept(0f);
        Report("latency of a sound", firstSample / 2 * 1000.0 / Mixer.Rate, "ms", 60);
        int missingSamples = played[firstSample..].Count(0f);
        Report($"gaps in {Seconds} s while all cores are busy", missingSamples / 2 * 1000.0 / Mixer.Rate, "ms", 0);
        File.Delete(file);
    }

    static void KeepCoreBusy(CancellationToken cancellation)
    {
        double sum = 0.0;
        for (int i = 0; !cancellation.IsCancellationRequested; i++)
            sum += Math.Sqrt(i);
        GC.KeepAlive(sum);
    }

    void IVoiceOwner.OnVoiceStarted(Voice voice) { }

    void IVoiceOwner.OnVoiceEnded(Voice voice) { }
}
