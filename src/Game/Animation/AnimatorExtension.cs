using Engine;

namespace VoskPallad;

/// <summary>What scripts ask of an <see cref="Animator"/> beside its own members.</summary>
public static class AnimatorExtension
{
    /// <summary>Seconds; 0 when the controller has no clip of that name.</summary>
    public static float GetAnimationClipLenght(this Animator animator, string name) =>
        Array.Find(animator.controller?.animationClips ?? [], clip => clip.name == name)?.length ?? 0f;

    public static bool IsInState(this Animator animator, string name, int layer = 1) =>
        animator.GetCurrentState(layer).shortNameHash == Animator.StringToHash(name);

    /// <summary>Whether the controller has a parameter of that name, of whatever kind.</summary>
    public static bool HasTrigger(this Animator animator, string name) =>
        Array.Exists(animator.parameters, parameter => parameter.name == name);
}
