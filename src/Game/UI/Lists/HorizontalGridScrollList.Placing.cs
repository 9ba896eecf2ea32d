using Engine;
using Engine.Events;
using Engine.UI;
using VoskEngine;

// Assigns entries to items and positions the items. A line is a row of a list that scrolls vertically, or a column of a list that
// scrolls horizontally.
public sealed partial class HorizontalGridScrollList
{
    readonly List<ItemEntity> _TempSortList = [];
    readonly Placing placing;

    public HorizontalGridScrollList() => placing = new(Place);

    int LineLength => Math.Max(IsVertical ? ColCount : RowCount, 1);
    int Lines => Math.Max(IsVertical ? RowCount : ColCount, 1);

    /// <summary>Gets the distance from the start of the content to the first line.</summary>
    int Before => IsVertical ? _TopDeviation + _VerticalInterval : _LeftDeviation + _HorizontalSpacing;

    /// <summary>Gets the distance from one line to the next.</summary>
    int Pitch => IsVertical ? _ItemRectY : _ItemRectX;
    float ViewLength => IsVertical ? ViewSize.y : ViewSize.x;

    /// <summary>Gets the maximum scroll position.</summary>
    float MostScrolled => MathF.Max((IsVertical ? _Content!.sizeDelta.y : MathF.Abs(_Content!.sizeDelta.x)) - ViewLength, 0f);

    public void SetPosY(float posY)
    {
        if (!_Content.Exists())
            return;
        _Content.anchoredPosition = new(0f, Math.Clamp(posY, 0f, MathF.Max(_Content.sizeDelta.y - ViewSize.y, 0f)));
        UpdatePos();
    }

    /// <summary>Scrolls horizontally. Positions to the right are negative, from 0 at the left end.</summary>
    public void SetPosX(float posX)
    {
        if (!_Content.Exists())
            return;
        _Content.anchoredPosition = new(Math.Clamp(posX, -MathF.Max(_Content.sizeDelta.x - ViewSize.x, 0f), 0f), 0f);
        UpdatePos();
    }

    /// <summary>Scrolls until an entry is the first one in the viewport.</summary>
    public void ShowIndex(int index, float offsetPos)
    {
        if (!_Content.Exists())
            return;
        float place = (float)(Before + (double)(index / LineLength) * Pitch + offsetPos);
        if (IsVertical)
            SetPosY(place);
        else
            SetPosX(-place);
    }

    public Vector2 GetContentPos() => _Content.Exists() ? _Content.anchoredPosition : Vector2.zero;

    /// <summary>Sets the size of the content and creates missing items.</summary>
    void LayOut()
    {
        if (IsOverspread)
            (ColCount, RowCount) = IsVertical ? (1, RowCount) : (ColCount, 1);
        Vector2 size = _itemPrefab!.sizeDelta;
        // Items without a size would all have the same position.
        _ItemRectY = Math.Max((int)(size.y + _VerticalInterval), 1);
        _ItemRectX = Math.Max((int)(size.x + _HorizontalSpacing), 1);
        _MaxItemLen = Math.Min(_CurrCount, Lines * LineLength);
        float length = Before + (float)((_CurrCount + LineLength - 1) / LineLength) * Pitch;
        Vector2 former = _Content!.sizeDelta;
        _Content.anchorMin = _Content.anchorMax = _Content.pivot = new(0f, 1f);
        _Content.sizeDelta = IsVertical
            ? new(_LeftDeviation + LineLength * _ItemRectX, length + _DownDeviation)
            : new(length + _RightDeviation, _TopDeviation + LineLength * _ItemRectY + _DownDeviation);
        if (_Content.sizeDelta.x < former.x || _Content.sizeDelta.y < former.y)
            _CurrScrollRect!.KeepInside();
        // A listener for new items may destroy the list.
        while (_ItemTansList.Count < _MaxItemLen && this.Exists() && _itemPrefab.Exists())
            MakeItem();
        if (IsOverspread)
            foreach (ItemEntity item in _ItemTansList)
                item.Rect.sizeDelta = IsVertical ? new(ViewSize.x, size.y) : new(size.x, ViewSize.y);
    }

    void MakeItem()
    {
        SceneObject copy = Engine.Object.Instantiate(_itemPrefab!.sceneObject, _Content);
        var item = new ItemEntity((RectTransform)copy.transform, made.Count);
        made.Add(copy);
        item.Rect.localScale = _itemPrefab.localScale;
        item.Rect.pivot = item.Rect.anchorMin = item.Rect.anchorMax = new(0f, 1f);
        _ItemTansList.Add(item);
        foreach (UITrigger trigger in copy.GetComponentsInChildren<UITrigger>(includeInactive: true))
            trigger.onClick.AddEventListener(_ => Tell(OnClickCallBack, item));
        Listeners.Call(
            OnCreateItemCallBack,
            (copy, item.ItemIndex),
            static (call, created) => call(created.copy, created.ItemIndex)
        );
    }

