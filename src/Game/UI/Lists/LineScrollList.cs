using Engine;
using Engine.UI;

namespace VoskEngine;

/// <summary>A list whose items stand in one line and can have different lengths.</summary>
public abstract class LineScrollList : BaseScrollList
{
    /// <summary>Of entries that take no room, which nobody sees, so many get an item. Scripts may make room in it.</summary>
    const int MostWithoutRoom = 100;

    readonly ItemLengths lengths = new();
    readonly Func<int, float> lengthOf;
    int knownOrder = -1;
    int knownCount;

    /// <summary>The entry that somebody has scrolled to. Items around it may still find their lengths, frame by frame.</summary>
    ScrollListItemModel? goal;

    /// <summary>The frame in which it was last brought to its place; null before the first time.</summary>
    int? goalFrame;

    /// <summary>How far the view had gone then. Who moves it from there wants to see something else.</summary>
    float goalPlace;

    private protected LineScrollList(ScrollView scrollRect, SceneObject itemPrefab, bool isAcross)
        : base(scrollRect, itemPrefab)
    {
        IsAcross = isAcross;
        lengthOf = isAcross ? i => _itemModels[i].width : i => _itemModels[i].height;
        if (itemPrefab.transform is not RectTransform template)
            return;
        // Across the list an item can be stretched over the view.
        Vector2 space = template.anchorMax - template.anchorMin;
        (stretch, itemDefaultfSize) = isAcross
            ? (new Vector2(0f, space.y), new Vector2(itemDefaultfSize.x, template.sizeDelta.y))
            : (new Vector2(space.x, 0f), new Vector2(template.sizeDelta.x, itemDefaultfSize.y));
        UpdateViewportSize();
    }

    /// <summary>The list goes to the right, not down.</summary>
    private protected bool IsAcross { get; }

    /// <summary>The room before the first item, between two of them, and after the last one.</summary>
    private protected abstract (float Before, float Gap, float After) Spaces { get; }

    /// <summary>How far the view has gone into the content.</summary>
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

    /// <summary>The view has been scrolled to an entry, and is to stay there.</summary>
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

    /// <summary>False when there is no goal any more.</summary>
    bool GoOnToGoal()
    {
        int index = goal is null ? -1 : _itemModels.IndexOf(goal);
        // The content may have become shorter, and be on its way back into the view.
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

    /// <summary>Entries have come or gone before what is seen: the view moves with that.</summary>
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
