using System.Runtime.InteropServices;
using Engine;
using Engine.Sound;
using EngineTests;

namespace MediaTests.Sound;

/// <summary>
/// The base class for tests of audio output. No device plays the sound: tests read as many samples as they need, independent of
/// real time. The listener is at the origin and looks along +z.
/// </summary>
public abstract class SoundTest : EngineTest
{
    protected const int Rate = Mixer.Rate;

    protected readonly SceneObject root;
    readonly List<string> banks = [];

    protected SoundTest()
    {
        SoundOutput.IsManual = true;
        root = new("Sound");
        root.AddComponent<AkInitializer>();
        AkSoundEngine.AddDefaultListener(new("Ears"));
        MixSeconds(0.05);
    }

    public override void Dispose()
    {
        AkSoundEngineController.Terminate();
        // The limiter releases slowly after a loud test.
        MixSeconds(1.0);
        base.Dispose();
    }

    /// <summary>Registers a bank with the given waves.</summary>
    internal void LoadBank(SoundBank bank, params (string Name, StoredWave Wave)[] waves)
    {
        string name = $"Test{banks.Count}";
        banks.Add(name);
        byte[] file = PackedBank.Write(StoredFile.Write(bank), waves.ToDictionary(wave => wave.Name, wave => wave.Wave));
        SoundLibrary.Add(name, PackedBank.Read(name, file));
    }

    /// <summary>Registers a bank with a sound and an event of the same name that plays it.</summary>
    internal void LoadBank(SoundNode node, StoredWave wave, SoundBank? baseBank = null)
    {
        node.files = ["wave"];
        SoundBank bank = baseBank ?? new();
        bank.sounds.Add(node);
        bank.events.Add(PlayEvent(node.name));
        LoadBank(bank, ("wave", wave));
    }

    protected static SoundEvent PlayEvent(string sound) =>
        new() { name = sound, actions = [new() { does = SoundActionKind.Play, name = sound }] };

    protected static uint Post(string name, SceneObject source, List<string>? endEvents = null) =>
        AkSoundEngine.PostEvent(
            SoundEvent.GetId(name),
            source,
            (uint)AkCallbackType.AK_EndOfEvent,
            endEvents is null ? null : (_, type, info) => endEvents.Add($"{name} {type} {((AkEventCallbackInfo)info!).playingID}")
        );

    /// <summary>Creates a tone of 500 Hz, or a constant value, which reveals every discontinuity.</summary>
    internal static StoredWave CreateTone(double seconds, bool isConstant = false, int channels = 1, int rate = Rate)
    {
        var samples = new short[(int)(seconds * rate) * channels];
        int frames = samples.Length / channels;
        for (int i = 0; i < samples.Length; i++)
            samples[i] = isConstant ? (short)16384 : (short)(16384 * Math.Sin(i % frames * 500.0 * 2.0 * Math.PI / rate));
        return new(MemoryMarshal.AsBytes<short>(samples).ToArray(), channels, rate, frames, false);
    }

    /// <summary>Mixes and returns the next samples, and runs a frame of the game for each block.</summary>
    internal static (float[] Left, float[] Right) MixSeconds(double seconds)
    {
        int blocks = (int)Math.Ceiling(seconds * Rate / Mixer.BlockFrames);
        var left = new float[blocks * Mixer.BlockFrames];
        var right = new float[left.Length];
        var block = new float[Mixer.BlockFrames * 2];
        for (int i = 0; i < left.Length; i++)
        {
            int index = i % Mixer.BlockFrames;
            if (index == 0)
            {
                SoundOutput.Mixer.Mix(block);
                Frame.Run(0.0);
            }
            (left[i], right[i]) = (block[2 * index], block[2 * index + 1]);
        }
        return (left, right);
    }

    protected static float MaxAmplitude(ReadOnlySpan<float> samples)
    {
        float maxAmplitude = 0f;
        foreach (float sample in samples)
            maxAmplitude = Math.Max(maxAmplitude, Math.Abs(sample));
        return maxAmplitude;
    }

    /// <summary>Returns the largest difference between adjacent samples. Clicks cause large differences.</summary>
    protected static float MaxDifference(ReadOnlySpan<float> samples)
    {
        float maxDifference = 0f;
        for (int i = 1; i < samples.Length; i++)
            maxDifference = Math.Max(maxDifference, Math.Abs(samples[i] - samples[i - 1]));
        return maxDifference;
    }
}
