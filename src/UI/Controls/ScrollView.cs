using Engine.Events;

namespace Engine.UI;

/// <summary>Specifies what happens at the edges of the content of a scroll view.</summary>
[ScriptApi]
public enum ScrollEdges
{
    /// <summary>The content can be dragged beyond its edges and springs back.</summary>
    Elastic = 0,

    /// <summary>The content stops at its edges.</summary>
    Fixed = 1,

    /// <summary>The content can be scrolled endlessly.</summary>
    Open = 2,
}

/// <summary>
/// Displays a part of larger content. The player scrolls it by dragging or with the mouse wheel. Content that is released while
/// it moves continues to move.
/// </summary>
[ScriptApi]
public sealed partial class ScrollView
    : UIComponent,
        IInitializePotentialDragHandler,
        IBeginDragHandler,
        IDragHandler,
        IEndDragHandler,
        IScrollHandler
{
    /// <summary>The speed in units per second below which the content stops.</summary>
    const float MinSpeed = 1f;

    /// <summary>The speed in units per second above which a press only stops the content and does not count as a click.</summary>
    const float ClickSpeedLimit = 150f;

    /// <summary>The rate at which the speed of the content adapts to the speed of the pointer, per second.</summary>
    const float SpeedAdaptionRate = 20f;

    /// <summary>
    /// The maximum time step in seconds for content that moves automatically. Longer frames are divided into several steps, so
    /// that the movement does not depend on the frame rate.
    /// </summary>
    const float MaxTimeStep = 1f / 60f;

    /// <summary>
    /// Gets or sets the object that is scrolled. New content starts without movement, and a current drag continues with it.
    /// </summary>
    [Stored]
    public RectTransform? content
    {
        get;
        set
        {
            if (field == value)
                return;
            field = value;
            StopMovement();
            if (isDragged && value.Exists())
                AttachPointer(drag!, drag!.position);
        }
    }

    /// <summary>The rectangle through which the content is visible. The default is the rectangle of the scroll view.</summary>
    public RectTransform? viewport;
    public bool horizontal = true;
    public bool vertical = true;
    public ScrollEdges edges;

    /// <summary>The approximate time in seconds in which the content springs back.</summary>
    public float elasticity = 0.1f;

    /// <summary>Whether the content continues to move after it was released.</summary>
    public bool inertia = true;

    /// <summary>The fraction of the speed that remains after one second.</summary>
    public float decelerationRate = 0.135f;

    /// <summary>The distance in units for one step of the mouse wheel.</summary>
    public float scrollSensitivity = 60f;

    /// <summary>
    /// Raised with <see cref="normalizedPosition"/> when the content has moved for any reason, or when the content or the
    /// viewport was resized.
    /// </summary>
    public ScrollEvent onValueChanged = new();

    /// <summary>
    /// The parent scroll view that handles the current drag, because only the parent can scroll in its direction. Otherwise null.
    /// </summary>
    ScrollView? dragHandler;

    /// <summary>Another finger that drags the content as well. It takes over when the first finger is lifted.</summary>
    PointerEventData? waitingPointer;
    Vector2 dragStart;
    Vector2 contentStart;

    /// <summary>
    /// The distance by which the pointer has dragged the content. Position changes by scripts are not included, because they do
    /// not affect the speed.
    /// </summary>
    Vector2 dragOffset;
    Vector2 previousDragOffset;
    Vector2 previousPosition;
    Vector2 previousFreeSpace;

    /// <summary>The time up to which the movement of the content was calculated.</summary>
    double lastMoveTime;

    /// <summary>The speed of the content in units per second.</summary>
    [NotStored]
    public Vector2 velocity;

    /// <summary>Gets whether the player is dragging the content.</summary>
    public bool isDragged => drag is not null && dragHandler is null;

    /// <summary>Gets the pointer that drags the content or the parent scroll view, or null.</summary>
    [NoVAzaviz]
    public PointerEventData? drag { get; private set; }

    /// <summary>Gets the rectangle through which the content is visible.</summary>
    [NoVAzaviz]
    public RectTransform view => viewport.Exists() ? viewport : rectTransform;

    public void StopMovement() => velocity = Vector2.zero;

    /// <summary>
    /// Moves the content without interrupting a drag or the current movement, for example when entries are added before the
    /// visible ones.
    /// </summary>
    public void Shift(Vector2 offset)
    {
        if (!content.Exists())
            return;
        content.anchoredPosition += offset;
        contentStart += offset;
        previousPosition += offset;
    }

    /// <summary>
    /// Moves the content immediately if there is empty space beyond its edges, for example because it has become shorter. Does
    /// nothing while the player drags the content, or if it can be scrolled endlessly.
    /// </summary>
    public void KeepInside()
    {
        if (!content.Exists() || isDragged || edges == ScrollEdges.Open)
            return;
        Vector2 correction = GetEdgeCorrection(Vector2.zero);
        Shift(correction);
        // Stop the content if it was already moving back. It would move past the new edge.
        velocity = new(correction.x == 0f ? velocity.x : 0f, correction.y == 0f ? velocity.y : 0f);
    }

    public override void OnEnable()
    {
        base.OnEnable();
        lastMoveTime = Time.unscaledTime;
        RecordPosition();
    }

    public override void OnDisable()
    {
        ReleasePointers();
        base.OnDisable();
    }

    public override void OnCanvasChanged()
    {
        base.OnCanvasChanged();
        // Without its canvas, the view cannot convert the position of the pointer correctly.
        if (canvas is null)
            ReleasePointers();
    }

    void ReleasePointers()
    {
        waitingPointer = null;
        if (drag is not null)
            OnEndDrag(drag);
        StopMovement();
    }

    public void OnInitializePotentialDrag(PointerEventData eventData)
    {
        if (eventData.button != 0)
            return;
        if (velocity.magnitude > ClickSpeedLimit)
            eventData.eligibleForClick = false;
        StopMovement();
        if (drag is null)
            lastMoveTime = Math.Max(lastMoveTime, eventData.time);
    }

    /// <summary>
    /// Starts a drag at the position of the press. At a low frame rate, the pointer may already be far away from this position.
    /// </summary>
    public void OnBeginDrag(PointerEventData eventData) => StartDrag(eventData, eventData.pressPosition);

    void StartDrag(PointerEventData eventData, Vector2 startPosition)
    {
        if (eventData.button != 0 || !isActiveAndEnabled || !content.Exists())
            return;
        if (drag is not null)
        {
            waitingPointer = eventData;
            return;
        }
        if (FindParentView(eventData.position - eventData.pressPosition) is { } parentView)
        {
            parentView.StartDrag(eventData, startPosition);
            // The parent may have no content to scroll.
            if (parentView.drag == eventData || parentView.waitingPointer == eventData)
                (drag, dragHandler) = (eventData, parentView);
            return;
        }
        if (AttachPointer(eventData, startPosition))
            drag = eventData;
    }

    /// <summary>
    /// Makes the content follow the pointer, starting at a position on the screen. Returns false if the position is not on the
    /// plane of the viewport.
    /// </summary>
    bool AttachPointer(PointerEventData pointer, Vector2 startPosition)
    {
        if (!view.ScreenPointToLocalPoint(startPosition, pointer.pressCamera, out dragStart))
            return false;
        contentStart = content!.anchoredPosition;
        dragOffset = previousDragOffset = Vector2.zero;
        return true;
    }

    public void OnDrag(PointerEventData eventData)
    {
        if (eventData != drag || !content.Exists())
            return;
        if (dragHandler is not null)
        {
            dragHandler.OnDrag(eventData);
            return;
        }
        if (!view.ScreenPointToLocalPoint(eventData.position, eventData.pressCamera, out Vector2 point))
            return;
        Vector2 target = contentStart + point - dragStart;
        if (edges != ScrollEdges.Open)
        {
            Vector2 correction = GetEdgeCorrection(target - content.anchoredPosition);
            target += correction;
            if (edges == ScrollEdges.Elastic)
                target -= new Vector2(
                    GetElasticOffset(correction.x, view.rect.width),
                    GetElasticOffset(correction.y, view.rect.height)
                );
        }
        SetContentPosition(target);
        dragOffset = content.anchoredPosition - contentStart;
    }

    public void OnEndDrag(PointerEventData eventData)
    {
        if (eventData == waitingPointer)
            waitingPointer = null;
        if (eventData != drag)
            return;
        dragHandler?.OnEndDrag(eventData);
        if (isDragged)
            UpdateVelocity(eventData.time);
        (drag, dragHandler) = (null, null);
        PointerEventData? nextPointer = waitingPointer;
        waitingPointer = null;
        if (nextPointer is { dragging: true })
            StartDrag(nextPointer, nextPointer.position);
    }

    public void OnScroll(PointerEventData eventData)
    {
        if (!isActiveAndEnabled || !content.Exists())
            return;
        Vector2 notches = eventData.scrollDelta;
        if (FindParentView(notches) is { } parentView)
        {
            parentView.OnScroll(eventData);
            return;
        }
        // A usual mouse wheel has one direction. Use it for the direction of the view.
        if (!vertical && notches.x == 0f)
            notches = new(-notches.y, 0f);
        Vector2 offset = notches * -scrollSensitivity;
        StopMovement();
        Vector2 startPosition = content.anchoredPosition;
        SetContentPosition(startPosition + offset + (edges == ScrollEdges.Open ? Vector2.zero : GetEdgeCorrection(offset)));
        // A finger may be dragging the content at the same time.
        contentStart += content.anchoredPosition - startPosition;
    }

    public override void LateUpdate()
    {
        // The end of a drag is not reported if the dragged object was moved out of the view, or was destroyed when it was
        // released.
        if (drag is { dragging: false, pressed: null })
            OnEndDrag(drag);
        if (!content.Exists())
            return;
        if (isDragged)
            UpdateVelocity(Time.unscaledTime);
        else
            ContinueMovement(Time.unscaledTime);
        Vector2 freeSpace = view.rect.size - content.rect.size;
        if (content.anchoredPosition.Equals(previousPosition) && freeSpace.Equals(previousFreeSpace))
            return;
        RecordPosition();
        onValueChanged.Invoke(normalizedPosition);
    }

    /// <summary>Returns the parent scroll view if it can scroll in a direction in which this view cannot, or null.</summary>
    ScrollView? FindParentView(Vector2 direction)
    {
        bool isHorizontal = MathF.Abs(direction.x) > MathF.Abs(direction.y);
        if (isHorizontal ? horizontal : vertical || direction.Equals(Vector2.zero))
            return null;
        ScrollView? parentView = transform.parent.Exists()
            ? transform.parent.sceneObject.GetComponentInParent<ScrollView>()
            : null;
        return parentView is { isActiveAndEnabled: true } && (isHorizontal ? parentView.horizontal : parentView.vertical)
            ? parentView
            : null;
    }

    /// <summary>Adapts the speed of the content to the movement of the pointer since the last call.</summary>
    void UpdateVelocity(double now)
    {
        float deltaTime = AdvanceTime(now);
        // For a time of zero, use the limit of the formula.
        float rate = deltaTime > 0f ? (1f - MathF.Exp(-SpeedAdaptionRate * deltaTime)) / deltaTime : SpeedAdaptionRate;
        if (inertia)
            velocity += (dragOffset - previousDragOffset - velocity * deltaTime) * rate;
        previousDragOffset = dragOffset;
    }

    float AdvanceTime(double now)
    {
        float deltaTime = MathF.Max((float)(now - lastMoveTime), 0f);
        lastMoveTime = Math.Max(now, lastMoveTime);
        return deltaTime;
    }

    /// <summary>Continues the movement of content that is not being dragged.</summary>
    void ContinueMovement(double now)
    {
        for (float remainingTime = AdvanceTime(now); remainingTime > 0f; remainingTime -= MaxTimeStep)
            if (!ContinueMovement(MathF.Min(remainingTime, MaxTimeStep)))
                break;
    }

    /// <summary>Moves the content for a time step. Returns false if the content is at rest.</summary>
    bool ContinueMovement(float deltaTime)
    {
        Vector2 correction = edges == ScrollEdges.Open ? Vector2.zero : GetEdgeCorrection(Vector2.zero);
        if (velocity.Equals(Vector2.zero) && correction.Equals(Vector2.zero))
            return false;
        Vector2 position = content!.anchoredPosition;
        Vector2 target = new(
            ContinueMovement(position.x, correction.x, ref velocity.x, deltaTime, horizontal),
            ContinueMovement(position.y, correction.y, ref velocity.y, deltaTime, vertical)
        );
        if (edges == ScrollEdges.Fixed)
        {
            correction = GetEdgeCorrection(target - position);
            target += correction;
            velocity = new(correction.x == 0f ? velocity.x : 0f, correction.y == 0f ? velocity.y : 0f);
        }
        SetContentPosition(target);
        return true;
    }

    float ContinueMovement(float position, float correction, ref float speed, float deltaTime, bool isEnabled)
    {
        if (!isEnabled)
            speed = 0f;
        else if (correction != 0f && edges == ScrollEdges.Elastic)
        {
            float goal = position + correction;
            position = Mathf.SmoothDamp(position, goal, ref speed, elasticity, float.PositiveInfinity, deltaTime);
            if (MathF.Abs(speed) < MinSpeed && MathF.Abs(goal - position) < 0.1f)
                (position, speed) = (goal, 0f);
        }
        else
        {
            speed = inertia ? speed * MathF.Pow(decelerationRate, deltaTime) : 0f;
            if (MathF.Abs(speed) < MinSpeed)
                speed = 0f;
            position += speed * deltaTime;
        }
        return position;
    }

    void SetContentPosition(Vector2 target)
    {
        Vector2 current = content!.anchoredPosition;
        content.anchoredPosition = new(horizontal ? target.x : current.x, vertical ? target.y : current.y);
    }

    void RecordPosition()
    {
        if (content.Exists())
            (previousPosition, previousFreeSpace) = (content.anchoredPosition, view.rect.size - content.rect.size);
    }

    /// <summary>
    /// Returns the distance by which content moves beyond its edge while it is dragged. The resistance increases, so the content
    /// never leaves the view.
    /// </summary>
    static float GetElasticOffset(float overshoot, float size) =>
        size <= 0f ? 0f : MathF.CopySign((1f - 1f / (MathF.Abs(overshoot) * 0.55f / size + 1f)) * size, overshoot);
}

/// <summary>An event with the new scroll position.</summary>
[ScriptApi]
public sealed class ScrollEvent : ValueEvent<Vector2>;
