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
    /// Puts an item away before it shows another entry: what somebody does to something in it, as writing, pulling, pressing or choosing, is
    /// not meant for that.
    /// </summary>
    public static void PutAway(SceneObject item)
    {
        EventSystem.ForgetPress(item.transform);
        if (EventSystem.current.selected is { } chosen && chosen.transform.IsChildOf(item.transform))
            EventSystem.current.selected = null;
        item.SetActive(false);
    }
}
