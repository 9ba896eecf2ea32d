using Engine;
using Engine.UI;

namespace VoskEngine;

/// <summary>The base class for lists with a single row or column, whose items can have different lengths.</summary>
public abstract class LineScrollList : BaseScrollList
{
    /// <summary>
    /// The maximum number of consecutive items for entries without a length. Such entries are invisible, but scripts may set a
    /// length when they fill the item.
    /// </summary>
    const int MostWithoutRoom = 100;

    readonly ItemLengths lengths = new();
    readonly Func<int, float> lengthOf;
    int knownOrder = -1;
    int knownCount;

    /// <summary>
    /// The entry that the list was scrolled to. The view follows it for some frames, while items around it still change their
    /// lengths.
    /// </summary>
    ScrollListItemModel? goal;

    /// <summary>The frame in which the view last followed the goal; null before the first time.</summary>
    int? goalFrame;

    /// <summary>
    /// The scroll position after the view last followed the goal. If it differs later, a player or a script has scrolled, and the
    /// goal is canceled.
    /// </summary>
    float goalPlace;

    private protected LineScrollList(ScrollView scrollRect, SceneObject itemPrefab, bool isAcross)
        : base(scrollRect, itemPrefab)
    {
        IsAcross = isAcross;
        lengthOf = isAcross ? i => _itemModels[i].width : i => _itemModels[i].height;
        if (itemPrefab.transform is not RectTransform template)
            return;
        // The anchors of the template can stretch items to the width of a vertical list, or to the height of a horizontal one.
        Vector2 space = template.anchorMax - template.anchorMin;
        (stretch, itemDefaultfSize) = isAcross
            ? (new Vector2(0f, space.y), new Vector2(itemDefaultfSize.x, template.sizeDelta.y))
            : (new Vector2(space.x, 0f), new Vector2(template.sizeDelta.x, itemDefaultfSize.y));
        UpdateViewportSize();
    }

    /// <summary>Gets whether the list scrolls horizontally.</summary>
    private protected bool IsAcross { get; }

    /// <summary>Gets the padding before the first item, the gap between items, and the padding after the last item.</summary>
    private protected abstract (float Before, float Gap, float After) Spaces { get; }

    /// <summary>Gets the scroll position.</summary>
    float Scrolled => IsAcross ? -content.anchoredPosition.x : content.anchoredPosition.y;
    float ViewLength => IsAcross ? viewportSize.x : viewportSize.y;

    private protected float ContentLength()
    {
        ReadLengths();
        return (float)(lengths.Before(ItemCount, Spaces.Gap) - Spaces.Gap + Spaces.Before + Spaces.After);
    }

    private protected float PlaceOf(int index)
    {
        ReadLengths();
        return (float)(lengths.Before(Math.Clamp(index, 0, Math.Max(ItemCount - 1, 0)), Spaces.Gap) + Spaces.Before);
    }

    public override void Refresh(UpdateData updateConfig, out int lastStartIndex)
    {
        ReadLengths();
        if (!GoOnToGoal() && updateConfig.keepPaddingType == EKeepPaddingType.END)
            KeepInView(updateConfig.tempLastContentRect);
        var (before, gap, _) = Spaces;
        contentRenderStartPos = Math.Clamp(Scrolled, 0f, MostScrolled(content.rect));
        int i = lastStartIndex = lengths.At((double)contentRenderStartPos - before, gap);
        double end = (double)contentRenderStartPos + ViewLength;
        double place = lengths.Before(i, gap) + before;
        int withoutRoom = 0;
        BeginItems();
        while (i < ItemCount && place < end)
        {
            if (!CreateItem(i, InContent(place), out ScrollListItem item))
            {
                KeepFormerItems();
                return;
            }
            float length = (IsAcross ? item.width : item.height) + gap;
            place += length;
            i++;
            if (length > 0f)
                withoutRoom = 0;
            else if (++withoutRoom == MostWithoutRoom)
            {
                const double Unseen = 0.001;
                double next = lengths.Before(i, gap);
                i = Math.Max(i, lengths.At(next + Unseen, gap));
            }
        }
        RecycleUselessItems();
    }

    public override void ScrollToPosition(Vector2 position)
    {
        goal = null;
        base.ScrollToPosition(position);
    }

    /// <summary>Keeps the view at an entry that it was scrolled to, until the lengths of all items are known.</summary>
    private protected void SetGoal(int index) =>
        (goal, goalFrame, goalPlace) = (
            _itemModels.ElementAtOrDefault(Math.Clamp(index, 0, Math.Max(ItemCount - 1, 0))),
            null,
            Scrolled
        );

    public override bool AdjustmentItemSize(ScrollListItem item)
    {
        ScrollListItemModel model = _itemModels[item.index];
        float known = lengthOf(item.index),
            real = IsAcross ? item.width : item.height;
        if (known == real)
            return false;
        if (IsAcross)
            model.width = real;
        else
            model.height = real;
        lengths.Change(item.index, (double)real - known);
        return true;
    }

    void ReadLengths()
    {
        if (knownOrder == reorderings && knownCount == ItemCount)
            return;
        (knownOrder, knownCount) = (reorderings, ItemCount);
        lengths.Read(ItemCount, lengthOf);
    }

    float MostScrolled(Rect all) => Math.Max((IsAcross ? all.width : all.height) - ViewLength, 0f);

    Vector2 InContent(double place) => IsAcross ? new((float)place, 0f) : new(0f, -(float)place);

    /// <summary>Scrolls to the goal again. Returns false if there is no goal or it was canceled.</summary>
    bool GoOnToGoal()
    {
        int index = goal is null ? -1 : _itemModels.IndexOf(goal);
        // The content may have become shorter, so that the view is moving back into it.
        float most = MostScrolled(content.rect);
        bool isMoved = Scrolled > goalPlace || Scrolled < Math.Min(goalPlace, most);
        if (index < 0 || isMoved || scrollRect.isDragged || Time.frameCount > goalFrame + 1)
        {
            goal = null;
            return false;
        }
        goalFrame = Time.frameCount;
        float way = Math.Clamp(PlaceOf(index), 0f, most) - Scrolled;
        scrollRect.Shift(IsAcross ? new(-way, 0f) : new(0f, way));
        goalPlace = Scrolled;
        return true;
    }

    /// <summary>
    /// Moves the view by the same distance as the visible items after entries were added or removed before them.
    /// </summary>
    void KeepInView(Rect formerContent)
    {
        ScrollListItem? first = null;
        int index = 0;
        foreach (var (model, item) in _showingItems)
            if (item.Exists() && (first is null || item.index < first.index) && _itemModels.IndexOf(model) is var found and >= 0)
                (first, index) = (item, found);
        if (first is null)
        {
            scrollRect.KeepInside();
            return;
        }
        Vector2 place = first.rectTransform.anchoredPosition;
        float from = Math.Clamp(Scrolled, 0f, MostScrolled(formerContent));
        float to = Math.Clamp(from + PlaceOf(index) - (IsAcross ? place.x : -place.y), 0f, MostScrolled(content.rect));
        scrollRect.Shift(IsAcross ? new(from - to, 0f) : new(0f, to - from));
    }
}
