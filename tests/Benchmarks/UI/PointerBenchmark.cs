/*
 * Covers the window with a grid of buttons and then drives the input module directly, without
 * running frames, so that layout and drawing stay out of the results. One measurement moves the
 * mouse before each Process call, the other leaves it where it is to show the cost of an idle
 * pointer.
 */
using Engine;
using Engine.Events;
using Engine.Platform;
using Engine.Rendering;
using Engine.UI;

namespace Benchmarks.UI;

/// <summary>
/// Measures the pointer's movement over 1,000 buttons: finding the button below the pointer and sending the enter and exit
/// events.
/// </summary>
sealed class PointerBenchmark : Benchmark
{
    const int Buttons = 1000;
    const int Columns = 40;

    public override void Run()
    {
        MainThread.Claim();
        using var window = new Window("UI", 1920, 1080, offscreen: true);
        Screen.Attach(window);
        Device.Start(window);
        Canvas canvas = new SceneObject("Canvas").AddComponent<Canvas>();
        for (int i = 0; i < Buttons; i++)
        {
            Image image = new SceneObject("Target").AddComponent<Image>();
            image.rectTransform.SetParent(canvas.transform, worldPositionStays: false);
            // The 40 columns and 25 rows are centered: x runs from -936 to 936 and y from -504 to
            // 504. Cells of 48 x 42 leave gaps of 4 units between the buttons.
            image.rectTransform.anchoredPosition = new(i % Columns * 48f - 936f, i / Columns * 42f - 504f);
            image.rectTransform.sizeDelta = new(44f, 38f);
            image.sceneObject.AddComponent<Button>();
        }
        Frame.Run(0.016);
        var input = EventSystem.current.GetComponent<VoskStandaloneInputModule>()!;
        // Moves the pointer 7 pixels right and 3 along y per call, wrapping at the window's size,
        // so it keeps entering and leaving buttons.
        int step = 0;
        (double time, double bytes) = Measure(
            () =>
            {
                InputEvents.BeginFrame();
                InputEvents.MouseMove(new(step++ * 7 % 1920, step * 3 % 1080), default);
                input.Process();
            },
            callsPerRound: 500
        );
        Report($"time of a pointer movement over {Buttons:N0} buttons", time / 1e6, "ms", 0.1);
        Report("    managed memory", bytes, "bytes per movement");
        (time, _) = Measure(
            () =>
            {
                InputEvents.BeginFrame();
                input.Process();
            },
            callsPerRound: 2000
        );
        Report("time per frame without pointer movement", time / 1e6, "ms", 0.01);
    }
}
