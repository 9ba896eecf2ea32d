using Engine;

namespace VoskEngine;

/// <summary>The levels at which parts of an effect are shown, by their paths.</summary>
[Stored]
public sealed class EffectLevelDataDictionary : Dictionary<string, EffectLevelData>, IStoreHooks
{
    // Files cannot hold a map, but two lists in the same order.
    [Stored]
    readonly List<string> _keys = [];

    [Stored]
    readonly List<EffectLevelData> _values = [];

    void IStoreHooks.BeforeStoring()
    {
        _keys.Clear();
        _values.Clear();
        _keys.AddRange(Keys);
        _values.AddRange(Values);
    }

    void IStoreHooks.AfterLoading()
    {
        Clear();
        foreach (var (path, levels) in _keys.Zip(_values))
            this[path] = levels;
    }
}
