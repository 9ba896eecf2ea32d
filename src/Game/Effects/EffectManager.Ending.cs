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
    readonly HashSet<int> _effectIdNoLoop = [];

    /// <summary>The effects that were destroyed but are still fading out.</summary>
    readonly List<EffectUnit> _effectToDelete = [];
    readonly List<int> _destroyedId = [];

    public override void Update()
    {
        _destroyedId.Clear();
        double now = Time.realtimeSinceStartup;
        if (now > timeToUpdateAll)
        {
            // Remove effects whose objects were destroyed by other code, for example together with their parents.
            foreach (var (id, unit) in _dictEffect)
                if (!unit.effectObject.Exists())
                    _destroyedId.Add(id);
            timeToUpdateAll = now + deltaUpdateAll;
        }
        if (now > timeToUpdateNoLoop)
        {
            foreach (int id in _effectIdNoLoop)
            {
                EffectUnit unit = _dictEffect[id];
                unit.Update();
                if (!unit.isPlaying)
                    _destroyedId.Add(id);
            }
            timeToUpdateNoLoop = now + deltaUpdateNoLoop;
        }
        TellOfLoaded();
        foreach (int id in _destroyedId)
            DestroyEffectById(id);
        _effectToDelete.RemoveAll(unit =>
        {
            if (now <= unit.timeToDelete && IsFading(unit))
                return false;
            unit.End();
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
    public override void LateUpdate() => TellOfLoaded();

    /// <summary>Ends an effect. It may take some time to fade out. If the effect is still loading, it is not created.</summary>
    public void DestroyEffectById(int effectId)
    {
        loading.Remove(effectId);
        if (!_dictEffect.TryGetValue(effectId, out EffectUnit? unit))
            return;
        unit.TellOfEnd();
        if (!_dictEffect.Remove(effectId))
            return;
        _effectIdNoLoop.Remove(effectId);
        if (!unit.effectObject.Exists())
            Debug.Log($"destroy effect{effectId} is null, check any place destroy it before");
        else if (unit.isLineEffect && unit.effectObject.GetComponent<LineEffectHelper>() is { } line)
        {
            DeleteLater(unit, double.PositiveInfinity);
            line.FadeOut(() => unit.timeToDelete = 0);
            return;
        }
        else if (unit.delayTime != 0f)
        {
            foreach (Renderer renderer in unit.effectObject.GetComponentsInChildren<Renderer>())
                if (renderer is MeshRenderer or SkinnedMeshRenderer)
                    renderer.enabled = false;
            unit.Stop();
            DeleteLater(unit, Time.realtimeSinceStartup + unit.delayTime);
            return;
        }
        unit.End();
    }

    /// <summary>Destroys all effects immediately and cancels those that are still loading.</summary>
    public void Clear()
    {
        loading.Clear();
        foreach (EffectUnit unit in _dictEffect.Values)
            unit.End();
        foreach (EffectUnit unit in _effectToDelete)
            unit.End();
        _effectToDelete.Clear();
        _dictEffect.Clear();
        _effectIdNoLoop.Clear();
    }

    /// <summary>
    /// Returns whether an effect is still fading out. A line effect on an inactive object never completes its fade, so it ends
    /// immediately.
    /// </summary>
    static bool IsFading(EffectUnit unit) =>
        unit.effectObject.Exists() && (!unit.isLineEffect || unit.effectObject.activeInHierarchy);

    void DeleteLater(EffectUnit unit, double time)
    {
        unit.timeToDelete = time;
        _effectToDelete.Add(unit);
    }

    /// <summary>Adds an effect to the regular checks if it ends by itself.</summary>
    void Watch(EffectUnit unit)
    {
        if (!unit.isLoop && !unit.isLineEffect)
            _effectIdNoLoop.Add(unit.effectId);
    }

    void TellOfLoaded()
    {
        // The callbacks may request further effects, whose callbacks are called in the next update.
        (OnAssetFinishCallbackCS, SceneObject)[] loaded = [.. callbackList];
        callbackList.Clear();
        foreach (var (callback, effect) in loaded)
            if (effect.Exists())
                Listeners.Call(callback, effect, static (callback, effect) => callback(effect));
    }
}
