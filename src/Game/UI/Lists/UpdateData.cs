using Engine;

namespace VoskEngine;

/// <summary>What a list has to do when its turn comes.</summary>
[ScriptApi]
public record struct UpdateData
{
    /// <summary>Entries have come, gone or got another size.</summary>
    public bool isResizeContent;

    /// <summary>Others may have come into sight.</summary>
    public bool isRefresh;
    public EKeepPaddingType keepPaddingType;

    /// <summary>The content before it got its present size.</summary>
    public Rect tempLastContentRect;

    public void Reset() => (isResizeContent, isRefresh, keepPaddingType) = (false, false, EKeepPaddingType.NONE);
}

/// <summary>What stays in its place on the screen when the length of a list changes.</summary>
[ScriptApi]
public enum EKeepPaddingType
{
    /// <summary>The beginning of the list.</summary>
    NONE = 0,

    /// <inheritdoc cref="NONE"/>
    START = 1,

    /// <summary>What is seen.</summary>
    END = 2,
}
