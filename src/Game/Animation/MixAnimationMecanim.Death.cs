using System.Collections;
using Engine;
using Interpreter.Binding;
using ScriptHost;

namespace VoskEngine;

// Death: the character falls, lies there for a while and sinks into the ground.
public sealed partial class MixAnimationMecanim
{
    /// <summary>Seconds that the dead lie there.</summary>
    public float deathStayTime = 1f;

    /// <summary>Units a second.</summary>
    public float deathSinkSpeed = 0.5f;

    /// <summary>Seconds.</summary>
    public float deathSinkTime = 5f;

    float deathAnimLen;
    Routine? deathCoro;

    /// <summary>Who waits for the end of the death.</summary>
    readonly List<PyObject> deathCallbacks = [];

    internal bool IsDying => deathCoro is { isDone: false };

    /// <summary>It lies there, also after its death is over.</summary>
    bool IsLying => Newest(locoLayerIdx).IsName(deathAnim);

    /// <summary>Whoever is on his way somewhere stays where he falls.</summary>
    /// <param name="deathCallback">
    /// Runs when it is over: at once for one that is gone or switched off, or whose clips are still loading, who does not fall.
    /// </param>
    /// <param name="fall">The dead sink into the ground.</param>
    public void PlayDeath(PyObject? deathCallback, bool fall = true)
    {
        if (HotFix.Replaces(64, this, deathCallback, fall))
            return;
        if (!isInited)
        {
            deathCallback?.PyObjectCall();
            return;
        }
        // First, as scripts that hear of it may let him stand, or take him away.
        GetComponent<BattleStageShowComponent>()?.BreakOff();
        GetComponent<SandboxMoveComponent>()?.BreakOff();
        StopActing();
        SpellHitStateEnd(0.1f);
        ToState(RoleState.Die);
        // Of a death that was stopped nobody hears any more.
        if (!IsDying)
            deathCallbacks.Clear();
        deathCoro?.Stop();
        if (deathCallback is not null)
            deathCallbacks.Add(deathCallback);
        if (this.Exists() && sceneObject.activeInHierarchy)
            deathCoro = StartRoutine(WaitForDeath(fall), switchedOff: () => OnDeathEnd(""));
        else
            OnDeathEnd("");
        LeaveCamera();
    }

    /// <summary>The dead stay as they are, and nobody is told.</summary>
    public void StopPlayDeath()
    {
        if (HotFix.Replaces(65, this))
            return;
        deathCoro?.Stop();
        deathCoro = null;
    }

    /// <summary>Death is over.</summary>
    /// <param name="s">Does not matter.</param>
    public void OnDeathEnd(string s)
    {
        if (HotFix.Replaces(68, this, s))
            return;
        deathCoro = null;
        PyObject[] told = [.. deathCallbacks];
        deathCallbacks.Clear();
        foreach (PyObject callback in told)
            callback.PyObjectCall();
    }

    /// <summary>What happens to the dead from now on, frame by frame.</summary>
    public IEnumerator WaitForDeath(bool fall) =>
        HotFix.Replaces(67, out PyObject? routine, this, fall) ? new ScriptRoutine(routine) : LieAndSink(fall);

    IEnumerator LieAndSink(bool fall)
    {
        if (deathAnimLen > 0f)
            for (double up = Time.time + deathAnimLen + deathStayTime; Time.time < up; )
                yield return null;
        if (fall)
        {
            Vector3 place = transform.position;
            double now = Time.time;
            double end = now + deathSinkTime;
            while (Time.time < end)
            {
                yield return null;
                place.y -= deathSinkSpeed * (float)(Time.time - now);
                now = Time.time;
                transform.position = place;
            }
        }
        OnDeathEnd("");
    }
}
