using Engine;

namespace VoskEngine;

/// <summary>The pending changes that a list applies in its next update.</summary>
[ScriptApi]
public record struct UpdateData
{
    /// <summary>Whether entries were added, removed or resized, or the viewport was resized.</summary>
    public bool isResizeContent;

    /// <summary>Whether other entries may have become visible.</summary>
    public bool isRefresh;
    public EKeepPaddingType keepPaddingType;

    /// <summary>The content's rectangle before the last change of its size.</summary>
    public Rect tempLastContentRect;

    public void Reset() => (isResizeContent, isRefresh, keepPaddingType) = (false, false, EKeepPaddingType.NONE);
}

/// <summary>Specifies which part of a list keeps its position on the screen when the length of the list changes.</summary>
[ScriptApi]
public enum EKeepPaddingType
{
    /// <summary>The start of the list keeps its position.</summary>
    NONE = 0,

    /// <inheritdoc cref="NONE"/>
    START = 1,

    /// <summary>The visible entries keep their positions.</summary>
    END = 2,
}
