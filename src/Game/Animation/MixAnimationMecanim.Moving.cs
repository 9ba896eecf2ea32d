using Ambrix;
using Engine;
using ScriptHost;
using Random = Engine.Random;

namespace VoskEngine;

// Moving, standing and the states of the role.
public sealed partial class MixAnimationMecanim
{
    /// <summary>Seconds in which moving and standing go over into each other.</summary>
    const float MoveFade = 0.15f;

    bool needStateEnd;

    /// <summary>The end of a state that was asked for last; 0 when something else has begun since.</summary>
    int stateEnd;

    /// <summary>The state of the role in which the model was switched off, if that lasts until something else is asked for; else 0.</summary>
    int keptState;

    /// <summary>It takes as long as its clip, at the speed and by the clock that the model has meanwhile.</summary>
    bool IsEndingState
    {
        get
        {
            AnimatorStateInfo playing = Newest(locoLayerIdx);
            return stateEnd != 0 && playing.fullPathHash == stateEnd && playing.normalizedTime < 1f;
        }
    }

    /// <summary>The state that plays or, while another one fades in, that.</summary>
    AnimatorStateInfo Newest(int layer) =>
        animator!.IsInTransition(layer) ? animator.GetNextState(layer) : animator.GetCurrentState(layer);

    /// <param name="moveState">1 walks, 2 dodges, 3 changes places.</param>
    public void Run(int moveState = 1)
    {
        if (HotFix.Replaces(54, this, moveState))
            return;
        if (!isInited)
            return;
        animator!.SetInteger(moveStateHash, moveState);
        animator.SetBool(isRunHash, true);
        LeaveState();
        FadeTo(battleMoveHash[moveState]);
        stateEnd = 0;
    }

    public bool IsRun()
    {
        if (HotFix.Replaces(55, out bool result, this))
            return result;
        return animator!.GetBool(isRunHash);
    }

    /// <summary>The end of a state is played first.</summary>
    /// <param name="idleState">On plain ground 1, in grass 2, fire 3, a river 4, on ice 5.</param>
    public void Stand(int idleState = 1)
    {
        if (HotFix.Replaces(56, this, idleState))
            return;
        if (!isInited)
            return;
        animator!.SetInteger(idleStateHash, idleState);
        animator.SetBool(isRunHash, false);
        LeaveState();
        int state = battleIdleHash[idleState];
        if (IsEndingState)
            return;
        FadeTo(state);
        stateEnd = 0;
    }

    public void SetInBattle(bool inBattle)
    {
        if (HotFix.Replaces(61, this, inBattle))
            return;
        animator!.SetBool(isBattleHash, inBattle);
    }

    /// <summary>Enters a state of the role, see <see cref="RoleState"/>.</summary>
    public void ToState(int state = 1)
    {
        if (HotFix.Replaces(57, this, state))
            return;
        if (!isInited)
            return;
        needStateEnd = RoleState.states.TryGetValue(state, out bool needsEnd)
            ? needsEnd
            : throw new KeyNotFoundException($"there is no state {state}, only 1 to {RoleState.states.Count}");
        stateEnd = 0;
        animator!.SetInteger(stateHash, state);
        // An end that came when nothing was there to be ended must not end this one.
        animator.ResetTrigger(toStateEndHash);
        animator.SetTrigger(toStateHash);
    }

    /// <summary>Ends a state that would go on for ever.</summary>
    public void ToStateEnd()
    {
        if (HotFix.Replaces(60, this))
            return;
        if (!needStateEnd)
            return;
        animator!.SetTrigger(toStateEndHash);
        animator.Evaluate(0f);
        // Asked again while it plays already, there is no next one.
        if (animator.GetNextState(locoLayerIdx).fullPathHash is not 0 and var end)
            stateEnd = end;
    }

    /// <summary>Before the model is switched off: its states begin anew when it comes back.</summary>
    void KeepState()
    {
        int lasting =
            IsLying ? RoleState.Die
            : needStateEnd ? animator!.GetInteger(stateHash)
            : 0;
        keptState = Newest(locoLayerIdx).IsName(NameOf(lasting)) ? lasting : 0;
    }

    /// <summary>Who sat has not stood up meanwhile, nor has who lay dead, unless something else has been asked for.</summary>
    void GoOnWithState()
    {
        int state = keptState;
        keptState = 0;
        if (state == 0 || stateEnd != 0 || !animator.Exists() || animator.GetInteger(stateHash) != state)
            return;
        animator.Play(NameOf(state), locoLayerIdx, state == RoleState.Die ? 1f : 0f);
        animator.ResetTrigger(toStateHash);
    }

    static string NameOf(int state) => state == RoleState.Die ? deathAnim : $"State{state}";

    /// <summary>Whether the character is in a state of the role, whatever is asked.</summary>
    public bool IsInState(AnimatorStateInfo info) => animator!.GetInteger(stateHash) != 0;

    /// <param name="transitionTime">Seconds in which the state fades in; 0 for at once.</param>
    public void JumpToState(string state, int layerId = 0, float transitionTime = 0f)
    {
        if (HotFix.Replaces(42, this, state, layerId, transitionTime))
            return;
        if (!isInited)
            return;
        if (layerId < 0 || layerId >= animator!.layerCount)
        {
            XLog.Error($"JumpToState layer{layerId} is wrong");
            return;
        }
        if (!animator.HasState(layerId, state))
        {
            XLog.Error($"JumpToState {state} not exist");
            return;
        }
        // The clip of a hit that is broken off never tells its end.
        if (layerId == hitLayerIdx)
            ReleaseSpell();
        if (layerId == locoLayerIdx)
            keptState = 0;
        if (transitionTime != 0f)
            animator.CrossFadeInFixedTime(state, transitionTime, layerId);
        else
            animator.Play(state, layerId);
    }

    /// <summary>There is no state to be ended any more, and one that was asked for in this frame does not begin.</summary>
    void LeaveState()
    {
        needStateEnd = false;
        animator!.SetInteger(stateHash, 0);
        animator.ResetTrigger(toStateHash);
    }

    /// <summary>Characters that set off together do not keep in step.</summary>
    void FadeTo(int state) => animator!.CrossFadeInFixedTime(state, MoveFade, locoLayerIdx, Random.value);
}
