using System.Collections;
using Engine;
using Interpreter.Binding;
using ScriptHost;

namespace VoskEngine;

// Material parameters that change over time. They use unscaled time, so they also change while the game time is stopped.
public sealed partial class MaterialHelper
{
    /// <summary>The routines that change parameters, including completed ones.</summary>
    [NotStored]
    public Dictionary<SetMaterialRecord, Routine> lerpCoroutine = [];

    /// <summary>The parameters that change back and forth without end. They restart when the object is activated again.</summary>
    readonly Dictionary<SetMaterialRecord, Func<IEnumerator>> pingPongRoutines = [];

    public override void OnEnable()
    {
        foreach (var (key, createRoutine) in pingPongRoutines.ToArray())
            if (lerpCoroutine.GetValueOrDefault(key) is null or { isDone: true })
                lerpCoroutine[key] = StartRoutine(createRoutine());
    }

    /// <summary>Changes a parameter gradually from one value to another.</summary>
    /// <param name="dt">The duration in seconds.</param>
    /// <param name="isOverride">
    /// Whether to replace an earlier change of the same parameter. Otherwise, the call has no effect if there was one, even if it
    /// is complete.
    /// </param>
    /// <param name="callback">The function that is called when the parameter has reached its final value.</param>
    /// <param name="bPingPong">Whether the value changes back and forth without end.</param>
    public void LerpMaterialParamFloat(
        string paramName,
        float start,
        float end,
        float dt = 0f,
        string matPath = "",
        bool isOverride = true,
        PyObject? callback = null,
        bool bPingPong = false,
        string renderName = ""
    )
    {
        if (HotFix.Replaces(488, this, paramName, start, end, dt, matPath, isOverride, callback, bPingPong, renderName))
            return;
        var key = new SetMaterialRecord(MaterialOpType.None, matPath, renderName) { paramName = paramName };
        if (lerpCoroutine.TryGetValue(key, out Routine? previous))
        {
            if (!isOverride)
                return;
            previous.Stop();
            lerpCoroutine.Remove(key);
        }
        pingPongRoutines.Remove(key);
        if (bPingPong)
            pingPongRoutines[key] = () => _LerpMaterialParamFloat(paramName, start, end, dt, matPath, null, true, renderName);
        if (!this.Exists() || !sceneObject.activeInHierarchy)
        {
            SetFinalValue();
            return;
        }
        Routine routine = StartRoutine(
            _LerpMaterialParamFloat(paramName, start, end, dt, matPath, callback, bPingPong, renderName),
            onDeactivated: SetFinalValue
        );
        // A change with duration 0 is already complete. Its callback may have started another change of the same parameter.
        lerpCoroutine.TryAdd(key, routine);

        // Routines do not run on inactive objects. Set the final value immediately and call the callback, because a script may
        // wait for it.
        void SetFinalValue()
        {
            if (!bPingPong)
                _LerpMaterialParamFloat(paramName, start, end, 0f, matPath, callback, bPingPong, renderName).MoveNext();
        }
    }

    /// <summary>
    /// Stops the gradual changes that were started with the same path and renderer name. The parameters keep their current
    /// values.
    /// </summary>
    public void ClearMaterialCoroutine(string matPath, string renderName = "")
    {
        if (HotFix.Replaces(499, this, matPath, renderName))
            return;
        foreach (SetMaterialRecord key in lerpCoroutine.Keys.Union(pingPongRoutines.Keys).ToArray())
            if (key.matPath == matPath && key.renderName == renderName)
            {
                pingPongRoutines.Remove(key);
                if (lerpCoroutine.Remove(key, out Routine? routine))
                    routine.Stop();
            }
    }

    IEnumerator _LerpMaterialParamFloat(
        string paramName,
        float start,
        float end,
        float dt,
        string matPath,
        PyObject? callback,
        bool bPingPong,
        string renderName
    )
    {
        if (
            HotFix.Replaces(
                487,
                out PyObject? scriptRoutine,
                this,
                paramName,
                start,
                end,
                dt,
                matPath,
                callback,
                bPingPong,
                renderName
            )
        )
            return new ScriptRoutine(scriptRoutine);
        return bPingPong ? PingPong() : FadeOnce();

        IEnumerator FadeOnce()
        {
            for (double startTime = Time.unscaledTime; Time.unscaledTime - startTime < dt; )
            {
                SetProgress((float)(Time.unscaledTime - startTime) / dt);
                yield return null;
            }
            SetProgress(1f);
            callback?.PyObjectCall();
        }

        IEnumerator PingPong()
        {
            double startTime = Time.unscaledTime;
            while (true)
            {
                double progress = dt > 0f ? (Time.unscaledTime - startTime) / dt % 2.0 : 0.0;
                SetProgress((float)(progress > 1.0 ? 2.0 - progress : progress));
                yield return null;
            }
        }

        void SetProgress(float fraction) =>
            SetFloatOrColorAlpha(paramName, (1f - fraction) * start + fraction * end, matPath, renderName);
    }
}
