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
    const double _deltaUpdateNoLoop = 0.1;

    static readonly Dictionary<int, EffectObject> _effectDict = [];

    /// <summary>The effects that end by themselves.</summary>
    static readonly Dictionary<int, EffectObject> _effectNoLoopDict = [];

    /// <summary>The looping effects that were stopped and are fading out.</summary>
    static readonly Dictionary<int, EffectObject> _effectLoopStopDict = [];
    static readonly List<EffectObject> _effectEndList = [];
    static double _timeToUpdateNoLoop;

    /// <summary>Whether an update is running. The callbacks of scripts may call <see cref="Update"/> again.</summary>
    static bool isUpdating;
    static int _effectId;

    /// <summary>Gets or sets whether information about all effects is logged in the next update.</summary>
    [NoVAzaviz]
    public static bool debug { get; set; }

    /// <summary>Starts to monitor an effect and returns its ID.</summary>
    public static int AddEffectObject(EffectObject effectObject)
    {
        if (HotFix.Replaces(222, out int result, effectObject))
            return result;
        int id = ++_effectId;
        if (!_effectDict.TryAdd(id, effectObject))
        {
            Debug.LogError("EffectObjectManager AddEffectObject key exist!");
            return 0;
        }
        if (!effectObject.isLoop)
            _effectNoLoopDict.Add(id, effectObject);
        return id;
    }

    public static bool HasEffectObject(int efffectID)
    {
        if (HotFix.Replaces(223, out bool result, efffectID))
            return result;
        return _effectDict.ContainsKey(efffectID);
    }

    public static void DeleteEffectObject(int efffectID)
    {
        if (HotFix.Replaces(224, efffectID))
            return;
        _effectDict.Remove(efffectID);
        _effectNoLoopDict.Remove(efffectID);
        _effectLoopStopDict.Remove(efffectID);
    }

    /// <summary>
    /// Starts to check for the end of a looping effect that was stopped. Returns false if this was already done or the effect
    /// does not loop.
    /// </summary>
    public static bool StopEffectObject(int efffectID)
    {
        if (HotFix.Replaces(225, out bool result, efffectID))
            return result;
        return _effectDict.TryGetValue(efffectID, out EffectObject? effect)
            && effect.isLoop
            && _effectLoopStopDict.TryAdd(efffectID, effect);
    }

    /// <summary>Marks a looping effect as ended. It remains registered, because it may be played again.</summary>
    public static void EndEffectObject(int efffectID)
    {
        if (HotFix.Replaces(226, efffectID))
            return;
        _effectLoopStopDict.Remove(efffectID);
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
            TellEnds();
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
        foreach (EffectObject effect in _effectDict.Values)
            effect.PrintInfo();
    }

    static void TellEnds()
    {
        double now = Time.realtimeSinceStartup;
        if (now <= _timeToUpdateNoLoop)
            return;
        _timeToUpdateNoLoop = now + _deltaUpdateNoLoop;
        FindLost();
        _effectEndList.AddRange(_effectNoLoopDict.Values);
        _effectEndList.AddRange(_effectLoopStopDict.Values);
        _effectEndList.RemoveAll(effect => !effect.IsDue(now));
        foreach (EffectObject effect in _effectEndList)
            effect.EndIfDue();
        _effectEndList.Clear();
    }

    /// <summary>
    /// Finds effects that were destroyed together with their scene. The end of those that were still playing is reported; the
    /// others are removed.
    /// </summary>
    static void FindLost()
    {
        foreach (var (id, effect) in _effectDict)
        {
            if (effect.HasObject)
                continue;
            if (!effect.isActive || effect.isEnd)
                effect.LetGo();
            else if (effect.isLoop)
                _effectLoopStopDict.TryAdd(id, effect);
        }
    }
}
