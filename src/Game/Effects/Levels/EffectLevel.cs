using Engine;

namespace VoskEngine;

/// <summary>
/// Stands on an effect of which some parts are shown only at certain levels. Parts are named by the path that leads to them from here.
/// </summary>
public sealed class EffectLevel : Component
{
    public EffectLevelDataDictionary effectLevelData = [];

    /// <summary>Switches off what is not shown at a level. Nothing is ever switched on.</summary>
    public void SetEffectLevel(EffectLevels level)
    {
        foreach (var (path, levels) in effectLevelData)
        {
            Debug.Log(path);
            if (!levels[(int)level])
                transform.Find(path)?.sceneObject.SetActive(false);
        }
    }

    /// <summary>Says at which levels a part is shown. One that is shown at all of them needs no entry.</summary>
    public void SetEffectLevelData(string path, bool high, bool medium, bool low, bool ultra)
    {
        if (high && medium && low && ultra)
            effectLevelData.Remove(path);
        else
            effectLevelData[path] = new(high, medium, low, ultra);
    }

    /// <summary>Changes nothing when there is no entry for the path.</summary>
    public void GetEffectLevelData(string path, ref bool high, ref bool medium, ref bool low, ref bool ultra)
    {
        if (effectLevelData.TryGetValue(path, out EffectLevelData levels))
            (high, medium, low, ultra) = (levels.h, levels.m, levels.l, levels.u);
    }

    /// <summary>Plays the effect anew, as it is at a level.</summary>
    public void Play(EffectLevels level) =>
        Play(part => effectLevelData.TryGetValue(GetFullPath(part), out EffectLevelData levels) ? levels[(int)level] : null);

    /// <summary>Plays a single part of the effect, which is given by its name.</summary>
    public void Play(string path) => Play(part => part.name == path);

    /// <param name="isShown">Null for what plays always, and whose object is left as it is.</param>
    void Play(Func<SceneObject, bool?> isShown)
    {
        foreach (ParticleSystem system in sceneObject.GetComponentsInChildren<ParticleSystem>())
        {
            system.Simulate(0f);
            for (int i = 0; i < system.subEmitterCount; i++)
                if (system.GetSubEmitter(i)?.sceneObject is { } sub && isShown(sub) is { } shown)
                    sub.SetActive(shown);
            system.Stop();
            if (isShown(system.sceneObject) != false)
                system.Play();
        }
    }

    /// <summary>The names from the object below this one down to a part; empty for this one.</summary>
    string GetFullPath(SceneObject part)
    {
        string path = "";
        for (Transform? at = part.transform; at is not null && at != transform; at = at.parent)
            path = path == "" ? at.name : $"{at.name}/{path}";
        return path;
    }
}
