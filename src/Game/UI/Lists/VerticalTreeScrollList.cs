using Engine;
using Engine.Events;
using Engine.UI;
using VoskEngine;

/// <summary>
/// Displays a tree of entries in a column. The child entries of an unfolded entry are displayed below it. Scripts define the tree
/// and fill the rows. Only visible entries have a row.
/// </summary>
[ScriptApi]
[UpdateOrder(UpdateOrderAttribute.Lists)]
public sealed partial class VerticalTreeScrollList : Component, IDragHandler, IEndDragHandler
{
    /// <summary>Called when a row must be filled with an entry.</summary>
    public delegate void OnListCallBack(int itemIndex, int[] indexArr, ItemEntity entity);

    /// <summary>Called when a row was clicked.</summary>
    public delegate void OnButtonCallBack(int itemIndex, ItemEntity entity, int[] indexArr);

    /// <summary>Called when a row was created.</summary>
    public delegate void OnCreateItemCallBack(SceneObject gameObject, int itemIndex);

    /// <summary>Called to set up an entry: its height, its child entries, and whether it is unfolded.</summary>
    public delegate void OnEntityListCallBack(ItemEntity entity);

    /// <summary>The distance beyond the viewport in which entries still have a row.</summary>
    public int _redundancy = 200;

    /// <summary>The initial height of root entries. Child entries are created with the height of their parent.</summary>
    public int _defaultHeight = 170;

    /// <summary>Not used by the list. Scripts can store a value here.</summary>
    public int _rowCount = 5;

    /// <inheritdoc cref="_rowCount"/>
    public int _colCount = 1;

    /// <summary>The gap below each entry.</summary>
    public int _VerticalInterval = 10;
    public int _LeftDeviation;
    public int _TopDeviation;
    public int _DownDeviation;

    /// <summary>The template that rows are copied from. The default is the first child of the content.</summary>
    public RectTransform? ItemPrefab;

    readonly List<ItemEntity> rootEntities = [];
    RectTransform? contentTransform;
    ScrollView? scrollView;
    float seekPosition;

    public event OnListCallBack? OnCallBack;
    public event OnEntityListCallBack? OnSettingCallBack;
    public event OnButtonCallBack? OnClickCallBack;
    public event OnCreateItemCallBack? OnCreateCallBack;

    /// <summary>
    /// Finds the scroll view, which then only scrolls vertically, and, if no template is set, the template for the rows. Hides
    /// the template.
    /// </summary>
    public void InitSetting()
    {
        scrollView = GetComponent<ScrollView>();
        contentTransform = scrollView?.content;
        if (!ItemPrefab.Exists() && contentTransform is { childCount: > 0 })
            ItemPrefab = contentTransform.GetChild(0) as RectTransform;
        if (scrollView is not null)
            (scrollView.vertical, scrollView.horizontal) = (true, false);
        if (ItemPrefab.Exists())
            ItemPrefab.sceneObject.SetActive(false);
    }

    public void InitData(int len, OnListCallBack? action, OnCreateItemCallBack? oncreate)
    {
        (OnCallBack, OnCreateCallBack) = (action, oncreate);
        SetUp();
        if (contentTransform.Exists())
            AnchorToTop(contentTransform);
        ResetCount(len, isrefresh: true);
    }

    /// <summary>Sets the number of entries at the root of the tree.</summary>
    /// <param name="isrefresh">Whether all entries are set up and displayed again, not only added ones.</param>
    public void ResetCount(int len, bool isrefresh)
    {
        len = Math.Max(len, 0);
        Limits.ListEntries.Check(len);
        ItemPlacer.ReattachItems(rowObjects, contentTransform, isCopied: rows.Count == 0);
        int previousCount = rootEntities.Count;
        for (int i = previousCount; i < len; i++)
            rootEntities.Add(new(this, [i], _defaultHeight));
        if (len < previousCount)
            rootEntities.RemoveRange(len, previousCount - len);
        MarkTreeDirty();
        if (isrefresh)
            ForEachEntity(static entity => entity.Index = -1);
        RefreshSetting(isrefresh ? 0 : previousCount);
        UpdatePos();
    }

    public void SetSettingCallBack(OnEntityListCallBack? action) => OnSettingCallBack = action;

    public void SetClickCallBack(OnButtonCallBack? action) => OnClickCallBack = action;

    /// <summary>Sets up the root entries from an index on again, with all their descendants.</summary>
    public void RefreshSetting(int start)
    {
        for (int i = Math.Max(start, 0); i < rootEntities.Count; i++)
            SetUpEntity(rootEntities[i]);
    }

    /// <summary>Fills all visible rows again.</summary>
    public void RefreshDisplay()
    {
        ForEachEntity(static entity => entity.Index = -1);
        UpdatePos();
    }

    /// <summary>Folds or unfolds an entry and all its ancestors.</summary>
    public void SetUnfoldIndexArr(int[] indexArr, bool isUnfold) =>
        ForEachEntity(entity =>
        {
            if (CheckIndexArrAffiliation(entity.IndexArr, indexArr, isAll: false))
                entity.IsUnfold = isUnfold;
        });

