namespace Engine;

/// <summary>
/// The base class of objects that are notified when a state or state machine is entered or exited. They are attached to states
/// and state machines in the controller, and each <see cref="Animator"/> has its own copies. During an evaluation, the methods
/// are called after the bones have been updated.
/// </summary>
[ScriptApi]
public abstract class StateBehaviour : SettingsAsset
{
    [NoVAzaviz]
    public virtual void OnStateEnter(Animator animator, AnimatorStateInfo state, int layer) { }

    /// <summary>
    /// Called when the state has faded out or was interrupted, for example because the animator's object was deactivated.
    /// </summary>
    [NoVAzaviz]
    public virtual void OnStateExit(Animator animator, AnimatorStateInfo state, int layer) { }

    /// <param name="pathHash">The hash of the state machine's full name, such as "Base Layer.Combat".</param>
    [NoVAzaviz]
    public virtual void OnMachineEnter(Animator animator, int pathHash) { }

    [NoVAzaviz]
    public virtual void OnMachineExit(Animator animator, int pathHash) { }
}
