using Engine;
using ScriptHost;

namespace VoskProject;

/// <summary>The state of the notification dots that scripts manage, for debugging.</summary>
[ScriptApi]
public sealed class RedDotDebudData
{
    public List<RedDotNodeData> debug_data = [];

    public void SetData(List<RedDotNodeData> data)
    {
        if (HotFix.Replaces(1, this, data))
            return;
        debug_data = data;
    }
}

/// <summary>A notification dot in a tree. A dot is lit while it, or any dot below it, has a notification.</summary>
[ScriptApi]
public sealed class RedDotNodeData
{
    public string id = "";

    /// <summary>Whether the dot is lit.</summary>
    public bool value;

    /// <summary>The number that is displayed with the dot.</summary>
    public int num;
    public string parent_id = "";
}
