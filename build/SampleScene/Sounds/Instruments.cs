namespace SampleScene.Sounds;

/// <summary>Synthesizes single notes and noises.</summary>
static class Instruments
{
    const double Turn = 2.0 * Math.PI;

    /// <summary>Returns the frequency of a note in semitones above A3 (220 Hz).</summary>
    public static double Pitch(double note) => 220.0 * Math.Pow(2.0, note / 12.0);

    /// <summary>
    /// Synthesizes a plucked string: noise in a loop with the length of the wave, which is filtered in each pass.
    /// </summary>
    public static float[] Pluck(double frequency, double seconds, Random random)
    {
        var samples = new float[(int)(seconds * Recording.Rate)];
        double period = Recording.Rate / frequency - 0.5;
        var loop = new float[(int)period + 1];
        for (int i = 0; i < loop.Length; i++)
            loop[i] = random.NextSingle() * 2f - 1f;
        // Smooth the noise, because a finger plucks softly.
        for (int round = 0; round < 3; round++)
        for (int i = 0; i < loop.Length; i++)
            loop[i] = (loop[i] + loop[(i + 1) % loop.Length]) / 2f;
        float mean = loop.Average();
        foreach (ref float value in loop.AsSpan())
            value -= mean;
        double part = period - (int)period;
        float before = 0f;
        for (int i = 0; i < samples.Length; i++)
        {
            int at = i % loop.Length;
            float value = loop[at];
            samples[i] = value * Math.Min((samples.Length - i) / 2000f, 1f);
            float next = loop[(at + 1) % loop.Length];
            loop[at] = 0.998f * (float)(0.5 * (value + next) * (1.0 - 0.3 * part) + 0.3 * part * before);
            before = value;
        }
        return samples;
    }

    /// <summary>Synthesizes a soft sound that fades in and out slowly, from several slightly detuned tones.</summary>
    public static float[] Pad(double frequency, double seconds)
    {
        double rise = Math.Min(seconds * 0.3, 1.2);
        return Make(
            seconds + rise,
            t =>
            {
                double sum = 0.0;
                for (int voice = -1; voice <= 1; voice++)
                for (int partial = 1; partial <= 4; partial++)
                    sum += Math.Sin(Turn * frequency * partial * (1.0 + voice * 0.0025) * t + voice) / (partial * partial);
                return sum * 0.3 * Math.Min(t / rise, 1.0) * Math.Min((seconds + rise - t) / rise, 1.0);
            }
        );
    }

    public static float[] Flute(double frequency, double seconds, Random random)
    {
        double breath = 0.0,
            angle = 0.0;
        return Make(
            seconds + 0.1,
            t =>
            {
                breath += 0.2 * (random.NextDouble() * 2.0 - 1.0 - breath);
                // The vibrato starts gradually.
                angle += Turn * frequency * (1.0 + 0.004 * Math.Min(t, 0.6) * Math.Sin(Turn * 5.2 * t)) / Recording.Rate;
                double tone = Math.Sin(angle) + 0.25 * Math.Sin(2.0 * angle) + 0.08 * Math.Sin(3.0 * angle) + 0.1 * breath;
                return tone * Math.Min(t / 0.06, 1.0) * Math.Min((seconds + 0.1 - t) / 0.1, 1.0);
            }
        );
    }

    /// <summary>Synthesizes a bell. Its partials are not harmonic, and the higher ones fade out first.</summary>
    public static float[] Bell(double frequency, double seconds)
    {
        (double Ratio, double Volume, double Length)[] parts =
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
        return Make(
            seconds,
            t =>
                parts.Sum(part =>
                    part.Volume * Math.Exp(-5.0 * t / (seconds * part.Length)) * Math.Sin(Turn * frequency * part.Ratio * t)
                )
                * Math.Min(t / 0.002, 1.0)
                * Math.Min((seconds - t) / 0.3, 1.0)
        );
    }

    /// <summary>Synthesizes noise around a frequency. The frequency and the volume are functions of the time.</summary>
    public static float[] Noise(
        double seconds,
        Random random,
        Func<double, double> frequency,
        Func<double, double> volume,
        double width
    )
    {
        double low = 0.0,
            band = 0.0;
        return Make(
            seconds,
            t =>
            {
                double step = 2.0 * Math.Sin(Math.PI * frequency(t) / Recording.Rate);
                double high = random.NextDouble() * 2.0 - 1.0 - low - width * band;
                band += step * high;
                low += step * band;
                return band * volume(t);
            }
        );
    }

    /// <summary>Crossfades the end of a sound into its start, for loops.</summary>
    public static float[] Round(float[] samples, double overlap)
    {
        int count = (int)(overlap * Recording.Rate);
        var round = samples[..^count];
        for (int i = 0; i < count; i++)
        {
            double part = i / (double)count * Math.PI / 2.0;
            round[i] = (float)(round[i] * Math.Sin(part) + samples[round.Length + i] * Math.Cos(part));
        }
        return round;
    }

    static float[] Make(double seconds, Func<double, double> at)
    {
        var samples = new float[(int)(seconds * Recording.Rate)];
        for (int i = 0; i < samples.Length; i++)
            samples[i] = (float)at(i / (double)Recording.Rate);
        return samples;
    }
}