    public void SetUnfoldAll(bool isUnfold) => ForEachEntity(entity => entity.IsUnfold = isUnfold);

    /// <summary>Scrolls to a vertical position, which is limited to the content, and returns the resulting position.</summary>
    public float SetPosY(float posY)
    {
        if (!contentTransform.Exists())
            return 0f;
        // A script may have just unfolded the entry that it scrolls to.
        UpdateLayout();
        posY = Math.Clamp(posY, 0f, MathF.Max(GetContentHeight() - GetHeight(), 0f));
        contentTransform.anchoredPosition = new(0f, posY);
        UpdatePos();
        return posY;
    }

    public float GetPosY() => contentTransform.Exists() ? contentTransform.anchoredPosition.y : 0f;

    public float GetContentHeight() => contentTransform.Exists() ? contentTransform.sizeDelta.y : 0f;

    public float GetHeight() => (scrollView?.view ?? (RectTransform)transform).rect.height;

    /// <summary>
    /// Unfolds all ancestors of an entry and the entry itself, scrolls to it and returns the resulting position. Scrolls to the
    /// end if there is no such entry.
    /// </summary>
    public float ShowToIndex(int[] indexArr, float offsetPosY)
    {
        seekPosition = _TopDeviation + offsetPosY;
        for (int i = 0; i < rootEntities.Count && !SeekEntity(rootEntities[i], indexArr); i++) { }
        return SetPosY(seekPosition);
    }

    public ItemEntity? GetEntity(int[] indexArr)
    {
        ItemEntity? result = null;
        IReadOnlyList<ItemEntity>? level = rootEntities;
        foreach (int index in indexArr)
        {
            if (level is null || (uint)index >= (uint)level.Count)
                return null;
            result = level[index];
            level = result.EntityArr;
        }
        return result;
    }

    /// <summary>Returns all entries in their order, without the descendants of folded ones.</summary>
    public List<ItemEntity> GetAllEntity()
    {
        var result = new List<ItemEntity>();
        foreach (ItemEntity root in rootEntities)
            Add(root);
        return result;

        void Add(ItemEntity entity)
        {
            result.Add(entity);
            if (entity is { IsUnfold: true, EntityArr: { } children })
                Array.ForEach(children, Add);
        }
    }

    /// <summary>
    /// Returns whether the path <paramref name="arr2"/> is equal to <paramref name="arr1"/> or leads to a descendant of it. With
    /// <paramref name="isAll"/>, the paths must be equal.
    /// </summary>
    public bool CheckIndexArrAffiliation(int[]? arr1, int[]? arr2, bool isAll) =>
        arr1 is not null && arr2 is not null && (isAll ? arr2.SequenceEqual(arr1) : arr2.AsSpan().StartsWith(arr1));

    public void StopMovement() => scrollView?.StopMovement();

    public override void OnCreate() => SetUp();

    public override void LateUpdate() => UpdatePos();

    public override void OnDestroy()
    {
        (OnCallBack, OnClickCallBack, OnSettingCallBack) = (null, null, null);
        rootEntities.Clear();
        (ItemPrefab, contentTransform, scrollView) = (null, null, null);
    }

    public void OnDrag(PointerEventData eventData) => UpdateDuringDrag();

    public void OnEndDrag(PointerEventData eventData) => UpdateDuringDrag();

    /// <summary>Initializes the list if this has not happened yet. Scripts may fill a list before it is first active.</summary>
    void SetUp()
    {
        if (scrollView is null && this.Exists())
            InitSetting();
    }

    void UpdateDuringDrag()
    {
        if (scrollView is { inertia: false })
            UpdatePos();
    }

    void SetUpEntity(ItemEntity entity)
    {
        Listeners.Call(OnSettingCallBack, entity, static (call, entity) => call(entity));
        foreach (ItemEntity child in entity.EntityArr ?? [])
            SetUpEntity(child);
    }

    /// <summary>
    /// Searches an entry and its descendants for a path, and adds the heights of all entries before the match to
    /// <see cref="seekPosition"/>. The entries along the path are unfolded. Returns whether the entry was found.
    /// </summary>
    bool SeekEntity(ItemEntity entity, int[] path)
    {
        Listeners.Call(OnSettingCallBack, entity, static (call, entity) => call(entity));
        if (CheckIndexArrAffiliation(entity.IndexArr, path, isAll: false))
            entity.IsUnfold = true;
        if (CheckIndexArrAffiliation(entity.IndexArr, path, isAll: true))
            return true;
        if (!entity.IsShow)
            return false;
        seekPosition += entity.ItemHeight + _VerticalInterval;
        return entity is { IsUnfold: true, EntityArr: { } children } && Array.Exists(children, child => SeekEntity(child, path));
    }

    void ForEachEntity(Action<ItemEntity> change)
    {
        foreach (ItemEntity root in rootEntities)
            Change(root);

        void Change(ItemEntity entity)
        {
            change(entity);
            foreach (ItemEntity child in entity.EntityArr ?? [])
                Change(child);
        }
    }
}
