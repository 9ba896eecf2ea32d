using Engine;
using ScriptHost;

namespace VoskEngine;

/// <summary>
/// Controls a model that does not fight, such as a character in a menu or a dialogue partner, through its <see cref="Animator"/>.
/// The controller must have the triggers and parameters that this class uses.
/// </summary>
[ScriptApi]
public sealed partial class SimpleAnimator : ClipLoadingDriver
{
    const string Move = "Move";
    const string Talk = "conversation";
    const string LoopEnd = "LoopEnd";

    /// <summary>
    /// The trigger of the current movement or conversation, which continues until another action is requested; null during other
    /// actions.
    /// </summary>
    string? continuingTrigger;

    bool isEndRequested;

    public override void OnCreate() => HotFix.Replaces(387, this);

    /// <summary>
    /// Restarts a movement or conversation after the model was deactivated, because its animation states are then reset.
    /// </summary>
    public override void OnEnable()
    {
        if (continuingTrigger is not null && animator.Exists())
            animator.SetTrigger(continuingTrigger);
    }

    public override void OnDestroy()
    {
        if (HotFix.Replaces(406, this))
            return;
        ClearLoadedAnimator();
    }

    /// <summary>Sets a trigger of the controller. Pending triggers for standing and moving are cancelled.</summary>
    public void Trigger(string trigger)
    {
        if (HotFix.Replaces(388, this, trigger))
            return;
        if (!animator.Exists())
            return;
        animator.ResetTrigger("Idle");
        animator.ResetTrigger(Move);
        // An unused end trigger must not end the new action.
        if (isEndRequested)
            animator.ResetTrigger(LoopEnd);
        animator.SetTrigger(trigger);
        isEndRequested = trigger == LoopEnd;
        continuingTrigger = trigger switch
        {
            Move or Talk => trigger,
            // Only a conversation can be ended with this trigger.
            LoopEnd when continuingTrigger == Move => Move,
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
        StartAction("idleState", state, "Idle");
    }

    /// <summary>Starts a movement animation.</summary>
    /// <param name="speedBlend">
    /// The value of the parameter "blend", which selects the speed of the movement; 0 is walking.
    /// </param>
    public void Run(int state = 0, float speedBlend = 0f)
    {
        if (HotFix.Replaces(393, this, state, speedBlend))
            return;
        if (animator.Exists())
            animator.SetFloat("blend", speedBlend);
        StartAction("moveState", state, Move);
    }

    public void Reaction(int state = 0)
    {
        if (HotFix.Replaces(394, this, state))
            return;
        StartAction("reactionState", state, "Reaction");
    }

    public void Conversation(int state = 0)
    {
        if (HotFix.Replaces(395, this, state))
            return;
        StartAction("conversationState", state, Talk);
    }

    /// <summary>Ends a conversation, which otherwise continues until another action is requested.</summary>
    public void PlayLoopEnd()
    {
        if (HotFix.Replaces(396, this))
            return;
        Trigger(LoopEnd);
    }

    /// <summary>
    /// Plays a state from a given time, which is a fraction of the clip from 0 to 1 or, if <paramref name="isNormalized"/> is
    /// false, a number of seconds.
    /// </summary>
    public void AnimatorPlay(string stateId, int layerId, float timeOffset, float speed = 1f, bool isNormalized = true)
    {
        if (HotFix.Replaces(407, this, stateId, layerId, timeOffset, speed, isNormalized))
            return;
        Play(stateId, layerId, timeOffset, speed, isNormalized);
        // A state on another layer does not end the current action.
        if (layerId <= 0)
            continuingTrigger = null;
    }

    void StartAction(string parameter, int state, string trigger)
    {
        if (!animator.Exists())
            return;
        animator.SetInteger(parameter, state);
        Trigger(trigger);
    }
}
