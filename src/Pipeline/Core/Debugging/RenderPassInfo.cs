namespace NimbraRenderer;

/// <summary>Describes a render pass for tools that list the passes of a frame.</summary>
public class RenderPassInfo(string name, bool culled)
{
    public string Name { get; set; } = name;
    public bool Culled { get; set; } = culled;

    /// <summary>Gets or sets the inject point of the pass.</summary>
    public int point { get; set; }

    /// <summary>Gets or sets the indentation level at which a tool lists the pass.</summary>
    public int Level { get; set; }
    public List<int> levelList { get; } = [];

    /// <summary>Gets the names of the textures and buffers that the pass reads.</summary>
    public List<string> InputProxy { get; } = [];

    /// <summary>Gets the names of the textures and buffers that the pass writes.</summary>
    public List<string> OutputProxy { get; } = [];
}
