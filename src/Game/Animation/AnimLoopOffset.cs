using Engine;
using Random = Engine.Random;

namespace VoskEngine;

/// <summary>Starts the animation at a random time, so that several copies of a model do not move in unison.</summary>
public sealed class AnimLoopOffset : Component
{
    /// <summary>The names of the states to choose from at random. If the list is empty, the current state is used.</summary>
    public List<string> StateList = [];

    bool hasStarted;

    public override void Start()
    {
        hasStarted = true;
        StartAtRandomTime();
    }

    /// <summary>
    /// Randomizes the time again, because all copies that are enabled together would otherwise start at time 0.
    /// </summary>
    public override void OnEnable()
    {
        if (hasStarted)
            StartAtRandomTime();
    }

    void StartAtRandomTime()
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
