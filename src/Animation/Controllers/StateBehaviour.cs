namespace Engine;

/// <summary>
/// What hears that a state or a machine of states is entered and left. It stands in the controller; each <see cref="Animator"/> has a
/// copy of its own. The calls come while the controller is evaluated, when the bones are in their new places.
/// </summary>
[ScriptApi]
public abstract class StateBehaviour : SettingsAsset
{
    [NoVAzaviz]
    public virtual void OnStateEnter(Animator animator, AnimatorStateInfo state, int layer) { }

    /// <summary>The state has faded out.</summary>
    [NoVAzaviz]
    public virtual void OnStateExit(Animator animator, AnimatorStateInfo state, int layer) { }

    /// <param name="pathHash">The hash of the machine's full name, such as "Base Layer.Combat".</param>
    [NoVAzaviz]
    public virtual void OnMachineEnter(Animator animator, int pathHash) { }

    [NoVAzaviz]
    public virtual void OnMachineExit(Animator animator, int pathHash) { }
}
