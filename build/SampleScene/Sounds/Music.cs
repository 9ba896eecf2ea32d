namespace SampleScene.Sounds;

/// <summary>
/// Composes two pieces with the same key and tempo, so that each can change to the other at any bar: a dance for the village,
/// and calm music for the lake.
/// </summary>
sealed class Music
{
    /// <summary>The duration of a bar in seconds. The sound banks specify the same value.</summary>
    const double BarDuration = 2.4;
    const double BeatDuration = BarDuration / 4.0;

    /// <summary>The root notes of the chords, one per bar, and whether the chords are minor.</summary>
    static readonly (int Root, bool Minor)[] chords =
    [
        (-7, false),
        (0, true),
        (-5, false),
        (-2, false),
        (-7, false),
        (-5, false),
        (0, true),
        (-2, false),
    ];

    /// <summary>The notes of the melody: the start in beats, the pitch in semitones and the duration in beats.</summary>
    static readonly (double Start, int Note, double Length)[] melody =
    [
        (0, 17, 1),
        (1, 19, 0.5),
        (1.5, 21, 0.5),
        (2, 24, 1.5),
        (3.5, 21, 0.5),
        (4, 19, 1),
        (5, 15, 1),
        (6, 12, 2),
        (8, 14, 1),
        (9, 15, 0.5),
        (9.5, 19, 0.5),
        (10, 22, 1.5),
        (11.5, 19, 0.5),
        (12, 17, 1),
        (13, 14, 1),
        (14, 10, 2),
        (16, 17, 1),
        (17, 19, 0.5),
        (17.5, 21, 0.5),
        (18, 24, 1),
        (19, 26, 1),
        (20, 22, 1),
        (21, 19, 1),
        (22, 15, 2),
        (24, 12, 0.5),
        (24.5, 15, 0.5),
        (25, 19, 1),
        (26, 15, 1),
        (27, 12, 1),
        (28, 14, 2),
        (30, 17, 2),
    ];

    readonly Random random = new(11);

    public static void Write(string directory)
    {
        var music = new Music();
        music.CreateVillageDance().WriteCompressed(directory + "/Village");
        music.CreateLakeMusic().WriteCompressed(directory + "/Lake");
    }

    Recording CreateVillageDance()
    {
        var recording = new Recording(BarDuration * chords.Length * 2, isLoop: true);
        for (int bar = 0; bar < chords.Length * 2; bar++)
        {
            int[] chord = GetChord(bar);
            // Bass, chord, higher bass, chord.
            int[][] beats =
            [
                [chord[0] - 12],
                chord[1..],
                [chord[2] - 12],
                chord[1..],
            ];
            for (int beat = 0; beat < 4; beat++)
            for (int i = 0; i < beats[beat].Length; i++)
                AddPluck(
                    recording,
                    bar * BarDuration + beat * BeatDuration + i * 0.018,
                    beats[beat][i],
                    beat % 2 == 0 ? 0.5 : 0.28,
                    -0.35
                );
        }
        foreach (var (startBeat, note, length) in melody)
        {
            double time = BarDuration * chords.Length + startBeat * BeatDuration;
            recording.Add(
                time,
                Instruments.CreateFlute(Instruments.GetFrequency(note), length * BeatDuration * 0.9, random),
                0.14,
                0.3
            );
        }
        return recording;
    }

    Recording CreateLakeMusic()
    {
        var recording = new Recording(BarDuration * chords.Length * 2, isLoop: true);
        for (int bar = 0; bar < chords.Length * 2; bar++)
        {
            int[] chord = GetChord(bar);
            for (int i = 0; i < chord.Length; i++)
                recording.Add(
                    bar * BarDuration,
                    Instruments.CreatePad(Instruments.GetFrequency(chord[i]), BarDuration),
                    0.09,
                    i * 0.5 - 0.5
                );
            // A harp plays upward over two octaves and omits some notes.
            int[] arpeggio = [.. chord, .. chord.Select(note => note + 12)];
            for (int i = 0; i < arpeggio.Length; i++)
                if ((bar + i) % 5 != 3)
                    AddPluck(recording, bar * BarDuration + i * BeatDuration * 0.5, arpeggio[i] + 12, 0.2, i * 0.25 - 0.6);
        }
        return recording;
    }

    void AddPluck(Recording recording, double startBeat, int note, double volume, double pan) =>
        recording.Add(startBeat, Instruments.CreatePluck(Instruments.GetFrequency(note), 2.0, random), volume, pan);

    static int[] GetChord(int bar)
    {
        var (root, isMinor) = chords[bar % chords.Length];
        return [root, root + (isMinor ? 3 : 4), root + 7];
    }
}
