/*
 * Times four independent features by calling their methods directly rather than through whole
 * frames. The packer needs no window and is measured before one exists; the other three add their
 * elements to the canvas that Run creates and has drawn once.
 */
using Engine;
using Engine.Platform;
using Engine.Rendering;
using Engine.UI;
using VoskEngine;
using VoskPallad;

namespace Benchmarks.UI;

using Object = global::Engine.Object;

/// <summary>
/// Measures features of animated screens: packing images into an atlas, typewriter texts, perspective images and scratch cards.
/// </summary>
sealed class ScreenBenchmark : UIBenchmark
{
    const int Images = 200;

    public override void Run()
    {
        MainThread.Claim();
        MeasurePacker();
        using var window = new Window("Screens", 1920, 1080, offscreen: true);
        Screen.Attach(window);
        Device.Start(window);
        Canvas canvas = new SceneObject("Canvas").AddComponent<Canvas>();
        RunFrame();
        MeasureText(canvas);
        MeasurePerspective(canvas);
        MeasureScratching(canvas);
    }

    static void MeasurePacker()
    {
        var rects = new RectInt[Images];
        (double time, _) = Measure(
            () =>
            {
                // A new packer in each call makes every call start with the same empty area.
                var packer = new GreedyPacker(2048, 2048);
                // The sides vary between 40 and 129 in a fixed pattern, for example 77 x 93 for
                // the second image, so results stay comparable between runs.
                for (int i = 0; i < Images; i++)
                    rects[i] = packer.Insert(40 + i * 37 % 90, 40 + i * 53 % 90);
                foreach (RectInt rect in rects)
                    packer.Remove(rect);
            },
            callsPerRound: 10
        );
        Report("time to add an image to an atlas and remove it", time / 1e3 / Images, "µs", 5);
    }

    /// <summary>
    /// No frame runs between the calls, so this covers only the start of the animation and not its
    /// progress.
    /// </summary>
    static void MeasureText(Canvas canvas)
    {
        Label label = Add<Label>(canvas, new(600f, 400f));
        string text = string.Concat(Enumerable.Repeat("<b>What</b> the <color=#ff0000>ferryman</color> says. ", 20));
        (double time, _) = Measure(() => VoskTween.DoText(label, text, 1f), callsPerRound: 20);
        Report("time to start a typewriter text of 540 characters", time / 1e6, "ms", 0.1);
        Object.DestroyImmediate(label.sceneObject);
    }

    static void MeasurePerspective(Canvas canvas)
    {
        UIPerspective effect = Add<Image>(canvas, new(90f, 90f)).sceneObject.AddComponent<UIPerspective>();
        // Four divisions per side give the 4 x 4 = 16 sections named in the report.
        effect.subdivision = 4;
        var mesh = new MeshBuilder();
        (double time, double bytes) = Measure(() => effect.ModifyMesh(mesh), callsPerRound: 1000);
        Report("time to tilt an image of 16 sections", time / 1e3, "µs", 2);
        Report("    managed memory", bytes, "bytes per frame", 0);
    }

    static void MeasureScratching(Canvas canvas)
    {
        RawImage surface = Add<RawImage>(canvas, new(1024f, 1024f));
        // The holder stays inactive until the card, its surface, its progress material and the
        // progress component are connected, so that nothing becomes active half set up.
        SceneObject holder = new("Card", active: false);
        ScratchCard card = holder.AddComponent<ScratchCard>();
        EraseProgress progress = holder.AddComponent<EraseProgress>();
        (progress.Card, card.Surface) = (card, surface.transform);
        card.Progress = new(Shader.Find("UI/ScratchProgress")!);
        holder.SetActive(true);
        RunFrame();
        card.ClearInstantly();
        (double time, _) = Measure(progress.UpdateProgress);
        Report("time to measure the progress of a scratch card, 1024 x 1024", time / 1e6, "ms", 3);
    }
}
