using Engine.Rendering;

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

    public static void Add(Canvas canvas)
    {
        if (!canvases.Contains(canvas))
            canvases.Add(canvas);
        isOrderOld = true;
        if (hasSteps)
            return;
        hasSteps = true;
        Frame.UILayout.Add(LayOut);
        Frame.UIMeshes.Add(UpdatePictures);
        Frame.Rendering.Add(OverlayDrawing.Draw, AfterCameras);
    }

    public static void Remove(Canvas canvas) => canvases.Remove(canvas);

    /// <summary>A canvas is sorted by other numbers.</summary>
    public static void NoteOrder() => isOrderOld = true;

    static void LayOut()
    {
        for (int i = 0; i < canvases.Count; i++)
            canvases[i].Fit();
        LayoutPass.Run();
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
            canvases[i].Drawn.Update();
            canvases[i].ShowToCameras(ref number);
        }
    }

    static int Compare(Canvas a, Canvas b)
    {
        int order = a.sortingLayer.CompareTo(b.sortingLayer);
        if (order == 0)
            order = a.sortingOrder.CompareTo(b.sortingOrder);
        if (order == 0)
            order = b.planeDistance.CompareTo(a.planeDistance);
        return order != 0 ? order : a.GetInstanceID().CompareTo(b.GetInstanceID());
    }
}
