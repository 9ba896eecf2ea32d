namespace Engine.Rendering;

/// <summary>
/// Render states that override those of the shaders: either one for all shaders, or one for each value of a shader tag. An empty
/// tag value applies to all other shaders.
/// </summary>
readonly struct RenderStates
{
    /// <summary>The index of the state that applies to all shaders.</summary>
    public const int None = -1;

    readonly string? tag;
    readonly string[] values;
    readonly RenderStateBlock[] blocks;
    readonly RenderStateBlock commonBlock;

    public RenderStates(in RenderStateBlock single)
    {
        this.commonBlock = single;
        values = [];
        blocks = [];
    }

    public RenderStates(string tag, string[] values, RenderStateBlock[] blocks)
    {
        this.tag = tag;
        this.values = values;
        this.blocks = blocks;
    }

    /// <summary>Returns the index of the state for a material.</summary>
    public int Find(Material material)
    {
        if (tag is null)
            return None;
        int index = Array.IndexOf(values, material.GetTag(tag));
        return index >= 0 ? index : Array.IndexOf(values, "");
    }

    public RenderStateBlock this[int index] => index == None ? commonBlock : blocks[index];
}
