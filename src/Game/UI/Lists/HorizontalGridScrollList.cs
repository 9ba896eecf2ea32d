using Engine;
using Engine.Events;
using Engine.UI;
using VoskEngine;

/// <summary>
/// Displays entries in a grid that scrolls in the direction of the scroll view on the same object. The list has one item for each
/// cell of the grid and calls scripts to fill an item with an entry. Items can slide in one after the other.
/// </summary>
[ScriptApi]
[UpdateOrder(UpdateOrderAttribute.Lists)]
public sealed partial class HorizontalGridScrollList : Component, IBeginDragHandler, IDragHandler, IEndDragHandler
{
    /// <summary>Called when an item must be filled with an entry, or when the item was clicked.</summary>
    public delegate void OnListCallBack(int itemindex, int index);

    public delegate void OnCreateCallBack(SceneObject item, int itemindex);

    /// <summary>Called when the player starts to drag the list, continues or releases it.</summary>
    public delegate void OnTouchCallBack(TouchPhase phase);

    /// <summary>
    /// The distance in units by which a row or column is moved sideways where <see cref="_RadianCurve"/> has the value 1.
    /// </summary>
    public float _RadianSize;

    /// <summary>The curve along which the list is bent, from one end of the viewport to the other.</summary>
    public AnimationCurve _RadianCurve = new();
    public int RowCount = 5;

    /// <summary>Whether the number of rows is calculated from the height of the viewport.</summary>
    public bool AutoRow;
    public int ColCount = 1;

    /// <summary>Whether the number of columns is calculated from the width of the viewport.</summary>
    public bool AutoCol;
    public int _VerticalInterval = 10;
    public int _HorizontalSpacing = 10;

    // The padding around the grid.
    public int _LeftDeviation;
    public int _RightDeviation;
    public int _TopDeviation;
    public int _DownDeviation;

    /// <summary>The template that items are copied from. The default is the first child of the content.</summary>
    public RectTransform? _itemPrefab;

    /// <summary>Whether a list that is shorter than the viewport is centered in it.</summary>
    public bool _IsCenter;

    /// <summary>Whether there is a single row or column, whose items are as wide or high as the viewport.</summary>
    public bool IsOverspread;

    readonly List<ItemEntity> itemEntities = [];

    /// <summary>
    /// The objects of all items. Stored, so that a copy of the list can find and destroy the items that were copied with it.
    /// </summary>
    [Stored("made")]
    readonly List<SceneObject> itemObjects = [];
    RectTransform? contentTransform;
    ScrollView? scrollView;
    int entryCount;
    int usedItemCount;
    int cellHeight = 1;
    int cellWidth = 1;
    Vector2 lastViewSize;

    public event OnListCallBack? OnCallBack;
    public event OnListCallBack? OnClickCallBack;
    public event OnCreateCallBack? OnCreateItemCallBack;
    public event OnTouchCallBack? OnTouchListCallBack;

    bool IsVertical => scrollView!.vertical;

    Vector2 ViewSize => scrollView!.view.rect.size;

    /// <summary>Finds the scroll view and, if no template is set, the template for the items, and hides the template.</summary>
    public void InitSetting()
    {
        scrollView = GetComponent<ScrollView>();
        contentTransform = scrollView?.content;
        if (!_itemPrefab.Exists() && contentTransform is { childCount: > 0 })
            _itemPrefab = contentTransform.GetChild(0) as RectTransform;
        if (scrollView is null || !_itemPrefab.Exists())
            return;
        _itemPrefab.sceneObject.SetActive(false);
        UpdateLineCounts();
    }

    /// <summary>
    /// Sets <see cref="RowCount"/> to the number of rows that fit into the viewport, plus two if the list scrolls vertically.
    /// </summary>
    public void AutoSetRow()
    {
        SetUp();
        // In a vertical list, the padding above the rows scrolls out of the viewport.
        float availableHeight = ViewSize.y - (IsVertical ? 0 : _TopDeviation + _VerticalInterval);
        RowCount = Math.Max(
            (int)(availableHeight / Math.Max(_itemPrefab!.sizeDelta.y + _VerticalInterval, 1f)) + (IsVertical ? 2 : 0),
            1
        );
    }

