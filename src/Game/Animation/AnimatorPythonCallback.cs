using Engine;
using Interpreter.Binding;
using ScriptHost;

namespace VoskEngine;

/// <summary>
/// Tells scripts by names when the <see cref="Animator"/> beside it enters or leaves a state or a machine of states. Those that are
/// to be heard of carry a <see cref="BaseStateBehaviour"/>, and their names have to be known here. Only the component that was
/// enabled last hears of them.
/// </summary>
[ScriptApi]
public sealed class AnimatorPythonCallback : Component
{
    /// <summary>Free for scripts.</summary>
    [NotStored]
    public AnimationClipOverrides? clipOverrides;

    /// <summary>The names that scripts hear, by the hashes that the controller tells.</summary>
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

    /// <summary>Lets go of the scripts, whose functions mostly hold the figure: it could never be freed otherwise.</summary>
    public override void OnDestroy()
    {
        (callbackStateChangeStart, callbackStateChangeEnd) = (null, null);
        (callbackStateMachineEnter, callbackStateMachineExit) = (null, null);
    }

    /// <param name="prefix">
    /// The name of the layer, "Base Layer" unless it is given; for machines inside of others with theirs: "Base Layer.Combat".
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

    /// <summary>Begins to listen; needed only when the animator has got another controller since this was enabled.</summary>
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
        Tell(callbackStateChangeStart, stateInfo.shortNameHash);
    }

    void OnStateChangeEnd(Animator animator, AnimatorStateInfo stateInfo, int layerIndex)
    {
        if (HotFix.Replaces(344, this, animator, stateInfo, layerIndex))
            return;
        Tell(callbackStateChangeEnd, stateInfo.shortNameHash);
    }

    void OnStateMachineEnter(Animator animator, int stateMachinePathHash)
    {
        if (HotFix.Replaces(345, this, animator, stateMachinePathHash))
            return;
        Tell(callbackStateMachineEnter, stateMachinePathHash);
    }

    void OnStateMachineExit(Animator animator, int stateMachinePathHash)
    {
        if (HotFix.Replaces(346, this, animator, stateMachinePathHash))
            return;
        Tell(callbackStateMachineExit, stateMachinePathHash);
    }

    void Tell(PyObject? callback, int hash)
    {
        if (callback is not null && hash2Name.TryGetValue(hash, out string? name))
            callback.PyObjectCall(name);
    }
}
