namespace Engine.Rendering;

/// <summary>What an attachment holds when drawing to it begins.</summary>
public enum LoadAction
{
    Load = 0,
    Clear = 1,
    DontCare = 2,
}

/// <summary>What becomes of an attachment when drawing to it ends.</summary>
public enum StoreAction
{
    Store = 0,
    DontCare = 3,
}

[Flags]
public enum ClearFlags
{
    None = 0,
    Color = 1,
    Depth = 2,
    Stencil = 4,
    All = 7,
}
