using Engine;
using Engine.Events;
using Engine.UI;
using VoskEngine;

// Assigns entries to items and positions the items. A line is a row of a list that scrolls vertically, or a column of a list that
// scrolls horizontally.
public sealed partial class HorizontalGridScrollList
{
    readonly List<ItemEntity> sortBuffer = [];
    readonly ItemPlacer placer;

    public HorizontalGridScrollList() => placer = new(PlaceItems);

    int LineLength => Math.Max(IsVertical ? ColCount : RowCount, 1);
    int LineCount => Math.Max(IsVertical ? RowCount : ColCount, 1);

    /// <summary>Gets the distance from the start of the content to the first row or column.</summary>
    int StartOffset => IsVertical ? _TopDeviation + _VerticalInterval : _LeftDeviation + _HorizontalSpacing;

    /// <summary>Gets the distance from one row or column to the next in the direction of scrolling.</summary>
    int LinePitch => IsVertical ? cellHeight : cellWidth;
    float ViewLength => IsVertical ? ViewSize.y : ViewSize.x;

    float MaxScrollPosition =>
        MathF.Max((IsVertical ? contentTransform!.sizeDelta.y : MathF.Abs(contentTransform!.sizeDelta.x)) - ViewLength, 0f);

    public void SetPosY(float posY)
    {
        if (!contentTransform.Exists())
            return;
        contentTransform.anchoredPosition = new(
            0f,
            Math.Clamp(posY, 0f, MathF.Max(contentTransform.sizeDelta.y - ViewSize.y, 0f))
        );
        UpdatePos();
    }

    /// <summary>Scrolls horizontally. The position is 0 at the left end and decreases to the right.</summary>
    public void SetPosX(float posX)
    {
        if (!contentTransform.Exists())
            return;
        contentTransform.anchoredPosition = new(
            Math.Clamp(posX, -MathF.Max(contentTransform.sizeDelta.x - ViewSize.x, 0f), 0f),
            0f
        );
        UpdatePos();
    }

    /// <summary>
    /// Scrolls so that the row or column of an entry is the first one in the viewport. <paramref name="offsetPos"/> is added to
    /// the scroll position.
    /// </summary>
    public void ShowIndex(int index, float offsetPos)
    {
        if (!contentTransform.Exists())
            return;
        float position = (float)(StartOffset + (double)(index / LineLength) * LinePitch + offsetPos);
        if (IsVertical)
            SetPosY(position);
        else
            SetPosX(-position);
    }

    public Vector2 GetContentPos() => contentTransform.Exists() ? contentTransform.anchoredPosition : Vector2.zero;

    /// <summary>Sets the size of the content and creates missing items.</summary>
    void UpdateLayout()
    {
        if (IsOverspread)
            (ColCount, RowCount) = IsVertical ? (1, RowCount) : (ColCount, 1);
        Vector2 size = _itemPrefab!.sizeDelta;
        // Items without a size would all have the same position.
        cellHeight = Math.Max((int)(size.y + _VerticalInterval), 1);
        cellWidth = Math.Max((int)(size.x + _HorizontalSpacing), 1);
        usedItemCount = Math.Min(entryCount, LineCount * LineLength);
        float length = StartOffset + (float)((entryCount + LineLength - 1) / LineLength) * LinePitch;
        Vector2 previousSize = contentTransform!.sizeDelta;
        contentTransform.anchorMin = contentTransform.anchorMax = contentTransform.pivot = new(0f, 1f);
        contentTransform.sizeDelta = IsVertical
            ? new(_LeftDeviation + LineLength * cellWidth, length + _DownDeviation)
            : new(length + _RightDeviation, _TopDeviation + LineLength * cellHeight + _DownDeviation);
        if (contentTransform.sizeDelta.x < previousSize.x || contentTransform.sizeDelta.y < previousSize.y)
            scrollView!.KeepInside();
        // A listener for new items may destroy the list.
        while (itemEntities.Count < usedItemCount && this.Exists() && _itemPrefab.Exists())
            CreateItem();
        if (IsOverspread)
            foreach (ItemEntity item in itemEntities)
                item.Rect.sizeDelta = IsVertical ? new(ViewSize.x, size.y) : new(size.x, ViewSize.y);
    }

    void CreateItem()
    {
        SceneObject copy = Engine.Object.Instantiate(_itemPrefab!.sceneObject, contentTransform);
        var item = new ItemEntity((RectTransform)copy.transform, itemObjects.Count);
        itemObjects.Add(copy);
        item.Rect.localScale = _itemPrefab.localScale;
        item.Rect.pivot = item.Rect.anchorMin = item.Rect.anchorMax = new(0f, 1f);
        itemEntities.Add(item);
        foreach (UITrigger trigger in copy.GetComponentsInChildren<UITrigger>(includeInactive: true))
            trigger.onClick.AddEventListener(_ => Notify(OnClickCallBack, item));
        Listeners.Call(
            OnCreateItemCallBack,
            (copy, item.ItemIndex),
            static (call, arguments) => call(arguments.copy, arguments.ItemIndex)
        );
    }

    void UpdatePos()
    {
        if (this.Exists() && itemEntities.Count > 0 && (IsVertical || scrollView!.horizontal))
            placer.Run();
    }

