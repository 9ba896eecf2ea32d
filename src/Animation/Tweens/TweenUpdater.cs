namespace Engine.Tweens;

/// <summary>Updates all tweens in the order in which they were started, and finds the tweens of an object.</summary>
static class TweenUpdater
{
    static readonly Dictionary<Object, Tween> firstByTarget = new(ReferenceEqualityComparer.Instance);
    static readonly List<Tween> running = [];
    static double overshoot;
    static bool hasEndedTweens;

    static TweenUpdater() => Frame.Tweens.Add(UpdateAll);

    /// <summary>Returns the first tween of an object, which links to the others, or null if there is none.</summary>
    internal static Tween? GetFirst(Object target) => firstByTarget.GetValueOrDefault(target);

    internal static void Add(Tween tween)
    {
        MainThread.Check();
        if (!tween.IsListed)
            running.Add(tween);
        tween.IsListed = true;
        tween.Next = GetFirst(tween.target);
        if (tween.Next is not null)
            tween.Next.Previous = tween;
        firstByTarget[tween.target] = tween;
    }

    internal static void Remove(Tween tween)
    {
        hasEndedTweens = true;
        if (tween.Next is not null)
            tween.Next.Previous = tween.Previous;
        if (tween.Previous is not null)
            tween.Previous.Next = tween.Next;
        else if (tween.Next is not null)
            firstByTarget[tween.target] = tween.Next;
        else
            firstByTarget.Remove(tween.target);
        tween.Next = tween.Previous = null;
    }

    /// <summary>
    /// Sets the number of seconds since the end of the tween whose callback is running, or 0 after the callback. Tweens that
    /// are started in the callback are advanced by this time, so that the duration of a chain of tweens does not depend on the
    /// frame rate.
    /// </summary>
    internal static void SetOvershoot(double seconds) => overshoot = seconds;

    /// <summary>
    /// Returns the number of seconds by which a new tween is advanced, see <see cref="SetOvershoot"/>. It is limited to the
    /// duration of this frame, because a chain of tweens without a duration could otherwise accumulate any amount of time.
    /// </summary>
    internal static double GetOvershoot(bool isUnscaled) =>
        Math.Min(overshoot, isUnscaled ? Time.unscaledDeltaTime : Time.deltaTime);

    static void UpdateAll()
    {
        // Tweens that are started during the loop are added at the end and wait for the next frame.
        int count = running.Count;
        for (int i = 0; i < count; i++)
        {
            Tween tween = running[i];
            try
            {
                tween.Advance(tween.IsUnscaled ? Time.unscaledDeltaTime : Time.deltaTime);
            }
            catch (Exception e)
            {
                // Stop the tween: it would fail again in every frame.
                Debug.LogException(e, tween.target);
                tween.Kill();
            }
        }
        if (!hasEndedTweens)
            return;
        hasEndedTweens = false;
        running.RemoveAll(static tween =>
        {
            tween.IsListed = !tween.IsOver;
            return tween.IsOver;
        });
    }
}
