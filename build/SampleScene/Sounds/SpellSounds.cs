/*
 * Builds each stage of a spell in its own Recording, layering bells over filtered noise or using
 * noise alone, and writes it as a mono WAV file. One seeded generator feeds the noises in turn.
 */
namespace SampleScene.Sounds;

/// <summary>Creates the sounds of a spell: gathering, throw and hit.</summary>
static class SpellSounds
{
    public static void Write(string directory)
    {
        var random = new Random(11);
        var gatherSound = new Recording(1.2);
        // Small bells that become faster and higher.
        double time = 0.0;
        for (int i = 0; i < 14; i++)
        {
            // Steps of 7 semitones wrap within two octaves: the notes are 12, 19, 26, 33, then 16.
            // The volume grows from 0.08 to 0.275.
            gatherSound.Add(time, Instruments.CreateBell(Instruments.GetFrequency(12 + (i * 7 % 24)), 0.5), 0.08 + 0.015 * i);
            time += 0.13 * Math.Pow(0.9, i);
        }
        gatherSound.Add(
            0.0,
            Instruments.CreateNoise(
                1.2,
                random,
                t => 500.0 + 1900.0 * t * t,
                t => Math.Min(t / 0.9, 1.0) * Math.Min((1.2 - t) / 0.1, 1.0),
                0.15
            ),
            0.25
        );
        gatherSound.Write(directory + "/SpellGather.wav");

        var throwSound = new Recording(0.8);
        // The center of the noise falls from 2900 Hz to about 536 Hz while the volume decays, like
        // something flying away.
        throwSound.Add(
            0.0,
            Instruments.CreateNoise(
                0.8,
                random,
                t => 2600.0 * Math.Exp(-t * 3.0) + 300.0,
                t => Math.Min(t / 0.03, 1.0) * Math.Exp(-t * 5.0),
                0.4
            ),
            1.0
        );
        throwSound.Write(directory + "/SpellThrow.wav");

        var hitSound = new Recording(1.6);
        hitSound.Add(
            0.0,
            Instruments.CreateNoise(1.0, random, t => 120.0 + 700.0 * Math.Exp(-t * 9.0), t => Math.Exp(-t * 6.0), 0.3),
            1.0
        );
        // The notes 12, 19 and 27 give about 440, 659 and 1047 Hz. The bells end at 1.52 s, within
        // the recording.
        foreach (double note in (double[])[0.0, 7.0, 15.0])
            hitSound.Add(0.02, Instruments.CreateBell(Instruments.GetFrequency(note + 12.0), 1.5), 0.14);
        hitSound.Write(directory + "/SpellHit.wav");
    }
}
