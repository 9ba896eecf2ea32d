using Engine;
using Engine.Events;
using Engine.UI;
using VoskEngine;

/// <summary>
/// Shows a tree of entries in a column: what belongs to an entry stands below it when that is unfolded. Scripts shape the tree, and fill
/// the rows, of which there are no more than are seen.
/// </summary>
[ScriptApi]
[UpdateOrder(UpdateOrderAttribute.Lists)]
public sealed partial class VerticalTreeScrollList : Component, IDragHandler, IEndDragHandler
{
    /// <summary>A row shows another entry.</summary>
    public delegate void OnListCallBack(int itemIndex, int[] indexArr, ItemEntity entity);

    /// <summary>A row was clicked.</summary>
    public delegate void OnButtonCallBack(int itemIndex, ItemEntity entity, int[] indexArr);

    /// <summary>A row has been made.</summary>
    public delegate void OnCreateItemCallBack(SceneObject gameObject, int itemIndex);

    /// <summary>An entry is to be shaped: its height, what belongs to it, whether it is unfolded.</summary>
    public delegate void OnEntityListCallBack(ItemEntity entity);

    /// <summary>Entries that are so far out of sight still have a row.</summary>
    public int _redundancy = 200;

    /// <summary>The height of an entry that nobody has given another one.</summary>
    public int _defaultHeight = 170;

    /// <summary>Free for scripts.</summary>
    public int _rowCount = 5;

    /// <inheritdoc cref="_rowCount"/>
    public int _colCount = 1;

    /// <summary>The room below each entry.</summary>
    public int _VerticalInterval = 10;
    public int _LeftDeviation;
    public int _TopDeviation;
    public int _DownDeviation;

    /// <summary>What the rows are copies of: the first object in the content unless another one is set.</summary>
    public RectTransform? ItemPrefab;

    readonly List<ItemEntity> _ItemTansList = [];
    RectTransform? _Content;
    ScrollView? _CurrScrollRect;
    float _SeekPosY;

    public event OnListCallBack? OnCallBack;
    public event OnEntityListCallBack? OnSettingCallBack;
    public event OnButtonCallBack? OnClickCallBack;
    public event OnCreateItemCallBack? OnCreateCallBack;

    /// <summary>Takes over the scroll view and the template, as when the list was created.</summary>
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

    /// <summary>Gives the tree so many entries at its root.</summary>
    /// <param name="isrefresh">All entries are shaped and shown anew, not only those that come in.</param>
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

    /// <summary>Has the entries from one at the root on shaped anew, with all that belongs to them.</summary>
    public void RefreshSetting(int start)
    {
        for (int i = Math.Max(start, 0); i < _ItemTansList.Count; i++)
            Shape(_ItemTansList[i]);
    }

    /// <summary>Has all rows filled anew.</summary>
    public void RefreshDisplay()
    {
        ForAll(static entity => entity.Index = -1);
        UpdatePos();
    }

    /// <summary>Folds or unfolds an entry and all that it belongs to.</summary>
    public void SetUnfoldIndexArr(int[] indexArr, bool isUnfold) =>
        ForAll(entity =>
        {
            if (CheckIndexArrAffiliation(entity.IndexArr, indexArr, isAll: false))
                entity.IsUnfold = isUnfold;
        });

    public void SetUnfoldAll(bool isUnfold) => ForAll(entity => entity.IsUnfold = isUnfold);

    /// <summary>Scrolls to a place, or as near as the list goes, and tells which one that is.</summary>
    public float SetPosY(float posY)
    {
        if (!_Content.Exists())
            return 0f;
        // Somebody may just have unfolded what is to be seen.
        LayOut();
        posY = Math.Clamp(posY, 0f, MathF.Max(GetContentHeight() - GetHeight(), 0f));
        _Content.anchoredPosition = new(0f, posY);
        UpdatePos();
        return posY;
    }

    public float GetPosY() => _Content.Exists() ? _Content.anchoredPosition.y : 0f;

    public float GetContentHeight() => _Content.Exists() ? _Content.sizeDelta.y : 0f;

    /// <summary>The height of the view.</summary>
    public float GetHeight() => (_CurrScrollRect?.view ?? (RectTransform)transform).rect.height;

    /// <summary>Unfolds what an entry belongs to and scrolls to it; returns the place.</summary>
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

    /// <summary>The entries in their order, without those that belong to a folded one.</summary>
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

    /// <summary>Whether an entry belongs to another one, or is the same; with <paramref name="isAll"/> only the latter.</summary>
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

    /// <summary>Scripts may fill a list before it is active for the first time.</summary>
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

    /// <summary>Adds up the heights of all that stands before an entry; true when it is found.</summary>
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
