namespace Engine.Rendering;

/// <summary>
/// State that a draw puts in the place of the shaders' own: the same for all, or by the value that a material's shader
/// has for a tag, where an empty value stands for every other.
/// </summary>
readonly struct RenderStates
{
    readonly string? tag;
    readonly string[] values;
    readonly RenderStateBlock[] blocks;
    readonly RenderStateBlock single;

    internal RenderStates(in RenderStateBlock single)
    {
        this.single = single;
        values = [];
        blocks = [];
    }

    internal RenderStates(string tag, string[] values, RenderStateBlock[] blocks)
    {
        this.tag = tag;
        this.values = values;
        this.blocks = blocks;
    }

    internal const int None = -1;

    /// <summary>The place of the state for a material.</summary>
    internal int Find(Material material)
    {
        if (tag is null)
            return None;
        int place = Array.IndexOf(values, material.GetTag(tag));
        return place >= 0 ? place : Array.IndexOf(values, "");
    }

    internal RenderStateBlock this[int place] => place == None ? single : blocks[place];
}
