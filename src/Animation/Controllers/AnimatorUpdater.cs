namespace Engine.Animation;

/// <summary>Updates all running animators, each with its clock, in the order in which they were enabled.</summary>
static class AnimatorUpdater
{
    static readonly List<Animator?> animators = [];
    static bool isUpdating;

    static AnimatorUpdater()
    {
        Frame.Physics.Add(() =>
            UpdateAll(static animator => animator.updateMode == AnimatorUpdateMode.FixedStep ? Time.fixedDeltaTime : null)
        );
        Frame.Animation.Add(() =>
            UpdateAll(static animator =>
                animator.updateMode switch
                {
                    AnimatorUpdateMode.FixedStep => null,
                    AnimatorUpdateMode.UnscaledTime => Animator.limitedUnscaledDeltaTime,
                    _ => Time.deltaTime,
                }
            )
        );
    }

    public static void Add(Animator animator) => animators.Add(animator);

    public static void Remove(Animator animator)
    {
        int index = animators.IndexOf(animator);
        if (isUpdating)
            animators[index] = null;
        else
            animators.RemoveAt(index);
    }

    /// <summary>
    /// Updates the animators for which the function returns an elapsed time in seconds. Animators that are enabled during the
    /// call are not included.
    /// </summary>
    static void UpdateAll(Func<Animator, float?> getElapsedTime)
    {
        isUpdating = true;
        int count = animators.Count;
        for (int i = 0; i < count; i++)
        {
            if (animators[i] is not { } animator || !animator.Exists() || getElapsedTime(animator) is not { } seconds)
                continue;
            try
            {
                animator.Run(seconds);
            }
            catch (Exception e)
            {
                Debug.LogException(e, animator);
            }
        }
        isUpdating = false;
        animators.RemoveAll(static animator => animator is null);
    }
}
