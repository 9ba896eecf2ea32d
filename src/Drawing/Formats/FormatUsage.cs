namespace Engine;

/// <summary>What a format is asked to serve for.</summary>
[ScriptApi]
public enum FormatUsage
{
    /// <summary>Read by shaders.</summary>
    Sample = 0,

    /// <summary>Read with filtering.</summary>
    Linear = 1,

    /// <summary>Drawn to.</summary>
    Render = 2,

    /// <summary>Drawn to with blending.</summary>
    Blend = 3,

    /// <summary>Written at any place by shaders.</summary>
    LoadStore = 4,
}
