using Engine;

namespace VoskPallad;

/// <summary>Additional methods of <see cref="Animator"/> for scripts.</summary>
public static class AnimatorExtension
{
    /// <summary>Returns the length of a clip in seconds, or 0 if the controller has no clip with this name.</summary>
    public static float GetAnimationClipLenght(this Animator animator, string name) =>
        Array.Find(animator.controller?.animationClips ?? [], clip => clip.name == name)?.length ?? 0f;

    public static bool IsInState(this Animator animator, string name, int layer = 1) =>
        animator.GetCurrentState(layer).shortNameHash == Animator.StringToHash(name);

    /// <summary>Returns whether the controller has a parameter with this name, of any type.</summary>
    public static bool HasTrigger(this Animator animator, string name) =>
        Array.Exists(animator.parameters, parameter => parameter.name == name);
}
