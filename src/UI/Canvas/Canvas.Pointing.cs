namespace Engine.UI;

// What pointers hit.
public sealed partial class Canvas
{
    static readonly List<(float Distance, Canvas Canvas, Vector2 Point)> inWorld = [];
    static readonly Comparison<(float Distance, Canvas Canvas, Vector2 Point)> nearFirst = (a, b) =>
        a.Distance.CompareTo(b.Distance);

    /// <summary>
    /// Adds the elements of all canvases that a point of the screen hits, the front one first. They are where they were seen last.
    /// </summary>
    /// <param name="also">One that is found there though it lets pointers through, to learn what lies over it.</param>
    [NoVAzaviz]
    public static void Raycast(Vector2 screenPoint, List<Graphic> results, Graphic? also = null)
    {
        inWorld.Clear();
        List<Canvas> canvases = CanvasUpdates.Canvases;
        for (int i = canvases.Count - 1; i >= 0; i--)
        {
            Canvas canvas = canvases[i];
            Camera? camera = canvas.worldCamera;
            // Nobody points at what is not shown.
            if (camera is { isActiveAndEnabled: false })
                continue;
            if (!canvas.rectTransform.ScreenPointToWorldPoint(screenPoint, camera, out Vector3 worldPoint))
                continue;
            Vector3 local = canvas.transform.InverseTransformPoint(worldPoint);
            var point = new Vector2(local.x, local.y);
            if (canvas.renderMode == CanvasMode.World && camera is not null)
                inWorld.Add((Vector3.Distance(camera.transform.position, worldPoint), canvas, point));
            else
                canvas.Drawn.FindAt(point, screenPoint, camera, results, also);
        }
        inWorld.Sort(nearFirst);
        foreach (var (_, canvas, point) in inWorld)
            canvas.Drawn.FindAt(point, screenPoint, canvas.worldCamera, results, also);
    }
}
