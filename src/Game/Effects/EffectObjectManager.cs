using Engine;
using ScriptHost;

namespace VoskEngine;

/// <summary>
/// Looks after the effects that scripts have put into scenes: several times a second it asks those that may have ended. This goes by
/// the clock, also while the game stands still.
/// </summary>
[ScriptApi]
public static class EffectObjectManager
{
    const double _deltaUpdateNoLoop = 0.1;

    static readonly Dictionary<int, EffectObject> _effectDict = [];

    /// <summary>Effects that end by themselves.</summary>
    static readonly Dictionary<int, EffectObject> _effectNoLoopDict = [];

    /// <summary>Effects that went on until they were stopped, and still fade away.</summary>
    static readonly Dictionary<int, EffectObject> _effectLoopStopDict = [];
    static readonly List<EffectObject> _effectEndList = [];
    static double _timeToUpdateNoLoop;

    /// <summary>Scripts that hear of an end may ask for the next look.</summary>
    static bool isUpdating;
    static int _effectId;

    /// <summary>Logs all effects with the next update.</summary>
    [NoVAzaviz]
    public static bool debug { get; set; }

    /// <summary>Answers the number by which the effect is known from now on.</summary>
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

    /// <summary>Begins to look for the end of an effect that has gone on until now; false when that is done already.</summary>
    public static bool StopEffectObject(int efffectID)
    {
        if (HotFix.Replaces(225, out bool result, efffectID))
            return result;
        return _effectDict.TryGetValue(efffectID, out EffectObject? effect)
            && effect.isLoop
            && _effectLoopStopDict.TryAdd(efffectID, effect);
    }

    /// <summary>The effect has ended. It stays known, because it may be played again.</summary>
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

    /// <summary>Effects can go with their scene. Who has one that plays still has to hear of its end; the others are let go.</summary>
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
