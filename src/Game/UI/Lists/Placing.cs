using Engine;
using Engine.Events;

namespace VoskEngine;

/// <summary>
/// Gives the items of a list their places, and does so again when a callback has moved or changed the list meanwhile. Some change
/// something every time, so it gives up after a few rounds.
/// </summary>
/// <param name="place">Returns false when all has to be looked at again.</param>
sealed class Placing(Func<bool> place)
{
    public const int MostRounds = 10;
    bool isRunning;

    /// <summary>A callback has asked for it, which waits until the present round is over.</summary>
    public bool IsAskedAgain { get; private set; }

    public void Run()
    {
        IsAskedAgain = isRunning;
        if (isRunning)
            return;
        isRunning = true;
        for (int round = 0; round < MostRounds && !place(); round++)
            IsAskedAgain = false;
        isRunning = IsAskedAgain = false;
    }

    /// <summary>
    /// Has the items of a list ready for being filled. Scripts may have carried some out of it with a drag. A copied list has none of its own
    /// yet: those that were copied with it go.
    /// </summary>
    public static void TakeBack(List<SceneObject> made, Transform? content, bool isCopied)
    {
        foreach (SceneObject item in made)
            if (isCopied)
                Engine.Object.Destroy(item);
            else if (item.Exists())
                item.transform.SetParent(content);
        if (isCopied)
            made.Clear();
    }

    /// <summary>
    /// Has an item ready for another entry: keys that went to something in it are not meant for that, as what somebody writes into a field.
    /// </summary>
    public static void TakeKeysFrom(Transform item)
    {
        if (EventSystem.current.selected is { } chosen && chosen.transform.IsChildOf(item))
            EventSystem.current.selected = null;
    }
}
