using Engine;
using VoskPallad;

namespace VoskEngine;

// Methods that change an effect by its ID. They do nothing if the effect is not in the scene.
public sealed partial class EffectManager
{
    /// <summary>Returns an effect, or null if it is not loaded yet or was destroyed.</summary>
    public EffectUnit? GetEffectUnitById(int effectId) =>
        effects.TryGetValue(effectId, out EffectUnit? unit) && unit.effectObject.Exists() ? unit : null;

    /// <summary>Returns whether an effect exists or is still loading.</summary>
    public bool HasEffect(int effectId) => pendingRequests.ContainsKey(effectId) || effects.ContainsKey(effectId);

    /// <inheritdoc cref="GetEffectUnitById"/>
    public SceneObject? GetEffectById(int effectId) => GetEffectUnitById(effectId)?.effectObject;

    /// <summary>Shows or hides an effect.</summary>
    /// <param name="effectId">The ID of the effect, or -1 for all effects.</param>
    public void ShowEffect(int effectId, bool show)
    {
        if (effectId != -1)
            Show(GetEffectById(effectId), show);
        else
            foreach (EffectUnit unit in effects.Values)
                Show(unit.effectObject, show);
    }

    public void PlayEffect(int effectId) => GetEffectUnitById(effectId)?.Play();

    public void StopEffect(int effectId) => GetEffectUnitById(effectId)?.Stop();

    /// <summary>Sets whether an effect remains after its end until <see cref="DestroyEffectById"/> is called.</summary>
    public void ControlByScript(int effectId, bool isControl)
    {
        if (GetEffectUnitById(effectId) is not { } unit)
            return;
        unit.autoDelete = isControl;
        if (isControl)
            nonLoopingIds.Remove(effectId);
        else
            MonitorEnd(unit);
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

    /// <summary>Sets whether an effect uses unscaled time and therefore continues while the game time is stopped.</summary>
    public void SetEffectUnscaleTime(int effectId, bool unscaled)
    {
        if (GetEffectById(effectId) is not { } effect)
            return;
        EffectObject.SetUnscaledTime(effect, unscaled, includeInactive: false);
        effect.GetComponent<LineEffectHelper>()?.useUnscaledTime = unscaled;
    }

    /// <summary>
    /// Attaches an effect to the descendant of an object with the given path. Does nothing if there is no such descendant.
    /// </summary>
    public void BindEffect(int effectId, SceneObject? unit, string path)
    {
        if (!unit.Exists() || GetEffectById(effectId) is not { } effect || unit.transform.Find(path) is not { } parent)
            return;
        effect.transform.SetParent(parent, worldPositionStays: false);
        effect.transform.localPosition = Vector3.zero;
    }

    /// <summary>Detaches an effect, which then stays at its current position.</summary>
    public void UnBindEffect(int effectId) => GetEffectById(effectId)?.transform.SetParent(null);

    public void PrintInfo()
    {
        foreach (EffectUnit unit in effects.Values)
            unit.PrintInfo();
    }

    public void PrintEffectTransform(int effectId)
    {
        if (GetEffectById(effectId)?.transform is not { } effectTransform)
            return;
        Debug.Log(effectTransform.position.ToString());
        Debug.Log(effectTransform.eulerAngles.ToString());
        Debug.Log(effectTransform.localScale.ToString());
    }

    static void Show(SceneObject? effect, bool show)
    {
        if (effect.Exists())
            effect.Show(show);
    }
}
