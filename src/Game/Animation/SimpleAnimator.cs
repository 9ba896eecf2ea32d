using Engine;
using ScriptHost;

namespace VoskEngine;

/// <summary>
/// Steers a model that does not fight, such as one on a screen or somebody to talk to, through the <see cref="Animator"/> beside it.
/// Its controllers have the triggers and numbers that are used here.
/// </summary>
[ScriptApi]
public sealed partial class SimpleAnimator : ClipLoadingDriver
{
    const string Move = "Move";
    const string Talk = "conversation";
    const string LoopEnd = "LoopEnd";

    /// <summary>What it has been asked for last, if that goes on until something else is asked for: moving or talking.</summary>
    string? goesOn;

    bool isEndAsked;

    public override void OnCreate() => HotFix.Replaces(387, this);

    /// <summary>When the model comes back its states begin anew, but whoever is on the way or talks still does.</summary>
    public override void OnEnable()
    {
        if (goesOn is not null && animator.Exists())
            animator.SetTrigger(goesOn);
    }

    public override void OnDestroy()
    {
        if (HotFix.Replaces(406, this))
            return;
        ClearLoadedAnimator();
    }

    /// <summary>Nobody stands or moves any more who was to before.</summary>
    public void Trigger(string trigger)
    {
        if (HotFix.Replaces(388, this, trigger))
            return;
        if (!animator.Exists())
            return;
        animator.ResetTrigger("Idle");
        animator.ResetTrigger(Move);
        // An end that came when nothing was there to be ended must not end this.
        if (isEndAsked)
            animator.ResetTrigger(LoopEnd);
        animator.SetTrigger(trigger);
        isEndAsked = trigger == LoopEnd;
        goesOn = trigger switch
        {
            Move or Talk => trigger,
            // Only a talk has an end.
            LoopEnd when goesOn == Move => Move,
            _ => null,
        };
    }

    public void SetInteger(string key, int value)
    {
        if (HotFix.Replaces(389, this, key, value))
            return;
        if (animator.Exists())
            animator.SetInteger(key, value);
    }

    public void SetFloat(string key, float value)
    {
        if (HotFix.Replaces(390, this, key, value))
            return;
        if (animator.Exists())
            animator.SetFloat(key, value);
    }

    public void SetBool(string key, bool value)
    {
        if (HotFix.Replaces(391, this, key, value))
            return;
        if (animator.Exists())
            animator.SetBool(key, value);
    }

    public void Stand(int state = 0)
    {
        if (HotFix.Replaces(392, this, state))
            return;
        Begin("idleState", state, "Idle");
    }

    /// <param name="speedBlend">How fast the motion is, from walking on.</param>
    public void Run(int state = 0, float speedBlend = 0f)
    {
        if (HotFix.Replaces(393, this, state, speedBlend))
            return;
        if (animator.Exists())
            animator.SetFloat("blend", speedBlend);
        Begin("moveState", state, Move);
    }

    public void Reaction(int state = 0)
    {
        if (HotFix.Replaces(394, this, state))
            return;
        Begin("reactionState", state, "Reaction");
    }

    public void Conversation(int state = 0)
    {
        if (HotFix.Replaces(395, this, state))
            return;
        Begin("conversationState", state, Talk);
    }

    /// <summary>Ends what would go on for ever.</summary>
    public void PlayLoopEnd()
    {
        if (HotFix.Replaces(396, this))
            return;
        Trigger(LoopEnd);
    }

    /// <summary>Plays a state from a place in its motion, 0 to 1, or from so many seconds on.</summary>
    public void AnimatorPlay(string stateId, int layerId, float timeOffset, float speed = 1f, bool isNormalized = true)
    {
        if (HotFix.Replaces(407, this, stateId, layerId, timeOffset, speed, isNormalized))
            return;
        Play(stateId, layerId, timeOffset, speed, isNormalized);
        // What plays on another layer does not end it.
        if (layerId <= 0)
            goesOn = null;
    }

    void Begin(string parameter, int state, string trigger)
    {
        if (!animator.Exists())
            return;
        animator.SetInteger(parameter, state);
        Trigger(trigger);
    }
}
