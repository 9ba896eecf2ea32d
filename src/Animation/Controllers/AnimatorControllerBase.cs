using Engine.Animation;

namespace Engine;

/// <summary>What an <see cref="Animator"/> can run: a controller, or one whose clips are replaced.</summary>
[ScriptApi]
public abstract class AnimatorControllerBase : SettingsAsset
{
    private protected AnimatorControllerBase() { }

    /// <summary>The clips in use, each once.</summary>
    public AnimationClip[] animationClips
    {
        get
        {
            var clips = new AnimationClip?[Plan?.Clips.Length ?? 0];
            FillIn(clips);
            return [.. clips.OfType<AnimationClip>().Distinct()];
        }
    }

    /// <summary>Null when nothing is there that could run.</summary>
    internal abstract ControllerPlan? Plan { get; }

    /// <summary>Grows when other clips are in use.</summary>
    internal int ClipsVersion { get; private protected set; }

    /// <summary>Tells what is played in the places of the plan's clips.</summary>
    internal abstract void FillIn(Span<AnimationClip?> clips);
}
