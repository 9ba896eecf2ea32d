using Engine;

namespace VoskEngine;

/// <summary>
/// Specifies which parts of an effect are visible at which detail level. Parts are identified by their path relative to this
/// object.
/// </summary>
public sealed class EffectLevel : Component
{
    public EffectLevelDataDictionary effectLevelData = [];

    /// <summary>Deactivates all parts that are not visible at a detail level. Parts are never activated.</summary>
    public void SetEffectLevel(EffectLevels level)
    {
        foreach (var (path, levels) in effectLevelData)
        {
            Debug.Log(path);
            if (!levels[(int)level])
                transform.Find(path)?.sceneObject.SetActive(false);
        }
    }

    /// <summary>
    /// Specifies the detail levels at which a part is visible. Parts that are visible at all levels have no entry.
    /// </summary>
    public void SetEffectLevelData(string path, bool high, bool medium, bool low, bool ultra)
    {
        if (high && medium && low && ultra)
            effectLevelData.Remove(path);
        else
            effectLevelData[path] = new(high, medium, low, ultra);
    }

    /// <summary>Gets the detail levels of a part. The values are not changed if the part has no entry.</summary>
    public void GetEffectLevelData(string path, ref bool high, ref bool medium, ref bool low, ref bool ultra)
    {
        if (effectLevelData.TryGetValue(path, out EffectLevelData levels))
            (high, medium, low, ultra) = (levels.h, levels.m, levels.l, levels.u);
    }

    /// <summary>Restarts the effect with the parts that are visible at a detail level.</summary>
    public void Play(EffectLevels level) =>
        Play(part => effectLevelData.TryGetValue(GetFullPath(part), out EffectLevelData levels) ? levels[(int)level] : null);

    /// <summary>Restarts only those parts of the effect that have the given name.</summary>
    public void Play(string path) => Play(part => part.name == path);

    /// <summary>Restarts the parts for which a function does not return false.</summary>
    /// <param name="isShown">Returns whether a part plays, or null for parts without an entry, which always play.</param>
    void Play(Func<SceneObject, bool?> isShown)
    {
        foreach (ParticleSystem system in sceneObject.GetComponentsInChildren<ParticleSystem>())
        {
            system.Simulate(0f);
            for (int i = 0; i < system.subEmitterCount; i++)
                if (system.GetSubEmitter(i)?.sceneObject is { } sub && isShown(sub) is { } isVisible)
                    sub.SetActive(isVisible);
            system.Stop();
            if (isShown(system.sceneObject) != false)
                system.Play();
        }
    }

    /// <summary>Returns the path of a part relative to this object, or an empty string for this object.</summary>
    string GetFullPath(SceneObject part)
    {
        string path = "";
        for (Transform? current = part.transform; current is not null && current != transform; current = current.parent)
            path = path == "" ? current.name : $"{current.name}/{path}";
        return path;
    }
}
