namespace Engine.UI;

// Displays the canvas in cameras.
public sealed partial class Canvas
{
    const int HiddenNumber = -1;

    int displayedVersion = -1;
    int displayedNumber = HiddenNumber;

    /// <summary>
    /// Adds the batches of the canvas to the objects that cameras draw, or removes them if the canvas is an overlay. Canvases
    /// that fill the view of their camera are drawn in the order of these calls. A canvas in the world is sorted by its
    /// distance, like all other objects.
    /// </summary>
    /// <param name="number">The number of canvases so far that fill the view of their camera.</param>
    internal void ShowToCameras(ref int number)
    {
        int canvasNumber =
            IsOverlay ? HiddenNumber
            : renderMode == CanvasMode.World ? 0
            : ++number;
        if (displayedVersion == OwnContents.Version && displayedNumber == canvasNumber)
            return;
        // The camera of the canvas was added or removed.
        if (canvasNumber == HiddenNumber != (displayedNumber == HiddenNumber))
            CanvasUpdates.MarkOrderChanged();
        (displayedVersion, displayedNumber) = (OwnContents.Version, canvasNumber);
        int batchIndex = 0;
        foreach (Batch batch in OwnContents.Batches)
        {
            if (canvasNumber == HiddenNumber)
            {
                batch.Renderer.Hide();
                continue;
            }
            ref readonly BatchKey key = ref batch.Key;
            batch.Renderer.SetOrder(key.Sorting.Layer, key.Sorting.Order, canvasNumber, ++batchIndex);
            batch.Renderer.Show(transform, key.Material, key.Layer);
        }
    }
}
