/*
 * Synthesizes each ambient or interface sound as an array of samples and writes it to its own mono
 * WAV file. Write passes one seeded random generator through the noise-based methods, so the order
 * of its calls decides which random values each sound gets. Wind, water and rain end in
 * Instruments.CreateLoop, which shortens them but lets them repeat without a jump.
 */
namespace SampleScene.Sounds;

/// <summary>Creates the sounds of the village, such as water, wind, footsteps and a bell, and the sounds of the UI.</summary>
static class AmbientSounds
{
    public static void Write(string directory)
    {
        var random = new Random(5);
        WriteSound(directory, "Bell", Instruments.CreateBell(311.0, 7.0));
        WriteSound(directory, "Click", Instruments.CreateNoise(0.05, random, _ => 2600.0, t => Math.Exp(-t * 160.0), 0.5));
        for (int i = 1; i <= 4; i++)
        {
            // The factor runs from 0.9 to 1.2, so grass steps are centered on 810 to 1080 Hz and
            // wood steps on 171 to 228 Hz.
            double pitchFactor = 0.8 + 0.1 * i;
            WriteSound(directory, $"StepGrass{i}", CreateFootstep(random, 900.0 * pitchFactor, 26.0, 1.2));
            WriteSound(directory, $"StepWood{i}", CreateFootstep(random, 190.0 * pitchFactor, 34.0, 0.25));
        }
        WriteSound(directory, "Wind", CreateWind(random));
        WriteSound(directory, "Water", CreateWater(random));
        WriteSound(directory, "Rain", CreateRain(random));
        WriteSound(directory, "StoneRaise", CreateStone(random, 60.0, 190.0));
        WriteSound(directory, "StoneFall", CreateStone(random, 190.0, 45.0));
    }

    static void WriteSound(string directory, string name, float[] samples)
    {
        // Recording rounds this duration back to samples.Length, so nothing is cut off. The volume
        // below does not set the loudness of the file, because Recording.Write normalizes the
        // peak.
        var recording = new Recording(samples.Length / (double)Recording.SampleRate);
        recording.Add(0.0, samples, 1.0);
        recording.Write($"{directory}/{name}.wav");
    }

    /// <summary>Synthesizes a footstep: the heel, followed by the rest of the foot.</summary>
    static float[] CreateFootstep(Random random, double frequency, double decay, double width) =>
        Instruments.CreateNoise(
            0.28,
            random,
            t => frequency * (t < 0.07 ? 1.0 : 1.3),
            t =>
                Math.Min(t / 0.003, 1.0) * Math.Exp(-t * decay)
                + (t < 0.07 ? 0.0 : 0.6 * Math.Min((t - 0.07) / 0.01, 1.0) * Math.Exp(-(t - 0.07) * decay)),
            width
        );

    /// <summary>
    /// The sines keep the frequency within 130 to 530 Hz and the volume within 0.2 to 1.0. The
    /// overlap of 2 s leaves a loop of 12 s.
    /// </summary>
    static float[] CreateWind(Random random) =>
        Instruments.CreateLoop(
            Instruments.CreateNoise(
                14.0,
                random,
                t => 330.0 + 140.0 * Math.Sin(t * 0.9) + 60.0 * Math.Sin(t * 2.3),
                t => 0.6 + 0.25 * Math.Sin(t * 0.7 + 1.0) + 0.15 * Math.Sin(t * 1.9),
                0.7
            ),
            2.0
        );

    /// <summary>Synthesizes small waves that break on the shore, with drops between them.</summary>
    static float[] CreateWater(Random random)
    {
        var samples = Instruments.CreateNoise(
            11.0,
            random,
            t => 700.0 + 350.0 * Math.Sin(t * 2.1),
            t => 0.25 + 0.5 * Math.Pow(0.5 + 0.5 * Math.Sin(t * 2.1 + Math.Sin(t * 0.8)), 3.0),
            1.1
        );
        // A drop starts before 10.6 s and lasts 2600 samples, about 0.054 s, so it stays inside
        // the 11 s array. A longer drop or a later limit could index past the end.
        for (double t = 0.1; t < 10.6; t += 0.02 + random.NextDouble() * 0.22)
        {
            double pitch = 500.0 + random.NextDouble() * 1300.0,
                volume = 0.04 + random.NextDouble() * 0.12;
            for (int i = 0; i < 2600; i++)
            {
                double s = i / (double)Recording.SampleRate;
                // The s * s term raises the pitch to about 1.65 times its initial value by the end
                // of the drop. The last factor fades in over 2 ms to prevent a click.
                samples[(int)(t * Recording.SampleRate) + i] += (float)(
                    volume * Math.Sin(2.0 * Math.PI * pitch * (s + 6.0 * s * s)) * Math.Exp(-s * 90.0) * Math.Min(s / 0.002, 1.0)
                );
            }
        }
        return Instruments.CreateLoop(samples, 1.0);
    }

    /// <summary>Synthesizes rain: a constant noise, and single drops nearby.</summary>
    static float[] CreateRain(Random random)
    {
        float[] samples = Instruments.CreateNoise(9.0, random, _ => 3400.0, t => 0.4 + 0.05 * Math.Sin(t * 1.4), 1.6);
        for (double t = 0.05; t < 8.9; t += random.NextDouble() * 0.03)
        {
            double pitch = 1800.0 + random.NextDouble() * 2600.0,
                volume = random.NextDouble() * 0.1;
            // 500 samples take about 0.01 s, so even a drop just before 8.9 s ends within the 9 s
            // array.
            for (int i = 0; i < 500; i++)
            {
                double s = i / (double)Recording.SampleRate;
                samples[(int)(t * Recording.SampleRate) + i] += (float)(
                    volume * Math.Sin(2.0 * Math.PI * pitch * s) * Math.Exp(-s * 500.0)
                );
            }
        }
        return Instruments.CreateLoop(samples, 1.0);
    }

    /// <summary>
    /// Glides linearly between the two frequencies over 1.1 s, so their order decides whether the
    /// stone seems to rise or fall. The volume trembles about 14 times per second.
    /// </summary>
    static float[] CreateStone(Random random, double startFrequency, double endFrequency) =>
        Instruments.CreateNoise(
            1.1,
            random,
            t => startFrequency + (endFrequency - startFrequency) * t / 1.1,
            t => Math.Min(t / 0.08, 1.0) * Math.Min((1.1 - t) / 0.3, 1.0) * (0.8 + 0.2 * Math.Sin(t * 90.0)),
            0.35
        );
}
