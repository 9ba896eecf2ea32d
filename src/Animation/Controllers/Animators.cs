namespace Engine.Animation;

/// <summary>Updates all running animators, each with its clock, in the order in which they were enabled.</summary>
static class Animators
{
    static readonly List<Animator?> running = [];
    static bool isWalking;

    static Animators()
    {
        Frame.Physics.Add(() =>
            Run(static animator => animator.updateMode == AnimatorUpdateMode.FixedStep ? Time.fixedDeltaTime : null)
        );
        Frame.Animation.Add(() =>
            Run(static animator =>
                animator.updateMode switch
                {
                    AnimatorUpdateMode.FixedStep => null,
                    AnimatorUpdateMode.UnscaledTime => Animator.unscaledStep,
                    _ => Time.deltaTime,
                }
            )
        );
    }

    public static void Add(Animator animator) => running.Add(animator);

    public static void Remove(Animator animator)
    {
        int place = running.IndexOf(animator);
        if (isWalking)
            running[place] = null;
        else
            running.RemoveAt(place);
    }

    /// <summary>Updates the animators. Animators that are added during the loop are first updated in the next frame.</summary>
    static void Run(Func<Animator, float?> step)
    {
        isWalking = true;
        int count = running.Count;
        for (int i = 0; i < count; i++)
        {
            if (running[i] is not { } animator || !animator.Exists() || step(animator) is not { } seconds)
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
        isWalking = false;
        running.RemoveAll(static animator => animator is null);
    }
}
