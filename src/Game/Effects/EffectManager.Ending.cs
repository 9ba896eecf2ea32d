using Engine;
using Engine.Events;

namespace VoskEngine;

// How effects end. All of this goes by the clock, also while the game stands still.
public sealed partial class EffectManager
{
    /// <summary>Logs all effects with the next update.</summary>
    public bool debug;

    const float deltaUpdateNoLoop = 0.1f;
    const float deltaUpdateAll = 0.5f;

    double timeToUpdateNoLoop;
    double timeToUpdateAll;

    /// <summary>Effects that end by themselves, which is looked for often.</summary>
    readonly HashSet<int> _effectIdNoLoop = [];

    /// <summary>Effects that were destroyed and still fade away.</summary>
    readonly List<EffectUnit> _effectToDelete = [];
    readonly List<int> _destroyedId = [];

    public override void Update()
    {
        _destroyedId.Clear();
        double now = Time.realtimeSinceStartup;
        if (now > timeToUpdateAll)
        {
            // Somebody else may have destroyed what an effect stood below.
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

    /// <summary>Animations ask for effects after the updates. Nobody is to see them before they are in their places.</summary>
    public override void LateUpdate() => TellOfLoaded();

    /// <summary>Lets an effect end, which may take it some time. One that is still being loaded does not come any more.</summary>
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

    /// <summary>Ends all effects at once, those included that are still to come.</summary>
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

    /// <summary>A line that nobody can see does not come to its end by itself.</summary>
    static bool IsFading(EffectUnit unit) =>
        unit.effectObject.Exists() && (!unit.isLineEffect || unit.effectObject.activeInHierarchy);

    void DeleteLater(EffectUnit unit, double time)
    {
        unit.timeToDelete = time;
        _effectToDelete.Add(unit);
    }

    /// <summary>Looks after an effect that ends by itself.</summary>
    void Watch(EffectUnit unit)
    {
        if (!unit.isLoop && !unit.isLineEffect)
            _effectIdNoLoop.Add(unit.effectId);
    }

    void TellOfLoaded()
    {
        // Who is told may ask for more, which come with the next update.
        (OnAssetFinishCallbackCS, SceneObject)[] loaded = [.. callbackList];
        callbackList.Clear();
        foreach (var (callback, effect) in loaded)
            if (effect.Exists())
                Listeners.Call(callback, effect, static (callback, effect) => callback(effect));
    }
}
