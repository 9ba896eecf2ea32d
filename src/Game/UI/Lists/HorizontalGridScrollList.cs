using Engine;
using Engine.Events;
using Engine.UI;
using VoskEngine;

/// <summary>
/// Shows a number of entries in a grid, in the direction in which the scroll view on its object moves. It has as many items as there
/// are places in the grid, and tells scripts which entry each of them has to show. They can slide in one after the other.
/// </summary>
[ScriptApi]
[UpdateOrder(UpdateOrderAttribute.Lists)]
public sealed partial class HorizontalGridScrollList : Component, IBeginDragHandler, IDragHandler, IEndDragHandler
{
    /// <summary>An item shows another entry, or was clicked.</summary>
    public delegate void OnListCallBack(int itemindex, int index);

    /// <summary>An item has been made.</summary>
    public delegate void OnCreateCallBack(SceneObject item, int itemindex);

    /// <summary>Somebody begins to pull the list, goes on or lets it go.</summary>
    public delegate void OnTouchCallBack(TouchPhase phase);

    /// <summary>How far lines are moved aside by <see cref="_RadianCurve"/>.</summary>
    public float _RadianSize;

    /// <summary>The shape in which the list is bent, from one end of the view to the other.</summary>
    public AnimationCurve _RadianCurve = new();
    public int RowCount = 5;

    /// <summary>As many rows as the view needs.</summary>
    public bool AutoRow;
    public int ColCount = 1;

    /// <summary>As many columns as the view needs.</summary>
    public bool AutoCol;
    public int _VerticalInterval = 10;
    public int _HorizontalSpacing = 10;

    // The room around the grid.
    public int _LeftDeviation;
    public int _RightDeviation;
    public int _TopDeviation;
    public int _DownDeviation;

    /// <summary>What the items are copies of: the first object in the content unless another one is set.</summary>
    public RectTransform? _itemPrefab;

    /// <summary>A list that is shorter than the view stands in the middle of it.</summary>
    public bool _IsCenter;

    /// <summary>There is one line, which is as wide as the view.</summary>
    public bool IsOverspread;

    readonly List<ItemEntity> _ItemTansList = [];

    /// <summary>The objects of all items. In the copy of a filled list they are those that were copied with it.</summary>
    [Stored]
    readonly List<SceneObject> made = [];
    RectTransform? _Content;
    ScrollView? _CurrScrollRect;
    int _CurrCount;
    int _MaxItemLen;
    int _ItemRectY = 1;
    int _ItemRectX = 1;
    Vector2 knownView;

    public event OnListCallBack? OnCallBack;
    public event OnListCallBack? OnClickCallBack;
    public event OnCreateCallBack? OnCreateItemCallBack;
    public event OnTouchCallBack? OnTouchListCallBack;

    bool IsVertical => _CurrScrollRect!.vertical;

    Vector2 ViewSize => _CurrScrollRect!.view.rect.size;

    /// <summary>Takes over the scroll view and the template, as when the list was created.</summary>
    public void InitSetting()
    {
        _CurrScrollRect = GetComponent<ScrollView>();
        _Content = _CurrScrollRect?.content;
        if (!_itemPrefab.Exists() && _Content is { childCount: > 0 })
            _itemPrefab = _Content.GetChild(0) as RectTransform;
        if (_CurrScrollRect is null || !_itemPrefab.Exists())
            return;
        _itemPrefab.sceneObject.SetActive(false);
        CountLines();
    }

    /// <summary>Finds out how many rows the view needs, with two to spare if it moves up and down.</summary>
    public void AutoSetRow()
    {
        SetUp();
        // What is free above the rows moves out of the view with them.
        float room = ViewSize.y - (IsVertical ? 0 : _TopDeviation + _VerticalInterval);
        RowCount = Math.Max((int)(room / Math.Max(_itemPrefab!.sizeDelta.y + _VerticalInterval, 1f)) + (IsVertical ? 2 : 0), 1);
    }

