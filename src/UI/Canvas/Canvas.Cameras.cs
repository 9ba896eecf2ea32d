namespace Engine.UI;

// How cameras see the canvas.
public sealed partial class Canvas
{
    const int NotShown = -1;

    int shownVersion = -1;
    int shownNumber = NotShown;

    /// <summary>
    /// Lets cameras see what the canvas draws. One that fills the view of its camera is sorted by its number; one in the world by its
    /// distance, like all else there.
    /// </summary>
    internal void ShowToCameras(ref int number)
    {
        int own =
            IsOverlay ? NotShown
            : renderMode == CanvasMode.World ? 0
            : ++number;
        if (shownVersion == Drawn.Version && shownNumber == own)
            return;
        // Its camera has appeared or gone.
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