    /// <summary>
    /// Positions and fills the items. Returns false if a callback has moved or changed the list, so that the items must be
    /// positioned again.
    /// </summary>
    bool PlaceItems()
    {
        // Replace items that a script has destroyed.
        if (itemEntities.RemoveAll(static item => !item.Rect.Exists()) > 0)
            UpdateLayout();
        if (!this.Exists() || itemEntities.Count == 0)
            return true;
        Vector2 contentPosition = contentTransform!.anchoredPosition;
        int count = entryCount;
        float scrollPosition = IsVertical ? contentPosition.y : -contentPosition.x;
        float clampedPosition = Math.Clamp(scrollPosition, 0f, MaxScrollPosition);
        int firstLine = Math.Clamp((int)((clampedPosition - StartOffset) / LinePitch), 0, entryCount / LineLength);
        SortUpdate(firstLine * LineLength);
        for (int slot = itemEntities.Count - 1; slot >= 0; slot--)
        {
            ItemEntity item = itemEntities[slot];
            int entryIndex = slot + firstLine * LineLength;
            if (slot >= usedItemCount || entryIndex >= entryCount)
            {
                item.Object.SetActive(false);
                continue;
            }
            if (item.Index >= 0 && item.Index != entryIndex)
                ItemPlacer.DeactivateItem(item.Object);
            item.MoveTo(GetItemPosition(slot / LineLength + firstLine, slot % LineLength, scrollPosition));
            item.Object.SetActive(true);
            if (entryIndex == item.Index && !item.IsDirty)
                continue;
            (item.Index, item.IsDirty) = (entryIndex, false);
            Notify(OnCallBack, item);
            if (!this.Exists())
                return true;
            // The callback may have removed the next entry.
            if (count != entryCount || !contentTransform.anchoredPosition.Equals(contentPosition))
                return false;
        }
        return !placer.IsRepeatRequested;
    }

    Vector2 GetItemPosition(int line, int indexInLine, float scrollPosition)
    {
        float linePosition = StartOffset + (float)line * LinePitch;
        float totalLength = StartOffset + (float)((entryCount + LineLength - 1) / LineLength) * LinePitch;
        if (_IsCenter && totalLength < ViewLength)
            linePosition += (ViewLength - totalLength) / 2f;
        float curveOffset =
            _RadianSize == 0f ? 0f : _RadianSize * _RadianCurve.Evaluate((linePosition - scrollPosition) / ViewLength);
        return IsVertical
            ? new(_LeftDeviation + indexInLine * cellWidth + curveOffset, -linePosition)
            : new(linePosition, curveOffset - _TopDeviation - indexInLine * cellHeight);
    }

    /// <summary>
    /// Moves items whose entries have left the viewport to the end or to the start, so that the others keep their entries.
    /// </summary>
    void SortUpdate(int startint)
    {
        int previousFirst = itemEntities[0].Index;
        if (previousFirst == startint)
            return;
        sortBuffer.Clear();
        if (previousFirst < startint)
        {
            foreach (ItemEntity item in itemEntities)
                if (item.Index >= startint)
                    sortBuffer.Add(item);
            foreach (ItemEntity item in itemEntities)
                if (item.Index < startint)
                    sortBuffer.Add(item);
        }
        else
        {
            int keptCount = Math.Max(itemEntities.Count - (previousFirst - startint), 0);
            for (int i = itemEntities.Count - 1; i >= keptCount; i--)
                sortBuffer.Add(itemEntities[i]);
            for (int i = 0; i < keptCount; i++)
                sortBuffer.Add(itemEntities[i]);
        }
        itemEntities.Clear();
        itemEntities.AddRange(sortBuffer);
    }

    static void Notify(OnListCallBack? listeners, ItemEntity item) =>
        Listeners.Call(listeners, item, static (call, item) => call(item.ItemIndex, item.Index));

    /// <summary>An item and the entry that it displays.</summary>
    sealed class ItemEntity(RectTransform rect, int itemIndex)
    {
        public readonly RectTransform Rect = rect;
        public readonly CanvasGroup? ItemCanvasGroup = rect.sceneObject.GetComponent<CanvasGroup>();

        /// <summary>The index of the item, which never changes.</summary>
        public readonly int ItemIndex = itemIndex;

        /// <summary>The final position, which the item has when it does not slide in.</summary>
        public Vector2 StartOffsetPos;
        public int Index = -1;

        /// <summary>Whether scripts must fill the item again.</summary>
        public bool IsDirty;

        /// <summary>Whether the item slides in or waits for its animation to start.</summary>
        public bool IsSliding;

        /// <summary>The animation that currently moves the item, or null.</summary>
        public RectTransformEntity? SlideTween;

        public SceneObject Object => Rect.sceneObject;

        /// <summary>Changes the final position. An item that slides in keeps its distance to the final position.</summary>
        public void MoveTo(Vector2 position)
        {
            Vector2 offset = position - StartOffsetPos;
            StartOffsetPos = position;
            if (!IsSliding)
                Rect.anchoredPosition = position;
            else if (!offset.Equals(Vector2.zero))
            {
                Rect.anchoredPosition += offset;
                if (SlideTween is not null)
                    (SlideTween.StartValue, SlideTween.EndValue) = (SlideTween.StartValue + offset, SlideTween.EndValue + offset);
            }
        }
    }
}
