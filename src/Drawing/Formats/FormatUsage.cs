namespace Engine;

/// <summary>Specifies a use of a texture format.</summary>
[ScriptApi]
public enum FormatUsage
{
    /// <summary>Reading in shaders.</summary>
    Sample = 0,

    /// <summary>Reading in shaders with linear filtering.</summary>
    Linear = 1,

    /// <summary>Rendering.</summary>
    Render = 2,

    /// <summary>Rendering with blending.</summary>
    Blend = 3,

    /// <summary>Reading and writing of single texels in shaders.</summary>
    LoadStore = 4,
}
