using Engine;
using ScriptHost;

namespace VoskEngine;

/// <summary>
/// Monitors the effects that scripts have added to scenes. It checks ten times per second which effects have ended. The interval
/// is measured in real time, so effects also end while the game time is stopped.
/// </summary>
[ScriptApi]
public static class EffectObjectManager
{
    const double UpdateInterval = 0.1;

    static readonly Dictionary<int, EffectObject> effects = [];

    /// <summary>The effects that end by themselves.</summary>
    static readonly Dictionary<int, EffectObject> nonLoopingEffects = [];

    /// <summary>The looping effects that were stopped and are fading out.</summary>
    static readonly Dictionary<int, EffectObject> stoppedLoopEffects = [];
    static readonly List<EffectObject> endedEffects = [];
    static double nextUpdateTime;

    /// <summary>Whether an update is running. The callbacks of scripts may call <see cref="Update"/> again.</summary>
    static bool isUpdating;
    static int lastEffectId;

    /// <summary>Gets or sets whether information about all effects is logged in the next update.</summary>
    [NoVAzaviz]
    public static bool debug { get; set; }

    /// <summary>Starts to monitor an effect and returns its ID.</summary>
    public static int AddEffectObject(EffectObject effectObject)
    {
        if (HotFix.Replaces(222, out int result, effectObject))
            return result;
        int id = ++lastEffectId;
        if (!effects.TryAdd(id, effectObject))
        {
            Debug.LogError("EffectObjectManager AddEffectObject key exist!");
            return 0;
        }
        if (!effectObject.isLoop)
            nonLoopingEffects.Add(id, effectObject);
        return id;
    }

    public static bool HasEffectObject(int efffectID)
    {
        if (HotFix.Replaces(223, out bool result, efffectID))
            return result;
        return effects.ContainsKey(efffectID);
    }

    public static void DeleteEffectObject(int efffectID)
    {
        if (HotFix.Replaces(224, efffectID))
            return;
        effects.Remove(efffectID);
        nonLoopingEffects.Remove(efffectID);
        stoppedLoopEffects.Remove(efffectID);
    }

    /// <summary>
    /// Starts to check for the end of a looping effect that was stopped. Returns false if this was already done or the effect
    /// does not loop.
    /// </summary>
    public static bool StopEffectObject(int efffectID)
    {
        if (HotFix.Replaces(225, out bool result, efffectID))
            return result;
        return effects.TryGetValue(efffectID, out EffectObject? effect)
            && effect.isLoop
            && stoppedLoopEffects.TryAdd(efffectID, effect);
    }

    /// <summary>Marks a looping effect as ended. It remains registered, because it may be played again.</summary>
    public static void EndEffectObject(int efffectID)
    {
        if (HotFix.Replaces(226, efffectID))
            return;
        stoppedLoopEffects.Remove(efffectID);
    }

    public static void Update()
    {
        if (HotFix.Replaces(227))
            return;
        if (isUpdating)
            return;
        isUpdating = true;
        try
        {
            ReportEndedEffects();
        }
        finally
        {
            isUpdating = false;
        }
        if (!debug)
            return;
        PrintInfo();
        debug = false;
    }

    public static void PrintInfo()
    {
        if (HotFix.Replaces(228))
            return;
        foreach (EffectObject effect in effects.Values)
            effect.PrintInfo();
    }

    static void ReportEndedEffects()
    {
        double now = Time.realtimeSinceStartup;
        if (now <= nextUpdateTime)
            return;
        nextUpdateTime = now + UpdateInterval;
        HandleDestroyedEffects();
        endedEffects.AddRange(nonLoopingEffects.Values);
        endedEffects.AddRange(stoppedLoopEffects.Values);
        endedEffects.RemoveAll(effect => !effect.HasUnreportedEnd(now));
        foreach (EffectObject effect in endedEffects)
            effect.ReportEnd();
        endedEffects.Clear();
    }

    /// <summary>
    /// Finds effects that were destroyed together with their scene. The end of effects that were still playing is reported; the
    /// other destroyed effects are removed.
    /// </summary>
    static void HandleDestroyedEffects()
    {
        foreach (var (id, effect) in effects)
        {
            if (effect.HasObject)
                continue;
            if (!effect.isActive || effect.isEnd)
                effect.StopMonitoring();
            else if (effect.isLoop)
                stoppedLoopEffects.TryAdd(id, effect);
        }
    }
}
