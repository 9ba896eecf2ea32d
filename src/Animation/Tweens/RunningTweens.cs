namespace Engine.Tweens;

/// <summary>All tweens under way, in the order in which they were started, and those of each target.</summary>
static class RunningTweens
{
    static readonly Dictionary<Object, Tween> ofTarget = new(ReferenceEqualityComparer.Instance);
    static readonly List<Tween> running = [];
    static double leftOver;
    static bool someEnded;

    static RunningTweens() => Frame.Tweens.Add(Step);

    /// <summary>The first tween of a target; it leads to the others.</summary>
    internal static Tween? Of(Object target) => ofTarget.GetValueOrDefault(target);

    internal static void Join(Tween tween)
    {
        MainThread.Check();
        if (!tween.IsListed)
            running.Add(tween);
        tween.IsListed = true;
        tween.Next = Of(tween.target);
        if (tween.Next is not null)
            tween.Next.Previous = tween;
        ofTarget[tween.target] = tween;
    }

    internal static void Leave(Tween tween)
    {
        someEnded = true;
        if (tween.Next is not null)
            tween.Next.Previous = tween.Previous;
        if (tween.Previous is not null)
            tween.Previous.Next = tween.Next;
        else if (tween.Next is not null)
            ofTarget[tween.target] = tween.Next;
        else
            ofTarget.Remove(tween.target);
        tween.Next = tween.Previous = null;
    }

    /// <summary>
    /// By how much the tween that is calling back was over when the frame came. What is started in the callback is that far on its
    /// way already: a chain takes as long as its links, whatever the frame rate.
    /// </summary>
    internal static void SetLeftOver(double seconds) => leftOver = seconds;

    /// <summary>Never more than this frame: links without a duration could add up to any time.</summary>
    internal static double LeftOver(bool unscaled) => Math.Min(leftOver, unscaled ? Time.unscaledDeltaTime : Time.deltaTime);

    static void Step()
    {
        // What is started meanwhile stands behind these and waits for the next frame.
        int count = running.Count;
        for (int i = 0; i < count; i++)
        {
            Tween tween = running[i];
            try
            {
                tween.Step(tween.IsUnscaled ? Time.unscaledDeltaTime : Time.deltaTime);
            }
            catch (Exception e)
            {
                // It would fail in every frame, and hold up all that were started after it.
                Debug.LogException(e, tween.target);
                tween.Kill();
            }
        }
        if (!someEnded)
            return;
        someEnded = false;
        running.RemoveAll(static tween =>
        {
            tween.IsListed = !tween.IsOver;
            return tween.IsOver;
        });
    }
}
