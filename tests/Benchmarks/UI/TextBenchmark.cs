using Engine;
using Engine.Platform;
using Engine.Rendering;
using Engine.UI;

namespace Benchmarks.UI;

/// <summary>What a text costs: to lay out a label of 400 Chinese and English characters, and to draw a letter that is new.</summary>
sealed class TextBenchmark : Benchmark
{
    const int Characters = 400;
    const int Letters = 500;

    /// <summary>Pango lays the same label out, 600 units wide, and measures it.</summary>
    const double Anchor = 156;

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
        int number = 0;

        var (time, bytes) = Measure(() => generator.GetPreferredHeight(texts[number++ % 10], settings), callsPerRound: 2000);
        Report("a label of 400 characters laid out", time / 1000, "microseconds", Anchor / 3);
        Report("    managed memory", bytes, "bytes", 0);
        texts = [.. texts.Select(text => text.Replace("老船夫", "<b>老船夫</b>"))];
        (time, _) = Measure(() => generator.GetPreferredHeight(texts[number++ % 10], settings), callsPerRound: 2000);
        Report("the same with tags", time / 1000, "microseconds", Anchor / 3);
        (time, _) = Measure(() => generator.LayOut(texts[number++ % 10], settings), callsPerRound: 2000);
        Report("the same with its quads", time / 1000, "microseconds");

        int letter = 0x4E00;
        (time, _) = Measure(DrawNewLetters, rounds: 25);
        Report("a new letter", time / 1000 / Letters, "microseconds", 50);

        void DrawNewLetters()
        {
            string text = string.Concat(Enumerable.Range(letter, Letters).Select(code => (char)code));
            letter += Letters;
            // A new count of what a frame may draw.
            Frame.Run(0.0);
            generator.LayOut(text, settings);
        }
    }

    static string Repeat(string sentence) =>
        string.Concat(Enumerable.Repeat(sentence, Characters / sentence.Length + 1))[..Characters];
}
