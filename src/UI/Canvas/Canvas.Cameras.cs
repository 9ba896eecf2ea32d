namespace Engine.UI;

// Displays the canvas in cameras.
public sealed partial class Canvas
{
    const int NotShown = -1;

    int shownVersion = -1;
    int shownNumber = NotShown;

    /// <summary>
    /// Adds the batches of the canvas to the objects that cameras draw. A canvas that fills the view of its camera is sorted by
    /// its number. A canvas in the world is sorted by its distance, like all other objects.
    /// </summary>
    internal void ShowToCameras(ref int number)
    {
        int own =
            IsOverlay ? NotShown
            : renderMode == CanvasMode.World ? 0
            : ++number;
        if (shownVersion == Drawn.Version && shownNumber == own)
            return;
        // The camera of the canvas was added or removed.
        if (own == NotShown != (shownNumber == NotShown))
            CanvasUpdates.NoteOrder();
        (shownVersion, shownNumber) = (Drawn.Version, own);
        int place = 0;
        foreach (Batch batch in Drawn.Batches)
        {
            if (own == NotShown)
            {
                batch.Placed.Hide();
                continue;
            }
            ref readonly BatchKey key = ref batch.Key;
            batch.Placed.SetOrder(key.Sorting.Layer, key.Sorting.Order, own, ++place);
            batch.Placed.Show(transform, key.Material, key.Layer);
        }
    }
}
