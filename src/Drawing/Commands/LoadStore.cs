namespace Engine.Rendering;

/// <summary>Specifies the content of an attachment when drawing to it starts.</summary>
public enum LoadAction
{
    Load = 0,
    Clear = 1,
    DontCare = 2,
}

/// <summary>Specifies whether the content of an attachment is kept after drawing.</summary>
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
