using Engine.Animation;

namespace Engine;

/// <summary>The base class of the controllers that an <see cref="Animator"/> can use.</summary>
[ScriptApi]
public abstract class AnimatorControllerBase : SettingsAsset
{
    private protected AnimatorControllerBase() { }

    /// <summary>Gets the clips that the states can play, without duplicates. Replaced clips are not included.</summary>
    public AnimationClip[] animationClips
    {
        get
        {
            var clips = new AnimationClip?[Plan?.Clips.Length ?? 0];
            CopyClipsTo(clips);
            return [.. clips.OfType<AnimationClip>().Distinct()];
        }
    }

    /// <summary>
    /// Gets the prepared form of the controller that the animators run. It is null for an override controller without a base.
    /// </summary>
    internal abstract ControllerPlan? Plan { get; }

    /// <summary>Gets a number that increases when clips are replaced.</summary>
    internal int ClipsVersion { get; private protected set; }

    /// <summary>
    /// Copies the current clips to a span, in the order of <see cref="ControllerPlan.Clips"/>. Destroyed clips become null.
    /// </summary>
    internal abstract void CopyClipsTo(Span<AnimationClip?> clips);
}
