using Engine.Animation;

namespace Engine;

/// <summary>
/// Controls which animations a character plays. A controller has layers of states, and parameters that control the transitions
/// between the states. Its files have the extension ".json" or ".controller". Changes have no effect once an animator has used
/// the controller.
/// </summary>
[ScriptApi]
public sealed class AnimatorController : AnimatorControllerBase
{
    public AnimatorParameter[] parameters = [];

    /// <summary>The layers. Each layer is applied on top of the previous layers.</summary>
    [NoVAzaviz]
    public AnimatorLayer[] layers = [];

    internal override ControllerPlan Plan => field ??= new(this);

    internal override void CopyClipsTo(Span<AnimationClip?> clips)
    {
        for (int i = 0; i < clips.Length; i++)
            clips[i] = Plan.Clips[i].Exists() ? Plan.Clips[i] : null;
    }
}