    /// <summary>
    /// Sets <see cref="ColCount"/> to the number of columns that fit into the viewport, plus two if the list scrolls
    /// horizontally.
    /// </summary>
    public void AutoSetCol()
    {
        SetUp();
        float availableWidth = ViewSize.x - (IsVertical ? _LeftDeviation : 0);
        ColCount = Math.Max(
            (int)(availableWidth / Math.Max(_itemPrefab!.sizeDelta.x + _HorizontalSpacing, 1f)) + (IsVertical ? 0 : 2),
            1
        );
    }

    public void InitData(int len, OnListCallBack? action, OnCreateCallBack? onCreateCallBack)
    {
        (OnCallBack, OnCreateItemCallBack) = (action, onCreateCallBack);
        ResetCount(len, isrefresh: true);
    }

    /// <summary>Sets the number of entries.</summary>
    /// <param name="isrefresh">Whether all visible entries are filled again, not only added ones.</param>
    public void ResetCount(int len, bool isrefresh)
    {
        SetUp();
        if (!contentTransform.Exists() || !_itemPrefab.Exists())
            return;
        ItemPlacer.ReattachItems(itemObjects, contentTransform, isCopied: itemEntities.Count == 0);
        entryCount = Math.Max(len, 0);
        UpdateLayout();
        // If the list becomes longer again, the entries beyond the current end will be different ones.
        foreach (ItemEntity item in itemEntities)
            if (isrefresh || item.Index >= entryCount)
                item.Index = -1;
        UpdatePos();
        if (IsAutoOver)
            PlayOverAnimation(OverDelay, OverSustain, OverOffsetPos, OverAnimCurve);
    }

    /// <summary>Fills the item of an entry again if the entry is visible, either immediately or in the next update.</summary>
    public void UpdateIndexItem(int index, bool is_immediately)
    {
        bool isVisible = false;
        foreach (ItemEntity item in itemEntities)
            if (item.Index == index)
                item.IsDirty = isVisible = true;
        if (isVisible && is_immediately)
            UpdatePos();
    }

    /// <summary>Fills the items of all visible entries again, either immediately or in the next update.</summary>
    public void RefreshDisplay(bool is_immediately)
    {
        foreach (ItemEntity item in itemEntities)
            item.IsDirty = true;
        if (is_immediately)
            UpdatePos();
    }

    public void SetClickCallBack(OnListCallBack? action) => OnClickCallBack = action;

    public void SetTouchListCallBack(OnTouchCallBack? action) => OnTouchListCallBack = action;

    public void StopMovement() => scrollView?.StopMovement();

    public override void OnCreate() => SetUp();

    public override void LateUpdate()
    {
        if (scrollView is not { isActiveAndEnabled: true } || !contentTransform.Exists() || !_itemPrefab.Exists())
            return;
        if (!ViewSize.Equals(lastViewSize))
        {
            UpdateLineCounts();
            if (itemEntities.Count > 0)
                UpdateLayout();
        }
        UpdatePos();
    }

    public override void OnDisable()
    {
        // A disabled list cannot finish the animation, and its items must not stay invisible.
        if (slideRoutine is not null)
            StopOverAnimation(isend: true);
    }

    public override void OnDestroy()
    {
        (OnCallBack, OnClickCallBack) = (null, null);
        itemEntities.Clear();
        (_itemPrefab, contentTransform, scrollView) = (null, null, null);
    }

    public void OnBeginDrag(PointerEventData eventData) => NotifyTouch(eventData, TouchPhase.Began);

    public void OnDrag(PointerEventData eventData) => NotifyTouch(eventData, TouchPhase.Moved);

    public void OnEndDrag(PointerEventData eventData) => NotifyTouch(eventData, TouchPhase.Ended);

    void NotifyTouch(PointerEventData eventData, TouchPhase phase)
    {
        if (eventData.button != 0)
            return;
        if (phase != TouchPhase.Began && scrollView is { inertia: false })
            UpdatePos();
        Listeners.Call(OnTouchListCallBack, phase, static (call, phase) => call(phase));
    }

    /// <summary>Initializes the list if this has not happened yet. Scripts may fill a list before it is first active.</summary>
    void SetUp()
    {
        if (scrollView is not null || !this.Exists())
            return;
        InitSetting();
        if (isScrollingDisabled)
            SetScrollingDisabled(false);
    }

    void UpdateLineCounts()
    {
        lastViewSize = ViewSize;
        if (AutoRow)
            AutoSetRow();
        if (AutoCol)
            AutoSetCol();
    }
}
