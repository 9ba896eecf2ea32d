namespace Engine.UI;

// Finds the elements at a position on the screen.
public sealed partial class Canvas
{
    static readonly List<(float Distance, Canvas Canvas, Vector2 Point)> worldHits = [];
    static readonly Comparison<(float Distance, Canvas Canvas, Vector2 Point)> byDistance = (a, b) =>
        a.Distance.CompareTo(b.Distance);

    /// <summary>
    /// Adds the elements of all canvases at a position on the screen to the results, front to back. Elements are found where
    /// they were last drawn.
    /// </summary>
    /// <param name="alwaysIncluded">
    /// An element that is found even if it ignores pointers. The results then show which elements cover it.
    /// </param>
    [NoVAzaviz]
    public static void Raycast(Vector2 screenPoint, List<Graphic> results, Graphic? alwaysIncluded = null)
    {
        worldHits.Clear();
        List<Canvas> canvases = CanvasUpdates.Canvases;
        for (int i = canvases.Count - 1; i >= 0; i--)
        {
            Canvas canvas = canvases[i];
            Camera? camera = canvas.worldCamera;
            // A canvas is invisible while its camera is disabled.
            if (camera is { isActiveAndEnabled: false })
                continue;
            if (!canvas.rectTransform.ScreenPointToWorldPoint(screenPoint, camera, out Vector3 worldPoint))
                continue;
            Vector3 local = canvas.transform.InverseTransformPoint(worldPoint);
            var point = new Vector2(local.x, local.y);
            if (canvas.renderMode == CanvasMode.World && camera is not null)
                worldHits.Add((Vector3.Distance(camera.transform.position, worldPoint), canvas, point));
            else
                canvas.OwnContents.FindAt(point, screenPoint, camera, results, alwaysIncluded);
        }
        worldHits.Sort(byDistance);
        foreach (var (_, canvas, point) in worldHits)
            canvas.OwnContents.FindAt(point, screenPoint, canvas.worldCamera, results, alwaysIncluded);
    }
}
