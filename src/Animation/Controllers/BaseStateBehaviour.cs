/*
 * Forwards the state and state machine callbacks to delegate fields with their arguments
 * unchanged, so other code can react without its own behaviour class; an unset field makes its
 * callback do nothing.
 */
using Engine;

namespace VoskEngine;

public delegate void NotityStateEnter(Animator animator, AnimatorStateInfo stateInfo, int layerIndex);
public delegate void NotityStateExit(Animator animator, AnimatorStateInfo stateInfo, int layerIndex);
/// <summary>
/// The hash covers the full name, starting with the layer's name, such as "Base Layer.Combat".
/// </summary>
public delegate void NotifyStateMachineEnter(Animator animator, int stateMachinePathHash);
public delegate void NotifyStateMachineExit(Animator animator, int stateMachinePathHash);

/// <summary>
/// Calls delegates when the states and state machines to which the behaviour is attached are entered and exited.
/// </summary>
public sealed class BaseStateBehaviour : StateBehaviour
{
    /// <summary>
    /// Each ControllerPlayer instantiates its own behaviours, so a handler must be added to that
    /// player's instance. Use += to keep existing handlers.
    /// </summary>
    [NotStored]
    public NotityStateEnter? notityStateEnter;

    [NotStored]
    public NotityStateExit? notityStateExit;

    [NotStored]
    public NotifyStateMachineEnter? notifyStateMachineEnter;

    [NotStored]
    public NotifyStateMachineExit? notifyStateMachineExit;

    /// <summary>
    /// Handlers run in the order they were added; an exception in one skips the rest.
    /// </summary>
    public override void OnStateEnter(Animator animator, AnimatorStateInfo state, int layer) =>
        notityStateEnter?.Invoke(animator, state, layer);

    public override void OnStateExit(Animator animator, AnimatorStateInfo state, int layer) =>
        notityStateExit?.Invoke(animator, state, layer);

    public override void OnMachineEnter(Animator animator, int pathHash) => notifyStateMachineEnter?.Invoke(animator, pathHash);

    public override void OnMachineExit(Animator animator, int pathHash) => notifyStateMachineExit?.Invoke(animator, pathHash);
}
