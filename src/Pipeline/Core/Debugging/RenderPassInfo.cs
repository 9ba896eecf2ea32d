namespace NimbraRenderer;

/// <summary>One pass in a tool's list of a frame's passes.</summary>
public class RenderPassInfo(string name, bool culled)
{
    public string Name { get; set; } = name;
    public bool Culled { get; set; } = culled;

    /// <summary>The inject point.</summary>
    public int point { get; set; }

    /// <summary>How deep the pass stands in the tree.</summary>
    public int Level { get; set; }
    public List<int> levelList { get; } = [];

    /// <summary>Names of what the pass reads and writes.</summary>
    public List<string> InputProxy { get; } = [];
    public List<string> OutputProxy { get; } = [];
}
