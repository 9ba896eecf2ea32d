using Engine.Events;

namespace Engine.UI;

/// <summary>
/// Runs the steps of the UI in each frame: positions canvases, updates layouts, rebuilds the meshes of changed elements, and
/// draws the canvases that have no camera.
/// </summary>
static class CanvasUpdates
{
    /// <summary>The order of the overlay drawing, which runs after all cameras have finished.</summary>
    const int AfterCameras = 1000;

    static readonly List<Canvas> canvases = [];
    static readonly Comparison<Canvas> fromBackToFront = Compare;
    static bool hasSteps;
    static bool isOrderOld;

    /// <summary>Gets the active canvases that are not part of another one, in drawing order.</summary>
    public static List<Canvas> Canvases => canvases;

    /// <summary>Gets whether any canvas is in the world. Moving a camera then changes the elements under the pointer.</summary>
    public static bool IsInWorld => canvases is [{ renderMode: CanvasMode.World }, ..];

    /// <summary>Gets a number that increases whenever the contents of a canvas change or move.</summary>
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

    /// <summary>Marks the drawing order of the canvases as changed.</summary>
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
        // Canvases in the world are behind those that fill the view of a camera. Overlays are in front of all others.
        int order = Depth(a).CompareTo(Depth(b));
        if (order == 0)
            order = a.sortingLayer.CompareTo(b.sortingLayer);
        if (order == 0)
            order = a.sortingOrder.CompareTo(b.sortingOrder);
        if (order == 0)
            order = b.planeDistance.CompareTo(a.planeDistance);
        return order != 0 ? order : a.GetInstanceID().CompareTo(b.GetInstanceID());
    }

    /// <summary>
    /// Returns 2 for an overlay, 1 for a canvas that fills the view of its camera, and 0 for a canvas in the world.
    /// </summary>
    public static int Depth(Canvas canvas) =>
        canvas.IsOverlay ? 2
        : canvas.renderMode == CanvasMode.Camera ? 1
        : 0;
}
