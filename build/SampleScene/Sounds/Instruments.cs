namespace SampleScene.Sounds;

/// <summary>Synthesizes single notes and noises.</summary>
static class Instruments
{
    const double FullCircle = 2.0 * Math.PI;

    /// <summary>Returns the frequency of a note in semitones above A3 (220 Hz).</summary>
    public static double GetFrequency(double note) => 220.0 * Math.Pow(2.0, note / 12.0);

    /// <summary>
    /// Synthesizes a plucked string: noise in a loop with the length of the wave, which is filtered in each pass.
    /// </summary>
    public static float[] CreatePluck(double frequency, double seconds, Random random)
    {
        var samples = new float[(int)(seconds * Recording.SampleRate)];
        double period = Recording.SampleRate / frequency - 0.5;
        var loop = new float[(int)period + 1];
        for (int i = 0; i < loop.Length; i++)
            loop[i] = random.NextSingle() * 2f - 1f;
        // Smooth the noise, because a finger plucks softly.
        for (int pass = 0; pass < 3; pass++)
        for (int i = 0; i < loop.Length; i++)
            loop[i] = (loop[i] + loop[(i + 1) % loop.Length]) / 2f;
        float mean = loop.Average();
        foreach (ref float value in loop.AsSpan())
            value -= mean;
        double fraction = period - (int)period;
        float previous = 0f;
        for (int i = 0; i < samples.Length; i++)
        {
            int index = i % loop.Length;
            float value = loop[index];
            samples[i] = value * Math.Min((samples.Length - i) / 2000f, 1f);
            float next = loop[(index + 1) % loop.Length];
            loop[index] = 0.998f * (float)(0.5 * (value + next) * (1.0 - 0.3 * fraction) + 0.3 * fraction * previous);
            previous = value;
        }
        return samples;
    }

    /// <summary>Synthesizes a soft sound that fades in and out slowly, from several slightly detuned tones.</summary>
    public static float[] CreatePad(double frequency, double seconds)
    {
        double fadeDuration = Math.Min(seconds * 0.3, 1.2);
        return Synthesize(
            seconds + fadeDuration,
            t =>
            {
                double sum = 0.0;
                for (int voice = -1; voice <= 1; voice++)
                for (int partial = 1; partial <= 4; partial++)
                    sum += Math.Sin(FullCircle * frequency * partial * (1.0 + voice * 0.0025) * t + voice) / (partial * partial);
                return sum * 0.3 * Math.Min(t / fadeDuration, 1.0) * Math.Min((seconds + fadeDuration - t) / fadeDuration, 1.0);
            }
        );
    }

    public static float[] CreateFlute(double frequency, double seconds, Random random)
    {
        double breath = 0.0,
            angle = 0.0;
        return Synthesize(
            seconds + 0.1,
            t =>
            {
                breath += 0.2 * (random.NextDouble() * 2.0 - 1.0 - breath);
                // The vibrato starts gradually.
                angle +=
                    FullCircle
                    * frequency
                    * (1.0 + 0.004 * Math.Min(t, 0.6) * Math.Sin(FullCircle * 5.2 * t))
                    / Recording.SampleRate;
                double tone = Math.Sin(angle) + 0.25 * Math.Sin(2.0 * angle) + 0.08 * Math.Sin(3.0 * angle) + 0.1 * breath;
                return tone * Math.Min(t / 0.06, 1.0) * Math.Min((seconds + 0.1 - t) / 0.1, 1.0);
            }
        );
    }

    /// <summary>Synthesizes a bell. Its partials are not harmonic, and the higher ones fade out first.</summary>
    public static float[] CreateBell(double frequency, double seconds)
    {
        (double Ratio, double Volume, double Length)[] partials =
        [
            (0.5, 0.6, 1.0),
            (1.0, 1.0, 0.8),
            (1.19, 0.7, 0.65),
            (1.5, 0.4, 0.5),
            (2.0, 0.8, 0.45),
            (2.51, 0.4, 0.3),
            (3.01, 0.3, 0.2),
            (4.1, 0.3, 0.12),
            (5.4, 0.2, 0.06),
        ];
        return Synthesize(
            seconds,
            t =>
                partials.Sum(partial =>
                    partial.Volume
                    * Math.Exp(-5.0 * t / (seconds * partial.Length))
                    * Math.Sin(FullCircle * frequency * partial.Ratio * t)
                )
                * Math.Min(t / 0.002, 1.0)
                * Math.Min((seconds - t) / 0.3, 1.0)
        );
    }

    /// <summary>Synthesizes noise around a frequency. The frequency and the volume are functions of the time.</summary>
    public static float[] CreateNoise(
        double seconds,
        Random random,
        Func<double, double> frequency,
        Func<double, double> volume,
        double width
    )
    {
        double low = 0.0,
            band = 0.0;
        return Synthesize(
            seconds,
            t =>
            {
                double step = 2.0 * Math.Sin(Math.PI * frequency(t) / Recording.SampleRate);
                double high = random.NextDouble() * 2.0 - 1.0 - low - width * band;
                band += step * high;
                low += step * band;
                return band * volume(t);
            }
        );
    }

    /// <summary>
    /// Crossfades the end of a sound into its start, for loops. The overlap is in seconds and shortens the sound.
    /// </summary>
    public static float[] CreateLoop(float[] samples, double overlap)
    {
        int count = (int)(overlap * Recording.SampleRate);
        var loop = samples[..^count];
        for (int i = 0; i < count; i++)
        {
            double angle = i / (double)count * Math.PI / 2.0;
            loop[i] = (float)(loop[i] * Math.Sin(angle) + samples[loop.Length + i] * Math.Cos(angle));
        }
        return loop;
    }

    static float[] Synthesize(double seconds, Func<double, double> getSample)
    {
        var samples = new float[(int)(seconds * Recording.SampleRate)];
        for (int i = 0; i < samples.Length; i++)
            samples[i] = (float)getSample(i / (double)Recording.SampleRate);
        return samples;
    }
}
