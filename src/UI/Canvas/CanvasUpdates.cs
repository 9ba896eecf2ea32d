using Engine.Events;

namespace Engine.UI;

/// <summary>
/// The UI's steps of the frame: canvases take their places, layouts find theirs, elements that have changed make their meshes, and
/// those canvases are drawn that no camera shows.
/// </summary>
static class CanvasUpdates
{
    /// <summary>After all cameras, which leave a finished picture.</summary>
    const int AfterCameras = 1000;

    static readonly List<Canvas> canvases = [];
    static readonly Comparison<Canvas> fromBackToFront = Compare;
    static bool hasSteps;
    static bool isOrderOld;

    /// <summary>The running canvases that stand below no other one, in the order in which they are drawn.</summary>
    public static List<Canvas> Canvases => canvases;

    /// <summary>Some stand in the world, where cameras pass them.</summary>
    public static bool IsInWorld => canvases is [{ renderMode: CanvasMode.World }, ..];

    /// <summary>Grows whenever a canvas shows something else, or something elsewhere.</summary>
    public static int Changes { get; private set; }

    public static void Add(Canvas canvas)
    {
        EventSystem.Begin();
        if (!canvases.Contains(canvas))
            canvases.Add(canvas);
        isOrderOld = true;
        if (hasSteps)
            return;
        hasSteps = true;
        Frame.UILayout.Add(LayOut);
        Frame.UIMeshes.Add(UpdatePictures);
        Frame.Rendering.Add(OverlayDrawing.Draw, AfterCameras);
        Screen.SizeChanged += FitAll;
    }

    public static void Remove(Canvas canvas) => canvases.Remove(canvas);

    /// <summary>A canvas is sorted by other numbers.</summary>
    public static void NoteOrder() => isOrderOld = true;

    static void LayOut()
    {
        Selectable.UpdateLooks();
        FitAll();
        LayoutPass.Run();
    }

    static void FitAll()
    {
        for (int i = 0; i < canvases.Count; i++)
            canvases[i].Fit();
    }

    static void UpdatePictures()
    {
        if (isOrderOld)
        {
            isOrderOld = false;
            canvases.Sort(fromBackToFront);
        }
        int number = 0;
        for (int i = 0; i < canvases.Count; i++)
        {
            if (canvases[i].Drawn.Update())
                Changes++;
            canvases[i].ShowToCameras(ref number);
        }
    }

    static int Compare(Canvas a, Canvas b)
    {
        // The world lies behind the screens of cameras, and all of it behind what no camera shows.
        int order = Depth(a).CompareTo(Depth(b));
        if (order == 0)
            order = a.sortingLayer.CompareTo(b.sortingLayer);
        if (order == 0)
            order = a.sortingOrder.CompareTo(b.sortingOrder);
        if (order == 0)
            order = b.planeDistance.CompareTo(a.planeDistance);
        return order != 0 ? order : a.GetInstanceID().CompareTo(b.GetInstanceID());
    }

    /// <summary>2 for what is drawn over the window, 1 for the screens of cameras, 0 for the world.</summary>
    public static int Depth(Canvas canvas) =>
        canvas.IsOverlay ? 2
        : canvas.renderMode == CanvasMode.Camera ? 1
        : 0;
}
