using Engine;
using Random = Engine.Random;

namespace VoskEngine;

/// <summary>Lets the copies of a model begin at different places of their motion, so that they do not keep in step.</summary>
public sealed class AnimLoopOffset : Component
{
    /// <summary>The states to choose from; the one that plays, if there are none.</summary>
    public List<string> StateList = [];

    bool hasStarted;

    public override void Start()
    {
        hasStarted = true;
        Begin();
    }

    /// <summary>Those that are shown again together would all be at the beginning.</summary>
    public override void OnEnable()
    {
        if (hasStarted)
            Begin();
    }

    void Begin()
    {
        if (GetComponent<Animator>() is not { } animator)
            return;
        int state =
            StateList.Count > 0
                ? Animator.StringToHash(StateList[Random.Range(0, StateList.Count)])
                : animator.GetCurrentState(0).fullPathHash;
        animator.Play(state, 0, Random.value);
    }
}
