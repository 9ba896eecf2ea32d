using System.Runtime.InteropServices;
using Engine;
using Engine.Platform;
using Engine.Rendering;
using Engine.UI;

namespace Benchmarks.UI;

/// <summary>
/// Measures a screen with 1,000 elements and 5,000 glyphs: without changes, and while labels change, elements move or the
/// window is resized. Half of the elements have a background. Mesa's no-op driver ignores all calls, so only the work of the
/// program itself is measured.
/// </summary>
sealed partial class CanvasBenchmark : UIBenchmark
{
    const int Elements = 1000;
    const int Columns = 25;

    /// <summary>The time in milliseconds that Dear ImGui needs to build an equivalent screen.</summary>
    const double ReferenceTime = 0.1;

    /// <summary>Texts with five characters each.</summary>
    static readonly string[] labelTexts = [.. Enumerable.Range(10_000, 5000).Select(number => $"{number}")];

    /// <summary>The time in nanoseconds of a frame without a canvas.</summary>
    double emptyFrameTime;

    public override void Run()
    {
        setenv("GALLIUM_NOOP", "true", 1);
        MainThread.Claim();
        using var window = new Window("UI", 1920, 1080, offscreen: true);
        Screen.Attach(window);
        Device.Start(window);
        emptyFrameTime = Measure(RunFrame, callsPerRound: 200).Nanoseconds;
        Canvas canvas = new SceneObject("Canvas").AddComponent<Canvas>();
        Label[] labels = [.. Enumerable.Range(0, Elements).Select(i => AddElement(canvas, i))];
        var list = (RectTransform)canvas.transform.GetChild(0);
        int frame = 0;
        ChangeAll();
        // Call it first without measuring, until the runtime has optimized the code.
        Measure(ChangeAll, callsPerRound: 100);

        ReportFrames("no changes", 0.05, () => { });
        ReportFrames("one label changes", 0.1, () => labels[frame++ % Elements].text = labelTexts[frame % labelTexts.Length]);
        ReportFrames("all labels change", 10 * ReferenceTime, ChangeLabels);
        ReportFrames("one element moves", null, () => labels[500].rectTransform.anchoredPosition = new(frame++ % 100, 0f));
        ReportFrames("all elements move", null, () => list.anchoredPosition = new(frame++ % 100, 0f));
        ReportFrames("the window is resized", null, () => canvas.referenceSize = new(1920f + frame++ % 2 * 100f, 1080f));

        void ChangeLabels()
        {
            frame++;
            foreach (Label label in labels)
                label.text = labelTexts[frame % labelTexts.Length];
        }

        void ChangeAll()
        {
            ChangeLabels();
            list.anchoredPosition = new(frame % 100, 0f);
            RunFrame();
        }
    }

    void ReportFrames(string description, double? goal, Action change)
    {
        (double time, double bytes) = Measure(
            () =>
            {
                change();
                RunFrame();
            },
            callsPerRound: 200
        );
        Report($"frame time, {description}", (time - emptyFrameTime) / 1e6, "ms", goal);
        Report("    managed memory", bytes, "bytes per frame", 0);
    }

    static Label AddElement(Canvas canvas, int i)
    {
        if (canvas.transform.childCount == 0)
            new SceneObject("List").AddComponent<CanvasGroup>().transform.SetParent(canvas.transform, worldPositionStays: false);
        RectTransform element = new SceneObject("Element").AddComponent<CanvasGroup>().rectTransform;
        element.SetParent(canvas.transform.GetChild(0), worldPositionStays: false);
        element.anchoredPosition = new(i % Columns * 76f - 900f, i / Columns * 26f - 500f);
        element.sizeDelta = new(70f, 22f);
        if (i % 2 == 1)
            element.sceneObject.AddComponent<Image>().color = Color.gray;
        Label label = new SceneObject("Word").AddComponent<Label>();
        label.rectTransform.SetParent(element, worldPositionStays: false);
        label.rectTransform.sizeDelta = new(70f, 22f);
        label.text = labelTexts[i];
        label.fontSize = 16f;
        return label;
    }

    [LibraryImport("libc", StringMarshalling = StringMarshalling.Utf8)]
    private static partial int setenv(string name, string value, int overwrite);
}
