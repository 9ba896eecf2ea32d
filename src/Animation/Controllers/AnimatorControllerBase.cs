using Engine.Animation;

namespace Engine;

/// <summary>The base class of the controllers that an <see cref="Animator"/> can use.</summary>
[ScriptApi]
public abstract class AnimatorControllerBase : SettingsAsset
{
    private protected AnimatorControllerBase() { }

    /// <summary>Gets the clips in use without duplicates.</summary>
    public AnimationClip[] animationClips
    {
        get
        {
            var clips = new AnimationClip?[Plan?.Clips.Length ?? 0];
            CopyClipsTo(clips);
            return [.. clips.OfType<AnimationClip>().Distinct()];
        }
    }

    /// <summary>Gets the plan that the animators run, or null if there is none.</summary>
    internal abstract ControllerPlan? Plan { get; }

    /// <summary>Gets a number that increases when clips are replaced.</summary>
    internal int ClipsVersion { get; private protected set; }

    /// <summary>Returns the current clips in the order of the plan's clips. Clips that do not exist any more are null.</summary>
    internal abstract void CopyClipsTo(Span<AnimationClip?> clips);
}
