/*
 * Mixes bells and noise into three recordings and writes each to its own WAV file in the given
 * folder. The three noise calls share one generator with a fixed seed, so changing their order
 * changes the results. Volumes only set the balance within a recording, because Recording.Write
 * normalizes the peak.
 */
namespace SampleScene.Sounds;

/// <summary>Creates the sounds of a spell: gathering, throw and hit.</summary>
static class Magic
{
    public static void Write(string folder)
    {
        var random = new Random(11);
        var gather = new Recording(1.2);
        // Small bells that become faster and higher.
        double at = 0.0;
        // Each gap is 10% shorter than the one before, starting with 0.13 s, so the last bell
        // starts at about 0.97 s. Add drops whatever exceeds the 1.2 s of the recording.
        for (int i = 0; i < 14; i++)
        {
            gather.Add(at, Instruments.Bell(Instruments.Pitch(12 + (i * 7 % 24)), 0.5), 0.08 + 0.015 * i);
            at += 0.13 * Math.Pow(0.9, i);
        }
        gather.Add(
            0.0,
            Instruments.Noise(
                1.2,
                random,
                t => 500.0 + 1900.0 * t * t,
                t => Math.Min(t / 0.9, 1.0) * Math.Min((1.2 - t) / 0.1, 1.0),
                0.15
            ),
            0.25
        );
        gather.Write(folder + "/SpellGather.wav");

        var thrown = new Recording(0.8);
        thrown.Add(
            0.0,
            Instruments.Noise(
                0.8,
                random,
                t => 2600.0 * Math.Exp(-t * 3.0) + 300.0,
                t => Math.Min(t / 0.03, 1.0) * Math.Exp(-t * 5.0),
                0.4
            ),
            1.0
        );
        thrown.Write(folder + "/SpellThrow.wav");

        var hit = new Recording(1.6);
        hit.Add(0.0, Instruments.Noise(1.0, random, t => 120.0 + 700.0 * Math.Exp(-t * 9.0), t => Math.Exp(-t * 6.0), 0.3), 1.0);
        foreach (double note in (double[])[0.0, 7.0, 15.0])
            hit.Add(0.02, Instruments.Bell(Instruments.Pitch(note + 12.0), 1.5), 0.14);
        hit.Write(folder + "/SpellHit.wav");
    }
}
