using Engine;

namespace VoskEngine;

/// <summary>The detail levels at which the parts of an effect are visible, by path.</summary>
[Stored]
public sealed class EffectLevelDataDictionary : Dictionary<string, EffectLevelData>, IStoreHooks
{
    // Files cannot store dictionaries, so the entries are stored as two lists in the same order.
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
