/*
 * Times scrolling in a linear list, a grid and a tree, and then the opening of a copied screen.
 * Run creates the one canvas that all sections share, and each section destroys what it built, so
 * that leftovers do not slow the frames of the next. The scrolling sections start in the middle of
 * their content and shift it slightly before each frame, through MeasureFrames. For the list and
 * the grid, the time of the short version sets the goal for the long one, which shows whether the
 * cost grows with the length.
 */
using System.Runtime.InteropServices;
using Engine;
using Engine.Platform;
using Engine.Rendering;
using Engine.UI;
using VoskEngine;

namespace Benchmarks.UI;

using Object = global::Engine.Object;

/// <summary>
/// Measures the scrolling of lists with different lengths, and the opening of a screen. Mesa's no-op driver ignores all calls.
/// </summary>
sealed partial class ListBenchmark : UIBenchmark
{
    const int Elements = 300;

    /// <summary>
    /// Run assigns it before it calls any of the methods that add elements to it.
    /// </summary>
    Canvas canvas = null!;

    public override void Run()
    {
        // Must run before the window and the device load the driver. The libc function is needed
        // because .NET keeps its own copy of the environment on Unix, which native libraries do
        // not see.
        setenv("GALLIUM_NOOP", "true", 1);
        MainThread.Claim();
        using var window = new Window("Lists", 1920, 1080, offscreen: true);
        Screen.Attach(window);
        Device.Start(window);
        canvas = new SceneObject("Canvas").AddComponent<Canvas>();

        // Zero means that no shorter list has been reported yet. The list of 100 entries therefore
        // has no goal, and the one of 100,000 may take at most 1.2 times as long.
        double shortListTime = 0.0;
        // The first list is a warm-up and is not reported.
        foreach (int length in (int[])[10, 100, 100_000])
        {
            ScrollView view = CreateScrollView();
            var list = new VerticalScrollList(view, view.content!.GetChild(0).sceneObject, new() { gap = 4f });
            list.AddRange(Enumerable.Range(0, length));
            list.ScrollToItem(length / 2);
            RunFrame();
            float centerY = view.content.anchoredPosition.y;
            // Both measurements continue this counter. The first alternates between offsets of 1
            // and 0; the second moves by 64 units, an entry's height of 60 plus the gap of 4, and
            // jumps back after an offset of 19 entries.
            int step = 0;
            // Scroll back and forth within an item, then from item to item.
            (double time, double bytes) = MeasureFrames(() => view.content.anchoredPosition = new(0f, centerY + ++step % 2));
            (double newItemTime, _) = MeasureFrames(() => view.content.anchoredPosition = new(0f, centerY + ++step % 20 * 64f));
            if (length > 10)
            {
                Report(
                    $"frame time, scrolling {length:N0} entries",
                    time / 1e6,
                    "ms",
                    shortListTime == 0.0 ? null : shortListTime * 1.2 / 1e6
                );
                Report("    managed memory", bytes, "bytes per frame", 0);
                Report("    frame time with a new item in each frame", newItemTime / 1e6, "ms");
                shortListTime = time;
            }
            Object.DestroyImmediate(view.sceneObject);
        }
        MeasureGrid();
        MeasureTree();
        MeasureScreen();
    }

    void MeasureGrid()
    {
        // Works like the time in Run: the small grid has no goal and sets that of the large one.
        double shortListTime = 0.0;
        foreach (int length in (int[])[100, 100_000])
        {
            ScrollView view = CreateScrollView();
            view.horizontal = false;
            HorizontalGridScrollList grid = view.sceneObject.AddComponent<HorizontalGridScrollList>();
            grid.RowCount = 15;
            grid.InitData(length, null, null);
            grid.ShowIndex(length / 2, 0f);
            float centerY = grid.GetContentPos().y;
            int step = 0;
            (double time, double bytes) = MeasureFrames(() => view.content!.anchoredPosition = new(0f, centerY + ++step % 2));
            Report(
                $"frame time, scrolling a grid of {length:N0} entries",
                time / 1e6,
                "ms",
                shortListTime == 0.0 ? null : shortListTime * 1.2 / 1e6
            );
            Report("    managed memory", bytes, "bytes per frame", 0);
            shortListTime = time;
            Object.DestroyImmediate(view.sceneObject);
        }
    }

