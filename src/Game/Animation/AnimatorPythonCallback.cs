using Engine;
using Interpreter.Binding;
using ScriptHost;

namespace VoskEngine;

/// <summary>
/// Notifies scripts when the object's <see cref="Animator"/> enters or leaves a state or a state machine. Only states and state
/// machines that have a <see cref="BaseStateBehaviour"/> and a name registered with this component are reported. If an object
/// has several of these components, only the one that was enabled last is notified.
/// </summary>
[ScriptApi]
public sealed class AnimatorPythonCallback : Component
{
    /// <summary>Not used by the client. Scripts can store a value here.</summary>
    [NotStored]
    public AnimationClipOverrides? clipOverrides;

    /// <summary>The registered names of states and state machines, by hash. Scripts receive these names.</summary>
    [NotStored]
    public Dictionary<int, string> hash2Name = [];

    PyObject? callbackStateChangeStart;
    PyObject? callbackStateChangeEnd;
    PyObject? callbackStateMachineEnter;
    PyObject? callbackStateMachineExit;

    public override void OnEnable()
    {
        if (HotFix.Replaces(337, this))
            return;
        RegisterStateCallback();
    }

    /// <summary>
    /// Releases the callbacks, because script functions often reference the character and would keep it in memory.
    /// </summary>
    public override void OnDestroy()
    {
        (callbackStateChangeStart, callbackStateChangeEnd) = (null, null);
        (callbackStateMachineEnter, callbackStateMachineExit) = (null, null);
    }

    /// <summary>Registers the names of state machines that are reported to scripts.</summary>
    /// <param name="prefix">
    /// The path of the parent: the layer name (by default "Base Layer") and, for nested state machines, the names of the outer
    /// state machines, as in "Base Layer.Combat".
    /// </param>
    public void InitStateMachineHashs(string[] stateMachineNames, string? prefix = null)
    {
        if (HotFix.Replaces(338, this, stateMachineNames, prefix))
            return;
        prefix ??= "Base Layer";
        foreach (string name in stateMachineNames)
            hash2Name[Animator.StringToHash($"{prefix}.{name}")] = name;
    }

    public void InitStateHashs(string[] stateNames)
    {
        if (HotFix.Replaces(339, this, stateNames))
            return;
        foreach (string name in stateNames)
            hash2Name[Animator.StringToHash(name)] = name;
    }

    /// <summary>
    /// Subscribes to the state changes of the controller. Call this method only if the animator got another controller after this
    /// component was enabled.
    /// </summary>
    public void RegisterStateCallback()
    {
        if (HotFix.Replaces(340, this))
            return;
        foreach (BaseStateBehaviour behaviour in GetComponent<Animator>()?.GetBehaviours<BaseStateBehaviour>() ?? [])
        {
            behaviour.notityStateEnter = OnStateChangeStart;
            behaviour.notityStateExit = OnStateChangeEnd;
            behaviour.notifyStateMachineEnter = OnStateMachineEnter;
            behaviour.notifyStateMachineExit = OnStateMachineExit;
        }
    }

    public void RegisterAnimatorStateChangeCallback(PyObject? callbackStart, PyObject? callbackEnd)
    {
        if (HotFix.Replaces(341, this, callbackStart, callbackEnd))
            return;
        (callbackStateChangeStart, callbackStateChangeEnd) = (callbackStart, callbackEnd);
    }

    public void RegisterAnimatorStateMachineChangeCallback(PyObject? callbackEnter, PyObject? callbackExit)
    {
        if (HotFix.Replaces(342, this, callbackEnter, callbackExit))
            return;
        (callbackStateMachineEnter, callbackStateMachineExit) = (callbackEnter, callbackExit);
    }

    void OnStateChangeStart(Animator animator, AnimatorStateInfo stateInfo, int layerIndex)
    {
        if (HotFix.Replaces(343, this, animator, stateInfo, layerIndex))
            return;
        Notify(callbackStateChangeStart, stateInfo.shortNameHash);
    }

    void OnStateChangeEnd(Animator animator, AnimatorStateInfo stateInfo, int layerIndex)
    {
        if (HotFix.Replaces(344, this, animator, stateInfo, layerIndex))
            return;
        Notify(callbackStateChangeEnd, stateInfo.shortNameHash);
    }

    void OnStateMachineEnter(Animator animator, int stateMachinePathHash)
    {
        if (HotFix.Replaces(345, this, animator, stateMachinePathHash))
            return;
        Notify(callbackStateMachineEnter, stateMachinePathHash);
    }

    void OnStateMachineExit(Animator animator, int stateMachinePathHash)
    {
        if (HotFix.Replaces(346, this, animator, stateMachinePathHash))
            return;
        Notify(callbackStateMachineExit, stateMachinePathHash);
    }

    void Notify(PyObject? callback, int hash)
    {
        if (callback is not null && hash2Name.TryGetValue(hash, out string? name))
            callback.PyObjectCall(name);
    }
}
