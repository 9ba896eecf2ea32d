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
    const float Slowest = 1f;

    /// <summary>The speed in units per second above which a press only stops the content and does not count as a click.</summary>
    const float Fast = 150f;

    /// <summary>The rate at which the speed of the content adapts to the speed of the pointer, per second.</summary>
    const float Grip = 20f;

    /// <summary>
    /// The maximum time step in seconds for content that moves automatically. Longer frames are divided into several steps, so
    /// that the movement does not depend on the frame rate.
    /// </summary>
    const float LongestStep = 1f / 60f;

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
                Grab(drag!, drag!.position);
        }
    }

    /// <summary>The rectangle through which the content is visible. The default is the rectangle of the scroll view.</summary>
    public RectTransform? viewport;
    public bool horizontal = true;
    public bool vertical = true;
    public ScrollEdges edges;

    /// <summary>The time in seconds in which the content springs back.</summary>
    public float elasticity = 0.1f;

    /// <summary>Whether the content continues to move after it was released.</summary>
    public bool inertia = true;

    /// <summary>The fraction of the speed that remains after one second.</summary>
    public float decelerationRate = 0.135f;

    /// <summary>The distance in units for one step of the mouse wheel.</summary>
    public float scrollSensitivity = 60f;

    /// <summary>Raised with <see cref="normalizedPosition"/> when the content has moved for any reason.</summary>
    public ScrollEvent onValueChanged = new();

    /// <summary>
    /// The parent scroll view that handles the current drag, because only the parent can scroll in its direction. Otherwise null.
    /// </summary>
    ScrollView? taker;

    /// <summary>Another finger that drags the content as well. It takes over when the first finger is lifted.</summary>
    PointerEventData? next;
    Vector2 dragStart;
    Vector2 contentStart;

    /// <summary>
    /// The distance by which the pointer has dragged the content. Position changes by scripts are not included, because they do
    /// not affect the speed.
    /// </summary>
    Vector2 pulled;
    Vector2 formerlyPulled;
    Vector2 former;
    Vector2 formerSpace;

    /// <summary>The time up to which the movement of the content was calculated.</summary>
    double movedUntil;

    /// <summary>The speed of the content in units per second.</summary>
    [NotStored]
    public Vector2 velocity;

    /// <summary>Gets whether the player is dragging the content.</summary>
    public bool isDragged => drag is not null && taker is null;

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
    public void Shift(Vector2 way)
    {
        if (!content.Exists())
            return;
        content.anchoredPosition += way;
        contentStart += way;
        former += way;
    }

    /// <summary>
    /// Moves the content back to its edges immediately if it has become too short. Does nothing while the player is dragging it.
    /// </summary>
    public void KeepInside()
    {
        if (!content.Exists() || isDragged || edges == ScrollEdges.Open)
            return;
        Vector2 way = WayBack(Vector2.zero);
        Shift(way);
        // Stop the content if it was already moving back. It would move past the new edge.
        velocity = new(way.x == 0f ? velocity.x : 0f, way.y == 0f ? velocity.y : 0f);
    }

    public override void OnEnable()
    {
        base.OnEnable();
        movedUntil = Time.unscaledTime;
        Note();
    }

    public override void OnDisable()
    {
        LetGo();
        base.OnDisable();
    }

    public override void OnCanvasChanged()
    {
        base.OnCanvasChanged();
        // Without its canvas, the view cannot convert the position of the pointer correctly.
        if (canvas is null)
            LetGo();
    }

    void LetGo()
    {
        next = null;
        if (drag is not null)
            OnEndDrag(drag);
        StopMovement();
    }

    public void OnInitializePotentialDrag(PointerEventData eventData)
    {
        if (eventData.button != 0)
            return;
        if (velocity.magnitude > Fast)
            eventData.eligibleForClick = false;
        StopMovement();
        if (drag is null)
            movedUntil = Math.Max(movedUntil, eventData.time);
    }

    /// <summary>
    /// Starts a drag at the position of the press. At a low frame rate, the pointer is already far away from it.
    /// </summary>
    public void OnBeginDrag(PointerEventData eventData) => Begin(eventData, eventData.pressPosition);

    void Begin(PointerEventData eventData, Vector2 from)
    {
        if (eventData.button != 0 || !isActiveAndEnabled || !content.Exists())
            return;
        if (drag is not null)
        {
            next = eventData;
            return;
        }
        if (FindTaker(eventData.position - eventData.pressPosition) is { } around)
        {
            around.Begin(eventData, from);
            // The parent may have no content to scroll.
            if (around.drag == eventData || around.next == eventData)
                (drag, taker) = (eventData, around);
            return;
        }
        if (Grab(eventData, from))
            drag = eventData;
    }

    /// <summary>
    /// Makes the content follow the pointer, starting at a position on the screen. Returns false if the position is not on the
    /// plane of the viewport.
    /// </summary>
    bool Grab(PointerEventData pointer, Vector2 from)
    {
        if (!view.ScreenPointToLocalPoint(from, pointer.pressCamera, out dragStart))
            return false;
        contentStart = content!.anchoredPosition;
        pulled = formerlyPulled = Vector2.zero;
        return true;
    }

    public void OnDrag(PointerEventData eventData)
    {
        if (eventData != drag || !content.Exists())
            return;
        if (taker is not null)
        {
            taker.OnDrag(eventData);
            return;
        }
        if (!view.ScreenPointToLocalPoint(eventData.position, eventData.pressCamera, out Vector2 point))
            return;
        Vector2 wanted = contentStart + point - dragStart;
        if (edges != ScrollEdges.Open)
        {
            Vector2 back = WayBack(wanted - content.anchoredPosition);
            wanted += back;
            if (edges == ScrollEdges.Elastic)
                wanted -= new Vector2(Stretch(back.x, view.rect.width), Stretch(back.y, view.rect.height));
        }
        MoveTo(wanted);
        pulled = content.anchoredPosition - contentStart;
    }

    public void OnEndDrag(PointerEventData eventData)
    {
        if (eventData == next)
            next = null;
        if (eventData != drag)
            return;
        taker?.OnEndDrag(eventData);
        if (isDragged)
            TakeSpeed(eventData.time);
        (drag, taker) = (null, null);
        PointerEventData? other = next;
        next = null;
        if (other is { dragging: true })
            Begin(other, other.position);
    }

    public void OnScroll(PointerEventData eventData)
    {
        if (!isActiveAndEnabled || !content.Exists())
            return;
        Vector2 notches = eventData.scrollDelta;
        if (FindTaker(notches) is { } around)
        {
            around.OnScroll(eventData);
            return;
        }
        // A usual mouse wheel has one direction. Use it for the direction of the view.
        if (!vertical && notches.x == 0f)
            notches = new(-notches.y, 0f);
        Vector2 way = notches * -scrollSensitivity;
        StopMovement();
        Vector2 place = content.anchoredPosition;
        MoveTo(place + way + (edges == ScrollEdges.Open ? Vector2.zero : WayBack(way)));
        // A finger may be dragging the content at the same time.
        contentStart += content.anchoredPosition - place;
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
            TakeSpeed(Time.unscaledTime);
        else
            MoveOn(Time.unscaledTime);
        Vector2 space = view.rect.size - content.rect.size;
        if (content.anchoredPosition.Equals(former) && space.Equals(formerSpace))
            return;
        Note();
        onValueChanged.Invoke(normalizedPosition);
    }

    /// <summary>Returns the parent scroll view if it can scroll in a direction in which this one cannot, or null.</summary>
    ScrollView? FindTaker(Vector2 way)
    {
        bool isAcross = MathF.Abs(way.x) > MathF.Abs(way.y);
        if (isAcross ? horizontal : vertical || way.Equals(Vector2.zero))
            return null;
        ScrollView? around = transform.parent.Exists() ? transform.parent.sceneObject.GetComponentInParent<ScrollView>() : null;
        return around is { isActiveAndEnabled: true } && (isAcross ? around.horizontal : around.vertical) ? around : null;
    }

    /// <summary>Adapts the speed of the content to the movement of the pointer since the last call.</summary>
    void TakeSpeed(double now)
    {
        float time = TimeUntil(now);
        // For a time of zero, use the limit of the formula.
        float share = time > 0f ? (1f - MathF.Exp(-Grip * time)) / time : Grip;
        if (inertia)
            velocity += (pulled - formerlyPulled - velocity * time) * share;
        formerlyPulled = pulled;
    }

    float TimeUntil(double now)
    {
        float time = MathF.Max((float)(now - movedUntil), 0f);
        movedUntil = Math.Max(now, movedUntil);
        return time;
    }

    /// <summary>Continues the movement of content that is not being dragged.</summary>
    void MoveOn(double now)
    {
        for (float left = TimeUntil(now); left > 0f; left -= LongestStep)
            if (!MoveOn(MathF.Min(left, LongestStep)))
                break;
    }

    /// <summary>Moves the content for a time step. Returns false if the content is at rest.</summary>
    bool MoveOn(float time)
    {
        Vector2 back = edges == ScrollEdges.Open ? Vector2.zero : WayBack(Vector2.zero);
        if (velocity.Equals(Vector2.zero) && back.Equals(Vector2.zero))
            return false;
        Vector2 place = content!.anchoredPosition;
        Vector2 wanted = new(
            MoveOn(place.x, back.x, ref velocity.x, time, horizontal),
            MoveOn(place.y, back.y, ref velocity.y, time, vertical)
        );
        if (edges == ScrollEdges.Fixed)
        {
            back = WayBack(wanted - place);
            wanted += back;
            velocity = new(back.x == 0f ? velocity.x : 0f, back.y == 0f ? velocity.y : 0f);
        }
        MoveTo(wanted);
        return true;
    }

    float MoveOn(float place, float back, ref float speed, float time, bool isOpen)
    {
        if (!isOpen)
            speed = 0f;
        else if (back != 0f && edges == ScrollEdges.Elastic)
        {
            float goal = place + back;
            place = Mathf.SmoothDamp(place, goal, ref speed, elasticity, float.PositiveInfinity, time);
            if (MathF.Abs(speed) < Slowest && MathF.Abs(goal - place) < 0.1f)
                (place, speed) = (goal, 0f);
        }
        else
        {
            speed = inertia ? speed * MathF.Pow(decelerationRate, time) : 0f;
            if (MathF.Abs(speed) < Slowest)
                speed = 0f;
            place += speed * time;
        }
        return place;
    }

    void MoveTo(Vector2 wanted)
    {
        Vector2 place = content!.anchoredPosition;
        content.anchoredPosition = new(horizontal ? wanted.x : place.x, vertical ? wanted.y : place.y);
    }

    void Note()
    {
        if (content.Exists())
            (former, formerSpace) = (content.anchoredPosition, view.rect.size - content.rect.size);
    }

    /// <summary>
    /// Returns the distance by which content moves beyond its edge while it is dragged. The resistance increases, so the content
    /// never leaves the view.
    /// </summary>
    static float Stretch(float beyond, float size) =>
        size <= 0f ? 0f : MathF.CopySign((1f - 1f / (MathF.Abs(beyond) * 0.55f / size + 1f)) * size, beyond);
}

/// <summary>An event with the new scroll position.</summary>
[ScriptApi]
public sealed class ScrollEvent : ValueEvent<Vector2>;
