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
    /// <summary>Called when a row displays another entry.</summary>
    public delegate void OnListCallBack(int itemIndex, int[] indexArr, ItemEntity entity);

    /// <summary>Called when a row was clicked.</summary>
    public delegate void OnButtonCallBack(int itemIndex, ItemEntity entity, int[] indexArr);

    /// <summary>Called when a row was created.</summary>
    public delegate void OnCreateItemCallBack(SceneObject gameObject, int itemIndex);

    /// <summary>Called to set up an entry: its height, its child entries, and whether it is unfolded.</summary>
    public delegate void OnEntityListCallBack(ItemEntity entity);

    /// <summary>The distance beyond the viewport in which entries still have a row.</summary>
    public int _redundancy = 200;

    /// <summary>The initial height of entries.</summary>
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

    readonly List<ItemEntity> _ItemTansList = [];
    RectTransform? _Content;
    ScrollView? _CurrScrollRect;
    float _SeekPosY;

    public event OnListCallBack? OnCallBack;
    public event OnEntityListCallBack? OnSettingCallBack;
    public event OnButtonCallBack? OnClickCallBack;
    public event OnCreateItemCallBack? OnCreateCallBack;

    /// <summary>Reads the scroll view and the template again, as when the list was created.</summary>
    public void InitSetting()
    {
        _CurrScrollRect = GetComponent<ScrollView>();
        _Content = _CurrScrollRect?.content;
        if (!ItemPrefab.Exists() && _Content is { childCount: > 0 })
            ItemPrefab = _Content.GetChild(0) as RectTransform;
        if (_CurrScrollRect is not null)
            (_CurrScrollRect.vertical, _CurrScrollRect.horizontal) = (true, false);
        if (ItemPrefab.Exists())
            ItemPrefab.sceneObject.SetActive(false);
    }

    public void InitData(int len, OnListCallBack? action, OnCreateItemCallBack? oncreate)
    {
        (OnCallBack, OnCreateCallBack) = (action, oncreate);
        SetUp();
        if (_Content.Exists())
            HangUp(_Content);
        ResetCount(len, isrefresh: true);
    }

    /// <summary>Sets the number of entries at the root of the tree.</summary>
    /// <param name="isrefresh">Whether all entries are set up and displayed again, not only added ones.</param>
    public void ResetCount(int len, bool isrefresh)
    {
        len = Math.Max(len, 0);
        Limits.ListEntries.Check(len);
        Placing.TakeBack(made, _Content, isCopied: _ItemRectList.Count == 0);
        int former = _ItemTansList.Count;
        for (int i = former; i < len; i++)
            _ItemTansList.Add(new(this, [i], _defaultHeight));
        if (len < former)
            _ItemTansList.RemoveRange(len, former - len);
        NoteTree();
        if (isrefresh)
            ForAll(static entity => entity.Index = -1);
        RefreshSetting(isrefresh ? 0 : former);
        UpdatePos();
    }

    public void SetSettingCallBack(OnEntityListCallBack? action) => OnSettingCallBack = action;

    public void SetClickCallBack(OnButtonCallBack? action) => OnClickCallBack = action;

    /// <summary>Sets up the root entries from an index on again, with all their descendants.</summary>
    public void RefreshSetting(int start)
    {
        for (int i = Math.Max(start, 0); i < _ItemTansList.Count; i++)
            Shape(_ItemTansList[i]);
    }

    /// <summary>Fills all visible rows again.</summary>
    public void RefreshDisplay()
    {
        ForAll(static entity => entity.Index = -1);
        UpdatePos();
    }

    /// <summary>Folds or unfolds an entry and all its ancestors.</summary>
    public void SetUnfoldIndexArr(int[] indexArr, bool isUnfold) =>
        ForAll(entity =>
        {
            if (CheckIndexArrAffiliation(entity.IndexArr, indexArr, isAll: false))
                entity.IsUnfold = isUnfold;
        });

    public void SetUnfoldAll(bool isUnfold) => ForAll(entity => entity.IsUnfold = isUnfold);

    /// <summary>Scrolls to a vertical position, which is limited to the content, and returns the resulting position.</summary>
    public float SetPosY(float posY)
    {
        if (!_Content.Exists())
            return 0f;
        // A script may have just unfolded the entry that it scrolls to.
        LayOut();
        posY = Math.Clamp(posY, 0f, MathF.Max(GetContentHeight() - GetHeight(), 0f));
        _Content.anchoredPosition = new(0f, posY);
        UpdatePos();
        return posY;
    }

    public float GetPosY() => _Content.Exists() ? _Content.anchoredPosition.y : 0f;

    public float GetContentHeight() => _Content.Exists() ? _Content.sizeDelta.y : 0f;

    /// <summary>Returns the height of the viewport.</summary>
    public float GetHeight() => (_CurrScrollRect?.view ?? (RectTransform)transform).rect.height;

    /// <summary>
    /// Unfolds all ancestors of an entry and the entry itself, scrolls to it and returns the resulting position.
    /// </summary>
    public float ShowToIndex(int[] indexArr, float offsetPosY)
    {
        _SeekPosY = _TopDeviation + offsetPosY;
        for (int i = 0; i < _ItemTansList.Count && !Seek(_ItemTansList[i], indexArr); i++) { }
        return SetPosY(_SeekPosY);
    }

    public ItemEntity? GetEntity(int[] indexArr)
    {
        ItemEntity? found = null;
        IReadOnlyList<ItemEntity>? level = _ItemTansList;
        foreach (int index in indexArr)
        {
            if (level is null || (uint)index >= (uint)level.Count)
                return null;
            found = level[index];
            level = found.EntityArr;
        }
        return found;
    }

    /// <summary>Returns all entries in their order, without the descendants of folded ones.</summary>
    public List<ItemEntity> GetAllEntity()
    {
        var all = new List<ItemEntity>();
        foreach (ItemEntity root in _ItemTansList)
            Add(root);
        return all;

        void Add(ItemEntity entity)
        {
            all.Add(entity);
            if (entity is { IsUnfold: true, EntityArr: { } below })
                Array.ForEach(below, Add);
        }
    }

    /// <summary>
    /// Returns whether the path <paramref name="arr2"/> is equal to <paramref name="arr1"/> or leads to a descendant of it. With
    /// <paramref name="isAll"/>, the paths must be equal.
    /// </summary>
    public bool CheckIndexArrAffiliation(int[]? arr1, int[]? arr2, bool isAll) =>
        arr1 is not null && arr2 is not null && (isAll ? arr2.SequenceEqual(arr1) : arr2.AsSpan().StartsWith(arr1));

    public void StopMovement() => _CurrScrollRect?.StopMovement();

    public override void OnCreate() => SetUp();

    public override void LateUpdate() => UpdatePos();

    public override void OnDestroy()
    {
        (OnCallBack, OnClickCallBack, OnSettingCallBack) = (null, null, null);
        _ItemTansList.Clear();
        (ItemPrefab, _Content, _CurrScrollRect) = (null, null, null);
    }

    public void OnDrag(PointerEventData eventData) => FollowDrag();

    public void OnEndDrag(PointerEventData eventData) => FollowDrag();

    /// <summary>Initializes the list if this has not happened yet. Scripts may fill a list before it is first active.</summary>
    void SetUp()
    {
        if (_CurrScrollRect is null && this.Exists())
            InitSetting();
    }

    void FollowDrag()
    {
        if (_CurrScrollRect is { inertia: false })
            UpdatePos();
    }

    void Shape(ItemEntity entity)
    {
        Listeners.Call(OnSettingCallBack, entity, static (call, entity) => call(entity));
        foreach (ItemEntity below in entity.EntityArr ?? [])
            Shape(below);
    }

    /// <summary>Adds up the heights of all entries before an entry. Returns true when the entry is found.</summary>
    bool Seek(ItemEntity entity, int[] path)
    {
        Listeners.Call(OnSettingCallBack, entity, static (call, entity) => call(entity));
        if (CheckIndexArrAffiliation(entity.IndexArr, path, isAll: false))
            entity.IsUnfold = true;
        if (CheckIndexArrAffiliation(entity.IndexArr, path, isAll: true))
            return true;
        if (!entity.IsShow)
            return false;
        _SeekPosY += entity.ItemHeight + _VerticalInterval;
        return entity is { IsUnfold: true, EntityArr: { } below } && Array.Exists(below, each => Seek(each, path));
    }

    void ForAll(Action<ItemEntity> change)
    {
        foreach (ItemEntity root in _ItemTansList)
            Change(root);

        void Change(ItemEntity entity)
        {
            change(entity);
            foreach (ItemEntity below in entity.EntityArr ?? [])
                Change(below);
        }
    }
}
