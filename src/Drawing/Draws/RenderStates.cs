namespace Engine.Rendering;

/// <summary>
/// State that a draw puts in the place of the shaders' own: the same for all, or by the value that a material's shader
/// has for a tag, where an empty value stands for every other.
/// </summary>
readonly struct RenderStates
{
    /// <summary>The place of the state that is the same for all.</summary>
    public const int None = -1;

    readonly string? tag;
    readonly string[] values;
    readonly RenderStateBlock[] blocks;
    readonly RenderStateBlock single;

    public RenderStates(in RenderStateBlock single)
    {
        this.single = single;
        values = [];
        blocks = [];
    }

    public RenderStates(string tag, string[] values, RenderStateBlock[] blocks)
    {
        this.tag = tag;
        this.values = values;
        this.blocks = blocks;
    }

    /// <summary>The place of the state for a material.</summary>
    public int Find(Material material)
    {
        if (tag is null)
            return None;
        int place = Array.IndexOf(values, material.GetTag(tag));
        return place >= 0 ? place : Array.IndexOf(values, "");
    }

    public RenderStateBlock this[int place] => place == None ? single : blocks[place];
}
