/*
 * Fills a grid scroll list with the numbers from 0 to itemCount - 1 and provides an item component
 * whose Refresh method sets the text and size of an item.
 */
using Engine;
using Engine.UI;

namespace VoskEngine;

/// <summary>The test scene for scroll lists with a grid.</summary>
public sealed class GridScrollListDemo : BaseScrollListDemo
{
    public override void InitItems()
    {
        list = GetComponent<GridScrollListComp>()!.GetList();
        // The handlers are attached before AddRange, so that they already receive whatever events
        // adding the items raises.
        list.onRenderItem += OnItemRender;
        list.onRebuildContent += OnRebuildContent;
        list.onRefresh += OnListRefresh;
        list.AddRange(Enumerable.Range(0, itemCount));
    }

    void OnItemRender(ScrollListItem item, object? data, int index, bool isFresh) { }
}

/// <summary>An item of a scroll list test scene, with a label.</summary>
[NeedsTransform(typeof(RectTransform))]
public sealed class ListItem : Component
{
    [NotStored]
    public Label? textLabel;

    public void Refresh(float w, float h, string content)
    {
        // Looked up again on each call. Without a "Text" child that has a label, only the size
        // changes.
        textLabel = transform.Find("Text")?.sceneObject.GetComponent<Label>();
        if (textLabel is not null)
            textLabel.text = content;
        var rectTransform = (RectTransform)transform;
        rectTransform.SetSizeWithCurrentAnchors(Axis.Horizontal, w);
        rectTransform.SetSizeWithCurrentAnchors(Axis.Vertical, h);
    }
}
