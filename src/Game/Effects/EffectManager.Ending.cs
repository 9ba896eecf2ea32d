using Engine;
using Engine.Events;

namespace VoskEngine;

// The end of effects. All times are real time, so effects also end while the game time is stopped.
public sealed partial class EffectManager
{
    /// <summary>Whether information about all effects is logged in the next update.</summary>
    public bool debug;

    const float deltaUpdateNoLoop = 0.1f;
    const float deltaUpdateAll = 0.5f;

    double timeToUpdateNoLoop;
    double timeToUpdateAll;

    /// <summary>
    /// The IDs of the effects that end by themselves. They are checked every <see cref="deltaUpdateNoLoop"/> seconds.
    /// </summary>
    readonly HashSet<int> nonLoopingIds = [];

    /// <summary>The effects that were destroyed but are still fading out.</summary>
    readonly List<EffectUnit> fadingEffects = [];
    readonly List<int> endedIds = [];

    public override void Update()
    {
        endedIds.Clear();
        double now = Time.realtimeSinceStartup;
        if (now > timeToUpdateAll)
        {
            // Remove effects whose objects were destroyed by other code, for example together with their parents.
            foreach (var (id, unit) in effects)
                if (!unit.effectObject.Exists())
                    endedIds.Add(id);
            timeToUpdateAll = now + deltaUpdateAll;
        }
        if (now > timeToUpdateNoLoop)
        {
            foreach (int id in nonLoopingIds)
            {
                EffectUnit unit = effects[id];
                unit.Update();
                if (!unit.isPlaying)
                    endedIds.Add(id);
            }
            timeToUpdateNoLoop = now + deltaUpdateNoLoop;
        }
        InvokeLoadCallbacks();
        foreach (int id in endedIds)
            DestroyEffectById(id);
        fadingEffects.RemoveAll(unit =>
        {
            if (now <= unit.timeToDelete && IsFading(unit))
                return false;
            unit.Destroy();
            return true;
        });
        if (!debug)
            return;
        PrintInfo();
        debug = false;
    }

    /// <summary>
    /// Calls the callbacks of effects that animations have requested after the update, so that these effects are positioned
    /// before they are rendered.
    /// </summary>
    public override void LateUpdate() => InvokeLoadCallbacks();

    /// <summary>Ends an effect. It may take some time to fade out. If the effect is still loading, it is not created.</summary>
    public void DestroyEffectById(int effectId)
    {
        pendingRequests.Remove(effectId);
        if (!effects.TryGetValue(effectId, out EffectUnit? unit))
            return;
        unit.NotifyDestroyed();
        if (!effects.Remove(effectId))
            return;
        nonLoopingIds.Remove(effectId);
        if (!unit.effectObject.Exists())
            Debug.Log($"destroy effect{effectId} is null, check any place destroy it before");
        else if (unit.isLineEffect && unit.effectObject.GetComponent<LineEffectHelper>() is { } line)
        {
            ScheduleDeletion(unit, double.PositiveInfinity);
            line.FadeOut(() => unit.timeToDelete = 0);
            return;
        }
        else if (unit.delayTime != 0f)
        {
            foreach (Renderer renderer in unit.effectObject.GetComponentsInChildren<Renderer>())
                if (renderer is MeshRenderer or SkinnedMeshRenderer)
                    renderer.enabled = false;
            unit.Stop();
            ScheduleDeletion(unit, Time.realtimeSinceStartup + unit.delayTime);
            return;
        }
        unit.Destroy();
    }

    /// <summary>Destroys all effects immediately and cancels those that are still loading.</summary>
    public void Clear()
    {
        pendingRequests.Clear();
        foreach (EffectUnit unit in effects.Values)
            unit.Destroy();
        foreach (EffectUnit unit in fadingEffects)
            unit.Destroy();
        fadingEffects.Clear();
        effects.Clear();
        nonLoopingIds.Clear();
    }

    /// <summary>
    /// Returns whether an effect is still fading out. A line effect on an inactive object never completes its fade, so it ends
    /// immediately.
    /// </summary>
    static bool IsFading(EffectUnit unit) =>
        unit.effectObject.Exists() && (!unit.isLineEffect || unit.effectObject.activeInHierarchy);

    void ScheduleDeletion(EffectUnit unit, double time)
    {
        unit.timeToDelete = time;
        fadingEffects.Add(unit);
    }

    /// <summary>Adds an effect to the regular checks if it ends by itself.</summary>
    void MonitorEnd(EffectUnit unit)
    {
        if (!unit.isLoop && !unit.isLineEffect)
            nonLoopingIds.Add(unit.effectId);
    }

    void InvokeLoadCallbacks()
    {
        // The callbacks may request further effects, whose callbacks are called in the next update.
        (OnAssetFinishCallbackCS, SceneObject)[] pendingCallbacks = [.. callbackList];
        callbackList.Clear();
        foreach (var (callback, effect) in pendingCallbacks)
            if (effect.Exists())
                Listeners.Call(callback, effect, static (callback, effect) => callback(effect));
    }
}
