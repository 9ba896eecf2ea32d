using Engine;
using ScriptHost;

namespace VoskProject;

/// <summary>The state of the scripts' notification dots, for those who look for a fault in them.</summary>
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

/// <summary>One dot of the tree: it is lit while it has something to tell, or one below it does.</summary>
[ScriptApi]
public sealed class RedDotNodeData
{
    public string id = "";

    /// <summary>The dot is lit.</summary>
    public bool value;

    /// <summary>The number that is shown with it.</summary>
    public int num;
    public string parent_id = "";
}
