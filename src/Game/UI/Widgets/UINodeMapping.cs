using Engine;

namespace VoskPallad;

/// <summary>The parts of a screen that scripts look up, by name or number.</summary>
[ScriptApi]
public sealed class UINodeMapping : Component
{
    /// <summary>Free for scripts.</summary>
    public bool IsSub;

    public ComEntity[] ComEntities = [];

    /// <inheritdoc cref="IsSub"/>
    public string ScriptModule = "";

    readonly Dictionary<string, ComEntity> CompintentValueDic = [];

    /// <summary>Makes the parts known by their names. Of two with one name the last one counts.</summary>
    public void InitValue()
    {
        CompintentValueDic.Clear();
        foreach (ComEntity entity in ComEntities)
            CompintentValueDic[entity.Name] = entity;
    }

    public Engine.Object? GetValue(string key) => CompintentValueDic.GetValueOrDefault(key)?.Node;

    public Engine.Object? GetValue(int index) => (uint)index < (uint)ComEntities.Length ? ComEntities[index].Node : null;
}

/// <summary>A part of a screen. All but its name and the part itself is free for scripts.</summary>
[ScriptApi]
[Stored]
public sealed class ComEntity
{
    public string Name = "";
    public Engine.Object? Node;
    public int Type;
    public bool IsSub;
    public string SubName = "";
    public string button_event = "";
}
