using Engine;
using Engine.Events;
using Engine.UI;
using VoskEngine;

// The rows that display the visible entries.
public sealed partial class VerticalTreeScrollList
{
    /// <summary>The entries that take space, from top to bottom.</summary>
    readonly List<ItemEntity> shown = [];

    /// <summary>All rows that were created, whether they are visible or not.</summary>
    readonly List<RectEntity> _ItemRectList = [];

    /// <summary>The objects of all rows. In a copy of a filled list, they are the copied rows.</summary>
    [Stored]
    readonly List<SceneObject> made = [];

    /// <summary>The rows whose entries are no longer visible, from top to bottom.</summary>
    readonly List<RectEntity> _TempList = [];
    readonly ItemLengths heights = new();
    readonly Placing placing;
    bool isTreeOld = true;
    bool areHeightsOld;
    int layouts;

    public VerticalTreeScrollList() => placing = new(ShowRows);

    /// <summary>Marks the order of the entries as changed.</summary>
    internal void NoteTree() => isTreeOld = true;

    /// <summary>Stores a change in the height of an entry.</summary>
    internal void NoteHeight(ItemEntity entity, float by)
    {
        areHeightsOld = true;
        if (!isTreeOld && IsInPlace(entity))
            heights.Change(entity.Order, by);
    }

    /// <summary>Updates the order of the entries if it has changed, and the height of the content.</summary>
    void LayOut()
    {
        areHeightsOld = false;
        if (isTreeOld)
        {
            isTreeOld = false;
            layouts++;
            shown.Clear();
            foreach (ItemEntity root in _ItemTansList)
                Add(root);
            heights.Read(shown.Count, i => shown[i].ItemHeight);
        }
        float former = GetContentHeight();
        float height = (float)(TopOf(shown.Count) + _DownDeviation);
        if (height == former)
            return;
        _Content!.sizeDelta = new(_Content.sizeDelta.x, height);
        if (height < former)
            _CurrScrollRect!.KeepInside();
    }

    void Add(ItemEntity entity)
    {
        if (!entity.IsShow)
            return;
        entity.Order = shown.Count;
        shown.Add(entity);
        if (entity is { IsUnfold: true, EntityArr: { } below })
            foreach (ItemEntity each in below)
                Add(each);
    }

    bool IsInPlace(ItemEntity entity) => (uint)entity.Order < (uint)shown.Count && shown[entity.Order] == entity;

    /// <summary>
    /// Returns whether an entry has a height. Entries without one are not displayed, because any number of them could be in the
    /// viewport.
    /// </summary>
    bool TakesRoom(ItemEntity entity) => entity.ItemHeight + _VerticalInterval > 0f;

    double TopOf(int order) => _TopDeviation + heights.Before(order, _VerticalInterval);

    void UpdatePos()
    {
        if (_Content.Exists() && ItemPrefab.Exists())
            placing.Run();
    }

    /// <summary>
    /// Positions and fills the rows. Returns false if a callback has moved or changed the list, so that the rows must be
    /// positioned again.
    /// </summary>
    bool ShowRows()
    {
        LayOut();
        int layout = layouts;
        float view = GetHeight();
        float scrolled = Math.Clamp(GetPosY(), 0f, MathF.Max(GetContentHeight() - view, 0f));
        // An entry that ends exactly at the start of the visible area is not visible.
        const double Unseen = 0.001;
        int first = heights.At((double)scrolled - _redundancy - _TopDeviation - _VerticalInterval + Unseen, _VerticalInterval);
        double top = TopOf(first);
        int end = first;
        for (double next = top; end < shown.Count && next < scrolled + view + _redundancy; end++)
            next += shown[end].ItemHeight + _VerticalInterval;
        FindFreeRows(first, end);
        for (int i = first; i < end; i++)
        {
            ItemEntity entity = shown[i];
            if (!TakesRoom(entity))
                continue;
            RectEntity row = entity.Row ?? TakeRow();
            // A listener for new rows may have destroyed the list.
            if (!this.Exists())
                return true;
            bool isOther = row.Item != entity;
            if (isOther)
            {
                Placing.PutAway(row.Object);
                row.Show(entity);
            }
            row.Rect.sizeDelta = new(row.Rect.sizeDelta.x, entity.ItemHeight);
            row.Rect.anchoredPosition = new(_LeftDeviation, -(float)top);
            top += entity.ItemHeight + _VerticalInterval;
            row.Object.SetActive(true);
            if (!isOther && entity.Index != -1)
                continue;
            entity.Index = i - first;
            Listeners.Call(OnCallBack, row, static (call, row) => call(row.ItemIndex, row.Item!.IndexArr, row.Item));
            if (!this.Exists())
                return true;
            // The callback may have removed the next entry.
            if (isTreeOld || layouts != layout)
                return false;
        }
        foreach (RectEntity row in _TempList)
            row.Object.SetActive(false);
        return !placing.IsAskedAgain && !areHeightsOld;
    }

    void FindFreeRows(int first, int end)
    {
        _TempList.Clear();
        _ItemRectList.RemoveAll(static row => row.IsGone());
        foreach (RectEntity row in _ItemRectList)
            if (row.Item is not { } item || !IsInPlace(item) || item.Order < first || item.Order >= end || !TakesRoom(item))
                _TempList.Add(row);
    }

    RectEntity TakeRow()
    {
        if (_TempList.Count == 0)
            return MakeRow();
        RectEntity free = _TempList[^1];
        _TempList.RemoveAt(_TempList.Count - 1);
        return free;
    }

    RectEntity MakeRow()
    {
        SceneObject copy = Engine.Object.Instantiate(ItemPrefab!.sceneObject, _Content);
        var row = new RectEntity((RectTransform)copy.transform, made.Count);
        made.Add(copy);
        row.Rect.localScale = ItemPrefab.localScale;
        HangUp(row.Rect);
        _ItemRectList.Add(row);
        foreach (UITrigger trigger in copy.GetComponentsInChildren<UITrigger>(includeInactive: true))
            trigger.onClick.AddEventListener(_ =>
                Listeners.Call(OnClickCallBack, row, static (call, row) => call(row.ItemIndex, row.Item!, row.Item!.IndexArr))
            );
        Listeners.Call(OnCreateCallBack, row, static (call, row) => call(row.Object, row.ItemIndex));
        return row;
    }

    /// <summary>
    /// Anchors an element to the upper left corner of its parent, or to the upper edge if it is stretched horizontally.
    /// </summary>
    static void HangUp(RectTransform element)
    {
        bool isStretched = element.anchorMin.x < element.anchorMax.x;
        element.anchorMin = new(isStretched ? element.anchorMin.x : 0f, 1f);
        element.anchorMax = new(isStretched ? element.anchorMax.x : 0f, 1f);
        element.pivot = new(0f, 1f);
    }

    /// <summary>A row and the entry that it displays.</summary>
    internal sealed class RectEntity(RectTransform rect, int itemIndex)
    {
        public readonly RectTransform Rect = rect;

        /// <summary>The index of the row, which never changes.</summary>
        public readonly int ItemIndex = itemIndex;

        /// <summary>The entry that the row last displayed, or null.</summary>
        public ItemEntity? Item;

        public SceneObject Object => Rect.sceneObject;

        /// <summary>Returns whether a script has destroyed the row. Its entry is then free to get another row.</summary>
        public bool IsGone()
        {
            if (Rect.Exists())
                return false;
            Item?.Row = null;
            return true;
        }

        public void Show(ItemEntity entity)
        {
            if (Item is not null)
                Item.Row = null;
            (Item, entity.Row) = (entity, this);
        }
    }
}
