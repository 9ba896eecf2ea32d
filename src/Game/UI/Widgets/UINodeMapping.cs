using Engine;

namespace VoskPallad;

/// <summary>Lists the objects and components of a screen that scripts look up by name or index.</summary>
[ScriptApi]
public sealed class UINodeMapping : Component
{
    /// <summary>Not used by the component. Scripts can store a value here.</summary>
    public bool IsSub;

    public ComEntity[] ComEntities = [];

    /// <inheritdoc cref="IsSub"/>
    public string ScriptModule = "";

    readonly Dictionary<string, ComEntity> CompintentValueDic = [];

    /// <summary>Makes the entries available by name. If a name occurs more than once, the last entry is used.</summary>
    public void InitValue()
    {
        CompintentValueDic.Clear();
        foreach (ComEntity entity in ComEntities)
            CompintentValueDic[entity.Name] = entity;
    }

    public Engine.Object? GetValue(string key) => CompintentValueDic.GetValueOrDefault(key)?.Node;

    public Engine.Object? GetValue(int index) => (uint)index < (uint)ComEntities.Length ? ComEntities[index].Node : null;
}

/// <summary>An object or component of a screen, with its name. The other fields are only used by scripts.</summary>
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
