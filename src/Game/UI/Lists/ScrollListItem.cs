using Engine;
using Engine.UI;
using ScriptHost;

namespace VoskEngine;

/// <summary>An object that displays a value of a list.</summary>
[ScriptApi]
[NeedsTransform(typeof(RectTransform))]
public sealed class ScrollListItem : Component
{
    public RectTransform rectTransform => (RectTransform)transform;

    /// <summary>The index of the value in the list.</summary>
    [NotStored]
    public int index;

    [NotStored]
    public object? data;

    /// <summary>The list entry that contains the value.</summary>
    internal ScrollListItemModel? model;

    public float width
    {
        get => rectTransform.rect.width;
        set => SetSize(Axis.Horizontal, width, value);
    }

    public float height
    {
        get => rectTransform.rect.height;
        set => SetSize(Axis.Vertical, height, value);
    }

    public override void OnCreate()
    {
        if (HotFix.Replaces(386, this))
            return;
    }

    void SetSize(Axis axis, float previous, float size)
    {
        if (size != previous)
            rectTransform.SetSizeWithCurrentAnchors(axis, size);
    }
}

/// <summary>A value of a list and the size of its item.</summary>
[ScriptApi]
public sealed class ScrollListItemModel(object? data, Vector2 size)
{
    public object? data { get; internal set; } = data;
    public float height = size.y;
    public float width = size.x;

    /// <summary>Gets the default size, which the item has unless a script sets another one.</summary>
    internal Vector2 defaultSize { get; private set; } = size;

    internal void Stretch(Vector2 growth)
    {
        defaultSize += growth;
        (width, height) = (width + growth.x, height + growth.y);
    }
}