    /// <summary>Finds out how many columns the view needs, with two to spare if it moves sideways.</summary>
    public void AutoSetCol()
    {
        SetUp();
        float room = ViewSize.x - (IsVertical ? _LeftDeviation : 0);
        ColCount = Math.Max((int)(room / Math.Max(_itemPrefab!.sizeDelta.x + _HorizontalSpacing, 1f)) + (IsVertical ? 0 : 2), 1);
    }

    public void InitData(int len, OnListCallBack? action, OnCreateCallBack? onCreateCallBack)
    {
        (OnCallBack, OnCreateItemCallBack) = (action, onCreateCallBack);
        ResetCount(len, isrefresh: true);
    }

    /// <summary>Gives the list another length.</summary>
    /// <param name="isrefresh">All entries are others now, not only those that come in.</param>
    public void ResetCount(int len, bool isrefresh)
    {
        SetUp();
        if (!_Content.Exists() || !_itemPrefab.Exists())
            return;
        Placing.TakeBack(made, _Content, isCopied: _ItemTansList.Count == 0);
        _CurrCount = Math.Max(len, 0);
        LayOut();
        // An entry beyond the end is another one when the list gets longer again.
        foreach (ItemEntity item in _ItemTansList)
            if (isrefresh || item.Index >= _CurrCount)
                item.Index = -1;
        UpdatePos();
        if (IsAutoOver)
            PlayOverAnimation(OverDelay, OverSustain, OverOffsetPos, OverAnimCurve);
    }

    /// <summary>Asks for an entry anew, if it is seen.</summary>
    public void UpdateIndexItem(int index, bool is_immediately)
    {
        bool isSeen = false;
        foreach (ItemEntity item in _ItemTansList)
            if (item.Index == index)
                item.IsDirty = isSeen = true;
        if (isSeen && is_immediately)
            UpdatePos();
    }

    /// <summary>Asks for all entries anew that are seen.</summary>
    public void RefreshDisplay(bool is_immediately)
    {
        foreach (ItemEntity item in _ItemTansList)
            item.IsDirty = true;
        if (is_immediately)
            UpdatePos();
    }

    public void SetClickCallBack(OnListCallBack? action) => OnClickCallBack = action;

    public void SetTouchListCallBack(OnTouchCallBack? action) => OnTouchListCallBack = action;

    public void StopMovement() => _CurrScrollRect?.StopMovement();

    public override void OnCreate() => SetUp();

    public override void LateUpdate()
    {
        if (_CurrScrollRect is not { isActiveAndEnabled: true } || !_Content.Exists() || !_itemPrefab.Exists())
            return;
        if (!ViewSize.Equals(knownView))
        {
            CountLines();
            if (_ItemTansList.Count > 0)
                LayOut();
        }
        UpdatePos();
    }

    public override void OnDisable()
    {
        // Nobody would see the rest of it, and the items must not stay unseen.
        if (_OverAnimationCoroutine is not null)
            StopOverAnimation(isend: true);
    }

    public override void OnDestroy()
    {
        (OnCallBack, OnClickCallBack) = (null, null);
        _ItemTansList.Clear();
        (_itemPrefab, _Content, _CurrScrollRect) = (null, null, null);
    }

    public void OnBeginDrag(PointerEventData eventData) => TellTouch(eventData, TouchPhase.Began);

    public void OnDrag(PointerEventData eventData) => TellTouch(eventData, TouchPhase.Moved);

    public void OnEndDrag(PointerEventData eventData) => TellTouch(eventData, TouchPhase.Ended);

    void TellTouch(PointerEventData eventData, TouchPhase phase)
    {
        if (eventData.button != 0)
            return;
        if (phase != TouchPhase.Began && _CurrScrollRect is { inertia: false })
            UpdatePos();
        Listeners.Call(OnTouchListCallBack, phase, static (call, phase) => call(phase));
    }

    /// <summary>Scripts may fill a list before it is active for the first time.</summary>
    void SetUp()
    {
        if (_CurrScrollRect is not null || !this.Exists())
            return;
        InitSetting();
        if (isHeld)
            Hold(false);
    }

    void CountLines()
    {
        knownView = ViewSize;
        if (AutoRow)
            AutoSetRow();
        if (AutoCol)
            AutoSetCol();
    }
}