    void MeasureTree()
    {
        (double without, _) = MeasureFrames(() => { });
        ScrollView view = CreateScrollView();
        VerticalTreeScrollList tree = view.sceneObject.AddComponent<VerticalTreeScrollList>();
        // Entries with one index are at the top level and get 99 children, all others get none.
        // With 100 top-level entries this makes 100 + 100 * 99 = 10,000.
        tree.SetSettingCallBack(entry => entry.SetNodeArr(entry.IndexArr.Length == 1 ? 99 : 0));
        tree.InitData(100, null, null);
        tree.SetUnfoldAll(true);
        // Scrolling alternates by one unit, and the later height change alternates between 101 and
        // 100, so each call really changes something. There, SetPosY is multiplied by zero only to
        // call it within the expression: it runs before the height is assigned and adds nothing to
        // it.
        int step = 0;
        (double time, double bytes) = MeasureFrames(() => view.content!.anchoredPosition = new(0f, 50_000f + ++step % 2));
        // The time of a frame before the tree existed is subtracted, which leaves the tree's own
        // share.
        Report("frame time, scrolling a tree of 10,000 visible entries", (time - without) / 1e6, "ms", 0.1);
        Report("    managed memory", bytes, "bytes per frame", 0);
        (time, _) = Measure(() => tree.GetEntity([50, 5])!.ItemHeight = 100f + ++step % 2 + 0f * tree.SetPosY(50_000f), 20);
        Report("    time to change the height of an entry", time / 1e6, "ms", 0.1);
        Object.DestroyImmediate(view.sceneObject);
    }

    /// <summary>Measures copying and drawing a template with many elements, half of which are labels.</summary>
    void MeasureScreen()
    {
        // The template is inactive and not below the canvas, so the measured frames draw only its
        // copy.
        var template = new SceneObject("Screen", active: false);
        Add<Image>(canvas, new(1f, 1f)).transform.SetParent(template.transform);
        // Starts at 1 because the background is the first element. Odd numbers become labels,
        // which gives 150 labels and, with the background, 150 images.
        for (int i = 1; i < Elements; i++)
        {
            UIComponent element = i % 2 == 0 ? Add<Image>(canvas, new(90f, 30f)) : Add<Label>(canvas, new(90f, 30f));
            if (element is Label label)
                label.text = $"Number {i}";
            element.transform.SetParent(template.transform, worldPositionStays: false);
            element.rectTransform.anchoredPosition = new(i % 20 * 94f - 900f, i / 20 * 34f - 250f);
        }
        (double time, _) = Measure(
            () =>
            {
                SceneObject screen = Object.Instantiate(template, canvas.transform);
                screen.SetActive(true);
                RunFrame();
                // Destroying the copy within the measured call keeps screens from piling up, but
                // its time counts towards the result.
                Object.DestroyImmediate(screen);
            },
            callsPerRound: 5
        );
        Report($"time to open a screen with {Elements} elements", time / 1e6, "ms", 8);
    }

    /// <summary>
    /// Builds a masked view whose content has one child, an entry 60 units high. Run passes that
    /// child to the list as its item, so it must stay the first child of the content.
    /// </summary>
    ScrollView CreateScrollView()
    {
        ScrollView view = Add<Image>(canvas, new(400f, 800f)).sceneObject.AddComponent<ScrollView>();
        view.sceneObject.AddComponent<RectMask>();
        view.content = Add<Image>(view, new(400f, 800f)).rectTransform;
        Add<Label>(Add<Image>(view.content, new(400f, 60f)), new(400f, 60f)).text = "An entry";
        return view;
    }

    /// <summary>
    /// The change comes before the frame, so that the same call also pays for the layout and
    /// drawing it causes.
    /// </summary>
    static (double Time, double Bytes) MeasureFrames(Action change) =>
        Measure(
            () =>
            {
                change();
                RunFrame();
            },
            callsPerRound: 100
        );

    [LibraryImport("libc", StringMarshalling = StringMarshalling.Utf8)]
    private static partial int setenv(string name, string value, int overwrite);
}
