using Engine;
using Engine.Events;
using Engine.UI;
using VoskEngine;

// The rows that display the visible entries.
public sealed partial class VerticalTreeScrollList
{
    /// <summary>The entries that take space, from top to bottom.</summary>
    readonly List<ItemEntity> listedEntities = [];

    /// <summary>All rows that were created, whether they are visible or not.</summary>
    readonly List<RectEntity> rows = [];

    /// <summary>
    /// The objects of all rows. Stored, so that a copy of the list can find and destroy the rows that were copied with it.
    /// </summary>
    [Stored("made")]
    readonly List<SceneObject> rowObjects = [];

    /// <summary>The rows whose entries are no longer visible. They are reused for other entries.</summary>
    readonly List<RectEntity> freeRows = [];
    readonly ItemLengths heights = new();
    readonly ItemPlacer placer;
    bool isTreeDirty = true;
    bool areHeightsDirty;
    int layoutVersion;

    public VerticalTreeScrollList() => placer = new(PlaceRows);

    /// <summary>Marks the order of the entries as changed.</summary>
    internal void MarkTreeDirty() => isTreeDirty = true;

    /// <summary>Moves the entries below an entry whose height has changed by <paramref name="difference"/>.</summary>
    internal void UpdateHeight(ItemEntity entity, float difference)
    {
        areHeightsDirty = true;
        if (!isTreeDirty && IsListed(entity))
            heights.AdjustLength(entity.Order, difference);
    }

    /// <summary>Updates the order of the entries if it has changed, and the height of the content.</summary>
    void UpdateLayout()
    {
        areHeightsDirty = false;
        if (isTreeDirty)
        {
            isTreeDirty = false;
            layoutVersion++;
            listedEntities.Clear();
            foreach (ItemEntity root in rootEntities)
                AddEntity(root);
            heights.SetLengths(listedEntities.Count, i => listedEntities[i].ItemHeight);
        }
        float previousHeight = GetContentHeight();
        float height = (float)(GetTop(listedEntities.Count) + _DownDeviation);
        if (height == previousHeight)
            return;
        contentTransform!.sizeDelta = new(contentTransform.sizeDelta.x, height);
        if (height < previousHeight)
            scrollView!.KeepInside();
    }

    void AddEntity(ItemEntity entity)
    {
        if (!entity.IsShow)
            return;
        entity.Order = listedEntities.Count;
        listedEntities.Add(entity);
        if (entity is { IsUnfold: true, EntityArr: { } children })
            foreach (ItemEntity child in children)
                AddEntity(child);
    }

    bool IsListed(ItemEntity entity) => (uint)entity.Order < (uint)listedEntities.Count && listedEntities[entity.Order] == entity;

    /// <summary>
    /// Returns whether an entry has a height. Entries without one are not displayed, because any number of them could be in the
    /// viewport.
    /// </summary>
    bool HasHeight(ItemEntity entity) => entity.ItemHeight + _VerticalInterval > 0f;

    double GetTop(int order) => _TopDeviation + heights.GetLengthBefore(order, _VerticalInterval);

    void UpdatePos()
    {
        if (contentTransform.Exists() && ItemPrefab.Exists())
            placer.Run();
    }

    /// <summary>
    /// Positions and fills the rows. Returns false if a callback has moved or changed the list, so that the rows must be
    /// positioned again.
    /// </summary>
    bool PlaceRows()
    {
        UpdateLayout();
        int startVersion = layoutVersion;
        float viewHeight = GetHeight();
        float scrollPosition = Math.Clamp(GetPosY(), 0f, MathF.Max(GetContentHeight() - viewHeight, 0f));
        // An entry that ends exactly at the start of the visible area is not visible.
        const double Epsilon = 0.001;
        int first = heights.FindIndex(
            (double)scrollPosition - _redundancy - _TopDeviation - _VerticalInterval + Epsilon,
            _VerticalInterval
        );
        double top = GetTop(first);
        int end = first;
        for (double next = top; end < listedEntities.Count && next < scrollPosition + viewHeight + _redundancy; end++)
            next += listedEntities[end].ItemHeight + _VerticalInterval;
        FindFreeRows(first, end);
        for (int i = first; i < end; i++)
        {
            ItemEntity entity = listedEntities[i];
            if (!HasHeight(entity))
                continue;
            RectEntity row = entity.Row ?? TakeRow();
            // A listener for new rows may have destroyed the list.
            if (!this.Exists())
                return true;
            bool hasNewEntity = row.Item != entity;
            if (hasNewEntity)
            {
                ItemPlacer.DeactivateItem(row.Object);
                row.Assign(entity);
            }
            row.Rect.sizeDelta = new(row.Rect.sizeDelta.x, entity.ItemHeight);
            row.Rect.anchoredPosition = new(_LeftDeviation, -(float)top);
            top += entity.ItemHeight + _VerticalInterval;
            row.Object.SetActive(true);
            if (!hasNewEntity && entity.Index != -1)
                continue;
            entity.Index = i - first;
            Listeners.Call(OnCallBack, row, static (call, row) => call(row.ItemIndex, row.Item!.IndexArr, row.Item));
            if (!this.Exists())
                return true;
            // The callback may have removed the next entry.
            if (isTreeDirty || layoutVersion != startVersion)
                return false;
        }
        foreach (RectEntity row in freeRows)
            row.Object.SetActive(false);
        return !placer.IsRepeatRequested && !areHeightsDirty;
    }

    void FindFreeRows(int first, int end)
    {
        freeRows.Clear();
        rows.RemoveAll(static row => row.ReleaseIfDestroyed());
        foreach (RectEntity row in rows)
            if (row.Item is not { } item || !IsListed(item) || item.Order < first || item.Order >= end || !HasHeight(item))
                freeRows.Add(row);
    }

    RectEntity TakeRow()
    {
        if (freeRows.Count == 0)
            return CreateRow();
        RectEntity row = freeRows[^1];
        freeRows.RemoveAt(freeRows.Count - 1);
        return row;
    }

    RectEntity CreateRow()
    {
        SceneObject instance = Engine.Object.Instantiate(ItemPrefab!.sceneObject, contentTransform);
        var row = new RectEntity((RectTransform)instance.transform, rowObjects.Count);
        rowObjects.Add(instance);
        row.Rect.localScale = ItemPrefab.localScale;
        AnchorToTop(row.Rect);
        rows.Add(row);
        foreach (UITrigger trigger in instance.GetComponentsInChildren<UITrigger>(includeInactive: true))
            trigger.onClick.AddEventListener(_ =>
                Listeners.Call(OnClickCallBack, row, static (call, row) => call(row.ItemIndex, row.Item!, row.Item!.IndexArr))
            );
        Listeners.Call(OnCreateCallBack, row, static (call, row) => call(row.Object, row.ItemIndex));
        return row;
    }

    /// <summary>
    /// Anchors an element to the upper left corner of its parent, or to the upper edge if it is stretched horizontally.
    /// </summary>
    static void AnchorToTop(RectTransform element)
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
        public bool ReleaseIfDestroyed()
        {
            if (Rect.Exists())
                return false;
            Item?.Row = null;
            return true;
        }

        public void Assign(ItemEntity entity)
        {
            if (Item is not null)
                Item.Row = null;
            (Item, entity.Row) = (entity, this);
        }
    }
}