    void UpdatePos()
    {
        if (this.Exists() && _ItemTansList.Count > 0 && (IsVertical || _CurrScrollRect!.horizontal))
            placing.Run();
    }

    /// <summary>
    /// Positions and fills the items. Returns false if a callback has moved or changed the list, so that the items must be
    /// positioned again.
    /// </summary>
    bool Place()
    {
        // Replace items that a script has destroyed.
        if (_ItemTansList.RemoveAll(static item => !item.Rect.Exists()) > 0)
            LayOut();
        if (!this.Exists() || _ItemTansList.Count == 0)
            return true;
        Vector2 content = _Content!.anchoredPosition;
        int count = _CurrCount;
        float scrolled = IsVertical ? content.y : -content.x;
        float seen = Math.Clamp(scrolled, 0f, MostScrolled);
        int first = Math.Clamp((int)((seen - Before) / Pitch), 0, _CurrCount / LineLength);
        SortUpdate(first * LineLength);
        for (int slot = _ItemTansList.Count - 1; slot >= 0; slot--)
        {
            ItemEntity item = _ItemTansList[slot];
            int entry = slot + first * LineLength;
            if (slot >= _MaxItemLen || entry >= _CurrCount)
            {
                item.Object.SetActive(false);
                continue;
            }
            if (item.Index >= 0 && item.Index != entry)
                Placing.PutAway(item.Object);
            item.MoveTo(PlaceOf(slot / LineLength + first, slot % LineLength, scrolled));
            item.Object.SetActive(true);
            if (entry == item.Index && !item.IsDirty)
                continue;
            (item.Index, item.IsDirty) = (entry, false);
            Tell(OnCallBack, item);
            if (!this.Exists())
                return true;
            // The callback may have removed the next entry.
            if (count != _CurrCount || !_Content.anchoredPosition.Equals(content))
                return false;
        }
        return !placing.IsAskedAgain;
    }

    Vector2 PlaceOf(int line, int inLine, float scrolled)
    {
        float along = Before + (float)line * Pitch;
        float all = Before + (float)((_CurrCount + LineLength - 1) / LineLength) * Pitch;
        if (_IsCenter && all < ViewLength)
            along += (ViewLength - all) / 2f;
        float aside = _RadianSize == 0f ? 0f : _RadianSize * _RadianCurve.Evaluate((along - scrolled) / ViewLength);
        return IsVertical
            ? new(_LeftDeviation + inLine * _ItemRectX + aside, -along)
            : new(along, aside - _TopDeviation - inLine * _ItemRectY);
    }

    /// <summary>
    /// Moves items whose entries have left the viewport to the end or to the start, so that the others keep their entries.
    /// </summary>
    void SortUpdate(int startint)
    {
        int former = _ItemTansList[0].Index;
        if (former == startint)
            return;
        _TempSortList.Clear();
        if (former < startint)
        {
            foreach (ItemEntity item in _ItemTansList)
                if (item.Index >= startint)
                    _TempSortList.Add(item);
            foreach (ItemEntity item in _ItemTansList)
                if (item.Index < startint)
                    _TempSortList.Add(item);
        }
        else
        {
            int kept = Math.Max(_ItemTansList.Count - (former - startint), 0);
            for (int i = _ItemTansList.Count - 1; i >= kept; i--)
                _TempSortList.Add(_ItemTansList[i]);
            for (int i = 0; i < kept; i++)
                _TempSortList.Add(_ItemTansList[i]);
        }
        _ItemTansList.Clear();
        _ItemTansList.AddRange(_TempSortList);
    }

    static void Tell(OnListCallBack? listeners, ItemEntity item) =>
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
        public RectTransformEntity? Slide;

        public SceneObject Object => Rect.sceneObject;

        /// <summary>Changes the final position. An item that slides in keeps its distance to the final position.</summary>
        public void MoveTo(Vector2 place)
        {
            Vector2 way = place - StartOffsetPos;
            StartOffsetPos = place;
            if (!IsSliding)
                Rect.anchoredPosition = place;
            else if (!way.Equals(Vector2.zero))
            {
                Rect.anchoredPosition += way;
                if (Slide is not null)
                    (Slide.StartValue, Slide.EndValue) = (Slide.StartValue + way, Slide.EndValue + way);
            }
        }
    }
}
