using Engine.Animation;

namespace Engine;

/// <summary>
/// Says when a figure plays which motion: layers of states, and parameters that decide about the ways between them. Its files end in
/// ".json" or ".controller". Once an animator has run it, it stays as it is.
/// </summary>
[ScriptApi]
public sealed class AnimatorController : AnimatorControllerBase
{
    public AnimatorParameter[] parameters = [];

    /// <summary>Lower ones first; each lies over those before it.</summary>
    [NoVAzaviz]
    public AnimatorLayer[] layers = [];

    internal override ControllerPlan Plan => field ??= new(this);

    internal override void FillIn(Span<AnimationClip?> clips)
    {
        for (int i = 0; i < clips.Length; i++)
            clips[i] = Plan.Clips[i].Exists() ? Plan.Clips[i] : null;
    }
}
