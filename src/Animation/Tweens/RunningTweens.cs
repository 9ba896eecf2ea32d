namespace Engine.Tweens;

/// <summary>Updates all tweens in the order in which they were started, and finds the tweens of an object.</summary>
static class RunningTweens
{
    static readonly Dictionary<Object, Tween> ofTarget = new(ReferenceEqualityComparer.Instance);
    static readonly List<Tween> running = [];
    static double leftOver;
    static bool someEnded;

    static RunningTweens() => Frame.Tweens.Add(Step);

    /// <summary>Returns the first tween of an object, which links to the others, or null if there is none.</summary>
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
    /// Sets the time by which the tween that is calling its callback had already ended. Tweens that are started in the callback
    /// are advanced by this time, so that the duration of a chain of tweens does not depend on the frame rate.
    /// </summary>
    internal static void SetLeftOver(double seconds) => leftOver = seconds;

    /// <summary>
    /// Returns the time by which a new tween is advanced. It is limited to the duration of this frame, because a chain of tweens
    /// without a duration could otherwise accumulate any amount of time.
    /// </summary>
    internal static double LeftOver(bool unscaled) => Math.Min(leftOver, unscaled ? Time.unscaledDeltaTime : Time.deltaTime);

    static void Step()
    {
        // Tweens that are started during the loop are added at the end and wait for the next frame.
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
                // Stop the tween: it would fail again in every frame.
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
