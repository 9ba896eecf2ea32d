using Engine;
using Engine.Events;

namespace VoskEngine;

/// <summary>
/// Positions the items of a list, and repeats this if a callback has moved or changed the list. The number of repetitions is
/// limited, because some callbacks change the list each time.
/// </summary>
/// <param name="placeItems">Positions the items. Returns false if it must be called again.</param>
sealed class ItemPlacer(Func<bool> placeItems)
{
    public const int MaxIterations = 10;
    bool isRunning;

    /// <summary>
    /// Gets whether a callback has requested to position the items again, which happens after the current pass.
    /// </summary>
    public bool IsRepeatRequested { get; private set; }

    public void Run()
    {
        IsRepeatRequested = isRunning;
        if (isRunning)
            return;
        isRunning = true;
        for (int iteration = 0; iteration < MaxIterations && !placeItems(); iteration++)
            IsRepeatRequested = false;
        isRunning = IsRepeatRequested = false;
    }

    /// <summary>
    /// Makes items that scripts moved elsewhere, for example while dragging, children of the content again. In a copied list, the
    /// items that were copied with it are destroyed, because the list creates its own.
    /// </summary>
    public static void ReattachItems(List<SceneObject> items, Transform? content, bool isCopied)
    {
        foreach (SceneObject item in items)
            if (isCopied)
                Engine.Object.Destroy(item);
            else if (item.Exists())
                item.transform.SetParent(content);
        if (isCopied)
            items.Clear();
    }

    /// <summary>
    /// Deactivates an item before it displays another entry. This ends text input, drags, presses and selections in the item,
    /// which were meant for the previous entry.
    /// </summary>
    public static void DeactivateItem(SceneObject item)
    {
        EventSystem.CancelPress(item.transform);
        if (EventSystem.current.selected is { } selectedObject && selectedObject.transform.IsChildOf(item.transform))
            EventSystem.current.selected = null;
        item.SetActive(false);
    }
}
