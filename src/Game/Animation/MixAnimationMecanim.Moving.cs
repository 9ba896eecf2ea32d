using Ambrix;
using Engine;
using ScriptHost;
using Random = Engine.Random;

namespace VoskEngine;

// Movement, idle states and role states.
public sealed partial class MixAnimationMecanim
{
    /// <summary>The fade time in seconds between movement and idle states.</summary>
    const float MoveFadeDuration = 0.15f;

    bool needStateEnd;

    /// <summary>
    /// The hash of the state that plays the ending animation of the last role state, or 0 if another movement, idle or role
    /// state was started since then.
    /// </summary>
    int endingStateHash;

    /// <summary>
    /// The role state to restore when the character is reactivated, or 0. Only role states that do not end automatically are
    /// restored.
    /// </summary>
    int savedState;

    /// <summary>
    /// Gets whether the ending animation of a role state is playing. The animator is queried, because a stored end time would
    /// become wrong when the speed or the time mode of the animator changes.
    /// </summary>
    bool IsEndingState
    {
        get
        {
            AnimatorStateInfo current = GetLatestState(locoLayerIdx);
            return endingStateHash != 0 && current.fullPathHash == endingStateHash && current.normalizedTime < 1f;
        }
    }

    /// <summary>Returns the state that is fading in, or the current state if there is no transition.</summary>
    AnimatorStateInfo GetLatestState(int layer) =>
        animator!.IsInTransition(layer) ? animator.GetNextState(layer) : animator.GetCurrentState(layer);

    /// <summary>Starts a movement animation.</summary>
    /// <param name="moveState">The type of movement: 1 = walk, 2 = dodge, 3 = change places.</param>
    public void Run(int moveState = 1)
    {
        if (HotFix.Replaces(54, this, moveState))
            return;
        if (!isInited)
            return;
        animator!.SetInteger(moveStateHash, moveState);
        animator.SetBool(isRunHash, true);
        LeaveRoleState();
        FadeTo(battleMoveHash[moveState]);
        endingStateHash = 0;
    }

    public bool IsRun()
    {
        if (HotFix.Replaces(55, out bool result, this))
            return result;
        return animator!.GetBool(isRunHash);
    }

    /// <summary>Lets the character stand still. The ending animation of a role state is completed first.</summary>
    /// <param name="idleState">The type of ground: 1 = plain, 2 = grass, 3 = fire, 4 = river, 5 = ice.</param>
    public void Stand(int idleState = 1)
    {
        if (HotFix.Replaces(56, this, idleState))
            return;
        if (!isInited)
            return;
        animator!.SetInteger(idleStateHash, idleState);
        animator.SetBool(isRunHash, false);
        LeaveRoleState();
        int state = battleIdleHash[idleState];
        if (IsEndingState)
            return;
        FadeTo(state);
        endingStateHash = 0;
    }

    public void SetInBattle(bool inBattle)
    {
        if (HotFix.Replaces(61, this, inBattle))
            return;
        animator!.SetBool(isBattleHash, inBattle);
    }

    /// <summary>Enters a role state, see <see cref="RoleState"/>.</summary>
    public void ToState(int state = 1)
    {
        if (HotFix.Replaces(57, this, state))
            return;
        if (!isInited)
            return;
        needStateEnd = RoleState.states.TryGetValue(state, out bool needsEnd)
            ? needsEnd
            : throw new KeyNotFoundException($"Unknown role state {state}: expected 1 to {RoleState.states.Count}.");
        endingStateHash = 0;
        animator!.SetInteger(stateHash, state);
        // An unused end trigger from an earlier state must not end the new state.
        animator.ResetTrigger(toStateEndHash);
        animator.SetTrigger(toStateHash);
    }

    /// <summary>
    /// Ends the current role state with its ending animation. Does nothing for role states that end automatically.
    /// </summary>
    public void ToStateEnd()
    {
        if (HotFix.Replaces(60, this))
            return;
        if (!needStateEnd)
            return;
        animator!.SetTrigger(toStateEndHash);
        animator.Evaluate(0f);
        // If the method is called again during the ending animation, there is no next state.
        if (animator.GetNextState(locoLayerIdx).fullPathHash is not 0 and var endHash)
            endingStateHash = endHash;
    }

    /// <summary>
    /// Stores the current role state for <see cref="RestoreRoleState"/>, because deactivation resets the animations of the
    /// character.
    /// </summary>
    void SaveRoleState()
    {
        int continuingState =
            IsLying ? RoleState.Die
            : needStateEnd ? animator!.GetInteger(stateHash)
            : 0;
        savedState = GetLatestState(locoLayerIdx).IsName(GetStateName(continuingState)) ? continuingState : 0;
    }

    /// <summary>
    /// Returns a reactivated character to its previous role state, unless another state was requested since then.
    /// </summary>
    void RestoreRoleState()
    {
        int state = savedState;
        savedState = 0;
        if (state == 0 || endingStateHash != 0 || !animator.Exists() || animator.GetInteger(stateHash) != state)
            return;
        animator.Play(GetStateName(state), locoLayerIdx, state == RoleState.Die ? 1f : 0f);
        animator.ResetTrigger(toStateHash);
    }

    static string GetStateName(int state) => state == RoleState.Die ? deathAnim : $"State{state}";

    /// <summary>Returns whether the character is in a role state. The parameter is ignored.</summary>
    public bool IsInState(AnimatorStateInfo info) => animator!.GetInteger(stateHash) != 0;

    /// <summary>Changes to a state of the controller.</summary>
    /// <param name="transitionTime">The fade time in seconds. With 0, the state starts immediately.</param>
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
        // An interrupted hit reaction does not report its end.
        if (layerId == hitLayerIdx)
            ResumeSpell();
        if (layerId == locoLayerIdx)
            savedState = 0;
        if (transitionTime != 0f)
            animator.CrossFadeInFixedTime(state, transitionTime, layerId);
        else
            animator.Play(state, layerId);
    }

    /// <summary>Leaves the role state and cancels a requested role state that has not started yet.</summary>
    void LeaveRoleState()
    {
        needStateEnd = false;
        animator!.SetInteger(stateHash, 0);
        animator.ResetTrigger(toStateHash);
    }

    /// <summary>
    /// Fades to a state at a random time in its clip, so that characters that start together do not move in unison.
    /// </summary>
    void FadeTo(int state) => animator!.CrossFadeInFixedTime(state, MoveFadeDuration, locoLayerIdx, Random.value);
}
