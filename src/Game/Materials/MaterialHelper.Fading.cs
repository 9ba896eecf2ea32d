using System.Collections;
using Engine;
using Interpreter.Binding;
using ScriptHost;

namespace VoskEngine;

// Numbers that change over time. Their clock runs on while the game stands still.
public sealed partial class MaterialHelper
{
    /// <summary>The fades, also those that have come to their end, by what they change.</summary>
    [NotStored]
    public Dictionary<SetMaterialRecord, Routine> lerpCoroutine = [];

    /// <summary>Those that have no end. They begin anew when the figure is switched on again.</summary>
    readonly Dictionary<SetMaterialRecord, Func<IEnumerator>> swings = [];

    public override void OnEnable()
    {
        foreach (var (key, swing) in swings.ToArray())
            if (lerpCoroutine.GetValueOrDefault(key) is null or { isDone: true })
                lerpCoroutine[key] = StartRoutine(swing());
    }

    /// <summary>Lets a number run from one value to another.</summary>
    /// <param name="dt">In so many seconds.</param>
    /// <param name="isOverride">Takes the place of an earlier fade of the number, which is otherwise left alone, even when it is over.</param>
    /// <param name="callback">Called at the end.</param>
    /// <param name="bPingPong">It runs to and fro and has no end.</param>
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
        if (lerpCoroutine.TryGetValue(key, out Routine? former))
        {
            if (!isOverride)
                return;
            former.Stop();
            lerpCoroutine.Remove(key);
        }
        swings.Remove(key);
        if (bPingPong)
            swings[key] = () => _LerpMaterialParamFloat(paramName, start, end, dt, matPath, null, true, renderName);
        if (!this.Exists() || !sceneObject.activeInHierarchy)
        {
            GoToEnd();
            return;
        }
        Routine fade = StartRoutine(
            _LerpMaterialParamFloat(paramName, start, end, dt, matPath, callback, bPingPong, renderName),
            switchedOff: GoToEnd
        );
        // One without length has ended and called back, and that may have begun the next.
        lerpCoroutine.TryAdd(key, fade);

        // Nobody sees the way, and nothing runs on an object that is off, but somebody may wait for the end.
        void GoToEnd()
        {
            if (!bPingPong)
                _LerpMaterialParamFloat(paramName, start, end, 0f, matPath, callback, bPingPong, renderName).MoveNext();
        }
    }

    /// <summary>Ends all fades of the materials from this path, where they are.</summary>
    public void ClearMaterialCoroutine(string matPath, string renderName = "")
    {
        if (HotFix.Replaces(499, this, matPath, renderName))
            return;
        foreach (SetMaterialRecord key in lerpCoroutine.Keys.Union(swings.Keys).ToArray())
            if (key.matPath == matPath && key.renderName == renderName)
            {
                swings.Remove(key);
                if (lerpCoroutine.Remove(key, out Routine? fade))
                    fade.Stop();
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
        if (HotFix.Replaces(487, out PyObject? script, this, paramName, start, end, dt, matPath, callback, bPingPong, renderName))
            return new ScriptRoutine(script);
        return bPingPong ? Swing() : Run();

        IEnumerator Run()
        {
            for (double begin = Time.unscaledTime; Time.unscaledTime - begin < dt; )
            {
                Show((float)(Time.unscaledTime - begin) / dt);
                yield return null;
            }
            Show(1f);
            callback?.PyObjectCall();
        }

        IEnumerator Swing()
        {
            double begin = Time.unscaledTime;
            while (true)
            {
                double passed = dt > 0f ? (Time.unscaledTime - begin) / dt % 2.0 : 0.0;
                Show((float)(passed > 1.0 ? 2.0 - passed : passed));
                yield return null;
            }
        }

        void Show(float share) => SetFloatOrColorAlpha(paramName, (1f - share) * start + share * end, matPath, renderName);
    }
}
