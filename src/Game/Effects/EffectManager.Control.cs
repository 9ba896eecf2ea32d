using Engine;
using VoskPallad;

namespace VoskEngine;

// What can be done with an effect by its number. Nothing happens when it is not in the scene.
public sealed partial class EffectManager
{
    /// <summary>Null before the effect is there and after it was destroyed, by whomever.</summary>
    public EffectUnit? GetEffectUnitById(int effectId) =>
        _dictEffect.TryGetValue(effectId, out EffectUnit? unit) && unit.effectObject.Exists() ? unit : null;

    /// <summary>Whether an effect is in the scene or still to come.</summary>
    public bool HasEffect(int effectId) => loading.ContainsKey(effectId) || _dictEffect.ContainsKey(effectId);

    /// <inheritdoc cref="GetEffectUnitById"/>
    public SceneObject? GetEffectById(int effectId) => GetEffectUnitById(effectId)?.effectObject;

    /// <param name="effectId">-1 for all effects.</param>
    public void ShowEffect(int effectId, bool show)
    {
        if (effectId != -1)
            Show(GetEffectById(effectId), show);
        else
            foreach (EffectUnit unit in _dictEffect.Values)
                Show(unit.effectObject, show);
    }

    /// <summary>Lets an effect begin anew.</summary>
    public void PlayEffect(int effectId) => GetEffectUnitById(effectId)?.Play();

    public void StopEffect(int effectId) => GetEffectUnitById(effectId)?.Stop();

    /// <summary>Whether an effect stays after its end until somebody destroys it.</summary>
    public void ControlByScript(int effectId, bool isControl)
    {
        if (GetEffectUnitById(effectId) is not { } unit)
            return;
        unit.autoDelete = isControl;
        if (isControl)
            _effectIdNoLoop.Remove(effectId);
        else
            Watch(unit);
    }

    public void SetEffectPositionAndRotation(int effectId, Vector3 position, Vector3 targetDir) =>
        GetEffectById(effectId)?.transform.SetPositionAndRotation(position, Quaternion.LookRotation(targetDir));

    public void SetEffectPositionAndRotation(int effectId, float vx, float vy, float vz, float dx, float dy, float dz) =>
        SetEffectPositionAndRotation(effectId, new(vx, vy, vz), new(dx, dy, dz));

    public void SetEffectPosition(int effectId, Vector3 position) => GetEffectById(effectId)?.transform.position = position;

    public void SetEffectPosition(int effectId, float vx, float vy, float vz) => SetEffectPosition(effectId, new(vx, vy, vz));

    public void SetEffectRotation(int effectId, Vector3 targetDir) =>
        GetEffectById(effectId)?.transform.rotation = Quaternion.LookRotation(targetDir);

    public void SetEffectRotation(int effectId, float dx, float dy, float dz) => SetEffectRotation(effectId, new(dx, dy, dz));

    public void SetEffectScale(int effectId, Vector3 scale) => GetEffectById(effectId)?.transform.localScale = scale;

    public void SetEffectScale(int effectId, float sx, float sy, float sz) => SetEffectScale(effectId, new(sx, sy, sz));

    /// <summary>Whether an effect goes on while the game's time stands still.</summary>
    public void SetEffectUnscaleTime(int effectId, bool unscaled)
    {
        if (GetEffectById(effectId) is not { } effect)
            return;
        EffectObject.SetUnscaled(effect, unscaled, includeInactive: false);
        effect.GetComponent<LineEffectHelper>()?.useUnscaledTime = unscaled;
    }

    /// <summary>Puts an effect where another object has one at this path below it; nothing happens when there is none.</summary>
    public void BindEffect(int effectId, SceneObject? unit, string path)
    {
        if (!unit.Exists() || GetEffectById(effectId) is not { } effect || unit.transform.Find(path) is not { } parent)
            return;
        effect.transform.SetParent(parent, worldPositionStays: false);
        effect.transform.localPosition = Vector3.zero;
    }

    /// <summary>The effect stays where it is when what it was bound to moves on.</summary>
    public void UnBindEffect(int effectId) => GetEffectById(effectId)?.transform.SetParent(null);

    public void PrintInfo()
    {
        foreach (EffectUnit unit in _dictEffect.Values)
            unit.PrintInfo();
    }

    public void PrintEffectTransform(int effectId)
    {
        if (GetEffectById(effectId)?.transform is not { } at)
            return;
        Debug.Log(at.position.ToString());
        Debug.Log(at.eulerAngles.ToString());
        Debug.Log(at.localScale.ToString());
    }

    static void Show(SceneObject? effect, bool show)
    {
        if (effect.Exists())
            effect.Show(show);
    }
}
