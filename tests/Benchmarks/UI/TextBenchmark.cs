using Engine;
using Engine.Platform;
using Engine.Rendering;
using Engine.UI;

namespace Benchmarks.UI;

/// <summary>Measures the layout of a label with 400 Chinese and English characters, and the rendering of new glyphs.</summary>
sealed class TextBenchmark : Benchmark
{
    const int Characters = 400;
    const int NewGlyphs = 500;

    /// <summary>The time in microseconds that Pango needs for the layout of the same label with a width of 600 units.</summary>
    const double ReferenceTime = 156;

    const string Sentence =
        "0 号渡口的老船夫说：“天黑以前别过河。”Ask him about the old lighthouse, 他会带你去见守塔人；带上 12 支火把和一壶水，the stairs are dark。";

    public override void Run()
    {
        MainThread.Claim();
        using var window = new Window("Text", 640, 480, offscreen: true);
        Screen.Attach(window);
        Device.Start(window);
        Label label = new SceneObject("Label").AddComponent<Label>();
        label.fontSize = 20f;
        TextSettings settings = label.GetGenerationSettings(new(600f, 0f));
        var generator = new TextGenerator();
        // One digit changes each time.
        string[] texts = [.. Enumerable.Range(0, 10).Select(i => i + Repeat(Sentence)[1..])];
        int textIndex = 0;

        var (time, bytes) = Measure(() => generator.GetPreferredHeight(texts[textIndex++ % 10], settings), callsPerRound: 2000);
        Report($"layout time of a label with {Characters} characters", time / 1000, "µs", ReferenceTime / 3);
        Report("    managed memory", bytes, "bytes per layout", 0);
        texts = [.. texts.Select(text => text.Replace("老船夫", "<b>老船夫</b>"))];
        (time, _) = Measure(() => generator.GetPreferredHeight(texts[textIndex++ % 10], settings), callsPerRound: 2000);
        Report("    with tags", time / 1000, "µs", ReferenceTime / 3);
        (time, _) = Measure(() => generator.Generate(texts[textIndex++ % 10], settings), callsPerRound: 2000);
        Report("    with tags and vertices", time / 1000, "µs");

        int nextCharacter = 0x4E00;
        (time, _) = Measure(DrawNewGlyphs, rounds: 25);
        Report("time to render a new glyph", time / 1000 / NewGlyphs, "µs", 50);

        void DrawNewGlyphs()
        {
            string text = string.Concat(Enumerable.Range(nextCharacter, NewGlyphs).Select(code => (char)code));
            nextCharacter += NewGlyphs;
            // Start a new frame, because the number of new glyphs per frame is limited.
            Frame.Run(0.0);
            generator.Generate(text, settings);
        }
    }

    static string Repeat(string sentence) =>
        string.Concat(Enumerable.Repeat(sentence, Characters / sentence.Length + 1))[..Characters];
}
