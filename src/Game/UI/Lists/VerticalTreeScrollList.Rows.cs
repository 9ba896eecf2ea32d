using Engine;
using Engine.Events;
using Engine.UI;

// The rows of the entries that are seen.
public sealed partial class VerticalTreeScrollList
{
    /// <summary>How often the list follows at once what its callbacks change.</summary>
    const int MostRounds = 10;

    /// <summary>The entries that take room, from top to bottom.</summary>
    readonly List<ItemEntity> shown = [];

    /// <summary>All rows that have been made.</summary>
    readonly List<RectEntity> _ItemRectList = [];

    /// <summary>Those whose entries are not seen any more, from top to bottom.</summary>
    readonly List<RectEntity> _TempList = [];
    (int Interval, int Top, int Down) knownRoom;
    bool isTreeOld = true;
    bool areHeightsOld;
    int layouts;
    bool isPlacing;
    bool isPlacedAgain;

    /// <summary>Entries have come or gone.</summary>
    internal void NoteTree() => isTreeOld = true;

    /// <summary>An entry has got another height.</summary>
    internal void NoteHeight() => areHeightsOld = true;

    /// <summary>Finds the place of every entry, when that has changed, and gives the content its height.</summary>
    void LayOut()
    {
        var room = (_VerticalInterval, _TopDeviation, _DownDeviation);
        if (!isTreeOld && !areHeightsOld && room == knownRoom)
            return;
        (isTreeOld, areHeightsOld, knownRoom) = (false, false, room);
        layouts++;
        shown.Clear();
        double top = _TopDeviation;
        foreach (ItemEntity root in _ItemTansList)
            Add(root, ref top);
        float former = GetContentHeight();
        _Content!.sizeDelta = new(_Content.sizeDelta.x, (float)(top + _DownDeviation));
        if (GetContentHeight() < former)
            _CurrScrollRect!.KeepInside();
    }

    void Add(ItemEntity entity, ref double top)
    {
        if (!entity.IsShow)
            return;
        entity.Place = (shown.Count, top);
        shown.Add(entity);
        top += entity.ItemHeight + _VerticalInterval;
        if (entity is { IsUnfold: true, EntityArr: { } below })
            foreach (ItemEntity each in below)
                Add(each, ref top);
    }

    void UpdatePos()
    {
        isPlacedAgain = isPlacing;
        if (isPlacing || !_Content.Exists() || !ItemPrefab.Exists())
            return;
        isPlacing = true;
        for (int round = 0; round < MostRounds && !ShowRows(); round++)
            isPlacedAgain = false;
        isPlacing = isPlacedAgain = false;
    }

    /// <summary>Returns false when a callback has moved or changed the list, so that the rows have to be looked at again.</summary>
    bool ShowRows()
    {
        LayOut();
        int layout = layouts;
        float view = GetHeight();
        float scrolled = Math.Clamp(GetPosY(), 0f, MathF.Max(GetContentHeight() - view, 0f));
        int first = FirstBelow(scrolled - _redundancy);
        int end = first;
        while (end < shown.Count && shown[end].Place.Top < scrolled + view + _redundancy)
            end++;
        FindFreeRows(first, end);
        for (int i = first; i < end; i++)
        {
            ItemEntity entity = shown[i];
            RectEntity row = entity.Row ?? TakeRow();
            bool isOther = row.Item != entity;
            if (isOther)
                row.Show(entity);
            row.Rect.sizeDelta = new(row.Rect.sizeDelta.x, entity.ItemHeight);
            row.Rect.anchoredPosition = new(_LeftDeviation, -(float)entity.Place.Top);
            row.Object.SetActive(true);
            if (!isOther && entity.Index != -1)
                continue;
            entity.Index = i - first;
            Listeners.Call(OnCallBack, row, static (call, row) => call(row.ItemIndex, row.Item!.IndexArr, row.Item));
            if (!this.Exists())
                return true;
            // The next entry may be gone.
            if (isTreeOld || layouts != layout)
                return false;
        }
        foreach (RectEntity row in _TempList)
            row.Object.SetActive(false);
        return !isPlacedAgain && !areHeightsOld;
    }

    /// <summary>The first entry that ends, with the room below it, after a place.</summary>
    int FirstBelow(float place)
    {
        int low = 0,
            high = shown.Count;
        while (low < high)
        {
            int middle = (low + high) / 2;
            if (shown[middle].Place.Top + shown[middle].ItemHeight + _VerticalInterval > place)
                high = middle;
            else
                low = middle + 1;
        }
        return low;
    }

    void FindFreeRows(int first, int end)
    {
        _TempList.Clear();
        foreach (RectEntity row in _ItemRectList)
            if (
                row.Item is not { Place.Order: var order } item
                || order < first
                || order >= end
                || order >= shown.Count
                || shown[order] != item
            )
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
        SceneObject made = Engine.Object.Instantiate(ItemPrefab!.sceneObject, _Content);
        var row = new RectEntity((RectTransform)made.transform, _ItemRectList.Count);
        row.Rect.localScale = ItemPrefab.localScale;
        row.Rect.pivot = row.Rect.anchorMin = row.Rect.anchorMax = new(0f, 1f);
        _ItemRectList.Add(row);
        foreach (UITrigger trigger in made.GetComponentsInChildren<UITrigger>(includeInactive: true))
            trigger.onClick.AddEventListener(_ =>
                Listeners.Call(OnClickCallBack, row, static (call, row) => call(row.ItemIndex, row.Item!, row.Item!.IndexArr))
            );
        Listeners.Call(OnCreateCallBack, row, static (call, row) => call(row.Object, row.ItemIndex));
        return row;
    }

    /// <summary>A row, and the entry that it shows.</summary>
    internal sealed class RectEntity(RectTransform rect, int itemIndex)
    {
        public readonly RectTransform Rect = rect;

        /// <summary>Its number, which it keeps.</summary>
        public readonly int ItemIndex = itemIndex;

        /// <summary>What it showed last.</summary>
        public ItemEntity? Item;

        public SceneObject Object => Rect.sceneObject;

        public void Show(ItemEntity entity)
        {
            if (Item is not null)
                Item.Row = null;
            (Item, entity.Row) = (entity, this);
        }
    }
}
