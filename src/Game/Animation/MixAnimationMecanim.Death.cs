using System.Collections;
using Engine;
using Interpreter.Binding;
using ScriptHost;

namespace VoskEngine;

// Death: the character falls, stays on the ground for a while and sinks into it.
public sealed partial class MixAnimationMecanim
{
    /// <summary>The time in seconds that the character stays on the ground before it sinks.</summary>
    public float deathStayTime = 1f;

    /// <summary>The speed at which the character sinks, in units per second.</summary>
    public float deathSinkSpeed = 0.5f;

    /// <summary>The time in seconds for which the character sinks.</summary>
    public float deathSinkTime = 5f;

    float deathAnimLen;
    Routine? deathCoro;

    /// <summary>The callbacks that wait for the end of the death sequence.</summary>
    readonly List<PyObject> deathCallbacks = [];

    internal bool IsDying => deathCoro is { isDone: false };

    /// <summary>
    /// Gets whether the character is falling or lies dead on the ground, even after the death sequence has ended.
    /// </summary>
    bool IsLying => GetLatestState(locoLayerIdx).IsName(deathAnim);

    /// <summary>Starts the death sequence. A moving character stops where it is.</summary>
    /// <param name="deathCallback">
    /// The function that is called when the death sequence ends. It is called immediately if the character is destroyed or
    /// inactive, or if its clips are not loaded yet.
    /// </param>
    /// <param name="fall">Whether the character sinks into the ground.</param>
    public void PlayDeath(PyObject? deathCallback, bool fall = true)
    {
        if (HotFix.Replaces(64, this, deathCallback, fall))
            return;
        if (!isInited)
        {
            deathCallback?.PyObjectCall();
            return;
        }
        // Stop the movement first: its callbacks may destroy the character or make it stand up.
        GetComponent<BattleStageShowComponent>()?.CancelMovement();
        GetComponent<SandboxMoveComponent>()?.StopIfMoving();
        StopAction();
        SpellHitStateEnd(0.1f);
        ToState(RoleState.Die);
        // Callbacks of a stopped death sequence are not called any more.
        if (!IsDying)
            deathCallbacks.Clear();
        deathCoro?.Stop();
        if (deathCallback is not null)
            deathCallbacks.Add(deathCallback);
        if (this.Exists() && sceneObject.activeInHierarchy)
            deathCoro = StartRoutine(WaitForDeath(fall), onDeactivated: () => OnDeathEnd(""));
        else
            OnDeathEnd("");
        DetachCamera();
    }

    /// <summary>Stops the death sequence. The character stays as it is, and the callbacks are not called.</summary>
    public void StopPlayDeath()
    {
        if (HotFix.Replaces(65, this))
            return;
        deathCoro?.Stop();
        deathCoro = null;
    }

    /// <summary>Ends the death sequence and calls the callbacks.</summary>
    /// <param name="s">Not used.</param>
    public void OnDeathEnd(string s)
    {
        if (HotFix.Replaces(68, this, s))
            return;
        deathCoro = null;
        PyObject[] callbacks = [.. deathCallbacks];
        deathCallbacks.Clear();
        foreach (PyObject callback in callbacks)
            callback.PyObjectCall();
    }

    /// <summary>Returns the routine that runs the death sequence over several frames.</summary>
    public IEnumerator WaitForDeath(bool fall) =>
        HotFix.Replaces(67, out PyObject? routine, this, fall) ? new ScriptRoutine(routine) : RunDeathSequence(fall);

    IEnumerator RunDeathSequence(bool fall)
    {
        if (deathAnimLen > 0f)
            for (double sinkStart = Time.time + deathAnimLen + deathStayTime; Time.time < sinkStart; )
                yield return null;
        if (fall)
        {
            Vector3 position = transform.position;
            double lastUpdate = Time.time;
            double sinkEnd = lastUpdate + deathSinkTime;
            while (Time.time < sinkEnd)
            {
                yield return null;
                position.y -= deathSinkSpeed * (float)(Time.time - lastUpdate);
                lastUpdate = Time.time;
                transform.position = position;
            }
        }
        OnDeathEnd("");
    }
}
