namespace SampleScene.Sounds;

/// <summary>
/// Composes two pieces with the same key and tempo, so that each can change to the other at any bar: a dance for the village,
/// and calm music for the lake.
/// </summary>
sealed class Music
{
    /// <summary>The duration of a bar in seconds. The sound banks specify the same value.</summary>
    const double Bar = 2.4;
    const double Beat = Bar / 4.0;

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
    static readonly (double At, int Note, double Length)[] tune =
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

    public static void Write(string folder)
    {
        var music = new Music();
        music.Village().WriteCompressed(folder + "/Village");
        music.Lake().WriteCompressed(folder + "/Lake");
    }

    Recording Village()
    {
        var piece = new Recording(Bar * chords.Length * 2, isRound: true);
        for (int bar = 0; bar < chords.Length * 2; bar++)
        {
            int[] chord = Notes(bar);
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
                Pluck(piece, bar * Bar + beat * Beat + i * 0.018, beats[beat][i], beat % 2 == 0 ? 0.5 : 0.28, -0.35);
        }
        foreach (var (at, note, length) in tune)
        {
            double time = Bar * chords.Length + at * Beat;
            piece.Add(time, Instruments.Flute(Instruments.Pitch(note), length * Beat * 0.9, random), 0.14, 0.3);
        }
        return piece;
    }

    Recording Lake()
    {
        var piece = new Recording(Bar * chords.Length * 2, isRound: true);
        for (int bar = 0; bar < chords.Length * 2; bar++)
        {
            int[] chord = Notes(bar);
            for (int i = 0; i < chord.Length; i++)
                piece.Add(bar * Bar, Instruments.Pad(Instruments.Pitch(chord[i]), Bar), 0.09, i * 0.5 - 0.5);
            // A harp plays upward over two octaves and omits some notes.
            int[] up = [.. chord, .. chord.Select(note => note + 12)];
            for (int i = 0; i < up.Length; i++)
                if ((bar + i) % 5 != 3)
                    Pluck(piece, bar * Bar + i * Beat * 0.5, up[i] + 12, 0.2, i * 0.25 - 0.6);
        }
        return piece;
    }

    void Pluck(Recording piece, double at, int note, double volume, double side) =>
        piece.Add(at, Instruments.Pluck(Instruments.Pitch(note), 2.0, random), volume, side);

    static int[] Notes(int bar)
    {
        var (root, minor) = chords[bar % chords.Length];
        return [root, root + (minor ? 3 : 4), root + 7];
    }
}
