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
    static readonly Comparison<Canvas> drawingOrder = Compare;
    static bool isRegistered;
    static bool isOrderChanged;

    /// <summary>Gets the active canvases that are not part of another one, in drawing order.</summary>
    public static List<Canvas> Canvases => canvases;

    /// <summary>Gets whether any canvas is in the world. Moving a camera then changes the elements under the pointer.</summary>
    public static bool HasWorldCanvas => canvases is [{ renderMode: CanvasMode.World }, ..];

    /// <summary>Gets a number that increases whenever the contents of a canvas change or move.</summary>
    public static int ChangeCount { get; private set; }

    public static void Add(Canvas canvas)
    {
        EventSystem.Register();
        if (!canvases.Contains(canvas))
            canvases.Add(canvas);
        isOrderChanged = true;
        if (isRegistered)
            return;
        isRegistered = true;
        Frame.UILayout.Add(UpdateLayouts);
        Frame.UIMeshes.Add(UpdateContents);
        Frame.Rendering.Add(OverlayRenderer.Draw, AfterCameras);
        Screen.SizeChanged += FitAll;
    }

    public static void Remove(Canvas canvas) => canvases.Remove(canvas);

    /// <summary>Marks the drawing order of the canvases as changed.</summary>
    public static void MarkOrderChanged() => isOrderChanged = true;

    static void UpdateLayouts()
    {
        Selectable.UpdateChangedControls();
        FitAll();
        LayoutPass.Run();
    }

    static void FitAll()
    {
        for (int i = 0; i < canvases.Count; i++)
            canvases[i].Fit();
    }

    static void UpdateContents()
    {
        if (isOrderChanged)
        {
            isOrderChanged = false;
            canvases.Sort(drawingOrder);
        }
        int number = 0;
        for (int i = 0; i < canvases.Count; i++)
        {
            if (canvases[i].OwnContents.Update())
                ChangeCount++;
            canvases[i].ShowToCameras(ref number);
        }
    }

    static int Compare(Canvas a, Canvas b)
    {
        // Canvases in the world are behind those that fill the view of a camera. Overlays are in front of all others.
        int order = GetDepth(a).CompareTo(GetDepth(b));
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
    public static int GetDepth(Canvas canvas) =>
        canvas.IsOverlay ? 2
        : canvas.renderMode == CanvasMode.Camera ? 1
        : 0;
}
