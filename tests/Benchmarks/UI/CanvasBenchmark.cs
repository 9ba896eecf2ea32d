using System.Runtime.InteropServices;
using Engine;
using Engine.Platform;
using Engine.Rendering;
using Engine.UI;

namespace Benchmarks.UI;

/// <summary>
/// Measures a screen with 1,000 elements and 5,000 glyphs, without changes, with a changed label and with changes of all
/// labels. Half of the elements have a background. Mesa's no-op driver ignores all calls, so only the work of the program
/// itself is measured.
/// </summary>
sealed partial class CanvasBenchmark : UIBenchmark
{
    const int Elements = 1000;
    const int Columns = 25;

    /// <summary>The time in milliseconds that Dear ImGui needs to build an equivalent screen.</summary>
    const double Anchor = 0.1;

    /// <summary>Texts with five characters each.</summary>
    static readonly string[] numbers = [.. Enumerable.Range(10_000, 5000).Select(number => $"{number}")];

    /// <summary>The time in nanoseconds of a frame without a canvas.</summary>
    double emptyFrame;

    public override void Run()
    {
        setenv("GALLIUM_NOOP", "true", 1);
        MainThread.Claim();
        using var window = new Window("UI", 1920, 1080, offscreen: true);
        Screen.Attach(window);
        Device.Start(window);
        emptyFrame = Measure(RunFrame, callsPerRound: 200).Nanoseconds;
        Canvas canvas = new SceneObject("Canvas").AddComponent<Canvas>();
        Label[] words = [.. Enumerable.Range(0, Elements).Select(i => Add(canvas, i))];
        var list = (RectTransform)canvas.transform.GetChild(0);
        int frame = 0;
        ChangeAll();
        // Call it first without measuring, until the runtime has optimized the code.
        Measure(ChangeAll, callsPerRound: 100);

        ReportFrames("no changes", 0.05, () => { });
        ReportFrames("one label changes", 0.1, () => words[frame++ % Elements].text = numbers[frame % numbers.Length]);
        ReportFrames("all labels change", 10 * Anchor, ChangeWords);
        ReportFrames("one element moves", null, () => words[500].rectTransform.anchoredPosition = new(frame++ % 100, 0f));
        ReportFrames("all elements move", null, () => list.anchoredPosition = new(frame++ % 100, 0f));
        ReportFrames("the window is resized", null, () => canvas.referenceSize = new(1920f + frame++ % 2 * 100f, 1080f));

        void ChangeWords()
        {
            frame++;
            foreach (Label word in words)
                word.text = numbers[frame % numbers.Length];
        }

        void ChangeAll()
        {
            ChangeWords();
            list.anchoredPosition = new(frame % 100, 0f);
            RunFrame();
        }
    }

    void ReportFrames(string what, double? goal, Action change)
    {
        (double time, double bytes) = Measure(
            () =>
            {
                change();
                RunFrame();
            },
            callsPerRound: 200
        );
        Report($"frame time, {what}", (time - emptyFrame) / 1e6, "ms", goal);
        Report("    managed memory", bytes, "bytes per frame", 0);
    }

    static Label Add(Canvas canvas, int i)
    {
        if (canvas.transform.childCount == 0)
            new SceneObject("List").AddComponent<CanvasGroup>().transform.SetParent(canvas.transform, worldPositionStays: false);
        RectTransform element = new SceneObject("Element").AddComponent<CanvasGroup>().rectTransform;
        element.SetParent(canvas.transform.GetChild(0), worldPositionStays: false);
        element.anchoredPosition = new(i % Columns * 76f - 900f, i / Columns * 26f - 500f);
        element.sizeDelta = new(70f, 22f);
        if (i % 2 == 1)
            element.sceneObject.AddComponent<Image>().color = Color.gray;
        Label word = new SceneObject("Word").AddComponent<Label>();
        word.rectTransform.SetParent(element, worldPositionStays: false);
        word.rectTransform.sizeDelta = new(70f, 22f);
        word.text = numbers[i];
        word.fontSize = 16f;
        return word;
    }

    [LibraryImport("libc", StringMarshalling = StringMarshalling.Utf8)]
    private static partial int setenv(string name, string value, int overwrite);
}
