using Engine.Events;

namespace Engine.UI;

/// <summary>What happens where the content of a scroll view ends.</summary>
[ScriptApi]
public enum ScrollEdges
{
    /// <summary>The content can be pulled beyond, and springs back.</summary>
    Elastic = 0,

    /// <summary>It stops there.</summary>
    Fixed = 1,

    /// <summary>It goes on without end.</summary>
    Open = 2,
}

/// <summary>
/// Shows a part of something larger, which the pointer pulls along and the wheel moves. It moves on when it is let go in motion.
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
    /// <summary>Units a second at which the content still counts as moving.</summary>
    const float Slowest = 1f;

    /// <summary>Who stops content that is faster than this does not mean to click on it.</summary>
    const float Fast = 150f;

    /// <summary>How quickly the speed of the pointer becomes that of the content, in parts a second.</summary>
    const float Grip = 20f;

    /// <summary>Seconds: content that moves by itself takes long frames in steps, so that it goes the same way in them.</summary>
    const float LongestStep = 1f / 60f;

    /// <summary>What is moved. Another one, as the next page, begins at rest, and a drag goes on with it.</summary>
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

    /// <summary>The rectangle through which it is seen: the view's own unless another is set.</summary>
    public RectTransform? viewport;
    public bool horizontal = true;
    public bool vertical = true;
    public ScrollEdges edges;

    /// <summary>Seconds that the content takes to spring back.</summary>
    public float elasticity = 0.1f;

    /// <summary>The content moves on when it is let go in motion.</summary>
    public bool inertia = true;

    /// <summary>The part of its speed that it still has after a second.</summary>
    public float decelerationRate = 0.135f;

    /// <summary>Units for a notch of the wheel.</summary>
    public float scrollSensitivity = 60f;

    /// <summary>The content has come to another place, whoever has moved it: it brings <see cref="normalizedPosition"/> along.</summary>
    public ScrollEvent onValueChanged = new();

    /// <summary>The view around this one, while the pointer goes in a direction that only that one has.</summary>
    ScrollView? taker;

    /// <summary>Another finger that pulls as well: its turn comes when the first one lifts.</summary>
    PointerEventData? next;
    Vector2 dragStart;
    Vector2 contentStart;

    /// <summary>How far the pointer has pulled the content. Where scripts put it meanwhile is no motion.</summary>
    Vector2 pulled;
    Vector2 formerlyPulled;
    Vector2 former;
    Vector2 formerSpace;

    /// <summary>Up to when the content has followed the pointer or moved on.</summary>
    double movedUntil;

    /// <summary>Units a second.</summary>
    [NotStored]
    public Vector2 velocity;

    /// <summary>Somebody holds the content.</summary>
    public bool isDragged => drag is not null && taker is null;

    /// <summary>The pointer whose drag moves the content, or the view around this one.</summary>
    [NoVAzaviz]
    public PointerEventData? drag { get; private set; }

    /// <summary>The rectangle through which the content is seen.</summary>
    [NoVAzaviz]
    public RectTransform view => viewport.Exists() ? viewport : rectTransform;

    public void StopMovement() => velocity = Vector2.zero;

    /// <summary>
    /// Moves the content without anybody seeing it move, as when something comes in before what is seen. A drag goes on from there, and
    /// so does the content's own motion.
    /// </summary>
    public void Shift(Vector2 way)
    {
        if (!content.Exists())
            return;
        content.anchoredPosition += way;
        contentStart += way;
        former += way;
    }

    /// <summary>Brings the content back at once when it has become too short for its place, unless somebody holds it.</summary>
    public void KeepInside()
    {
        if (content.Exists() && !isDragged && edges != ScrollEdges.Open)
            Shift(WayBack(Vector2.zero));
    }

    public override void OnEnable()
    {
        base.OnEnable();
        movedUntil = Time.unscaledTime;
        Note();
    }

    public override void OnDisable()
    {
        next = null;
        if (drag is not null)
            OnEndDrag(drag);
        StopMovement();
        base.OnDisable();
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

    /// <summary>The content follows from the press on: at a low frame rate the pointer is far from there by now.</summary>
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
            // It may have nothing to move.
            if (around.drag == eventData || around.next == eventData)
                (drag, taker) = (eventData, around);
            return;
        }
        if (Grab(eventData, from))
            drag = eventData;
    }

    /// <summary>The content, which is where it is, moves with the pointer from that point on; false when it does not lie on the view.</summary>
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
        // The usual wheel has one direction, which is that of the view.
        if (!vertical && notches.x == 0f)
            notches = new(-notches.y, 0f);
        Vector2 way = notches * -scrollSensitivity;
        StopMovement();
        Vector2 place = content.anchoredPosition;
        MoveTo(place + way + (edges == ScrollEdges.Open ? Vector2.zero : WayBack(way)));
        // Somebody may hold it meanwhile.
        contentStart += content.anchoredPosition - place;
    }

    public override void LateUpdate()
    {
        // Nobody tells of the end when what was pulled has been carried out of the view, or has been destroyed by the release.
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

    /// <summary>The view around this one, if that can follow a movement and this one cannot.</summary>
    ScrollView? FindTaker(Vector2 way)
    {
        bool isAcross = MathF.Abs(way.x) > MathF.Abs(way.y);
        if (isAcross ? horizontal : vertical || way.Equals(Vector2.zero))
            return null;
        ScrollView? around = transform.parent.Exists() ? transform.parent.sceneObject.GetComponentInParent<ScrollView>() : null;
        return around is { isActiveAndEnabled: true } && (isAcross ? around.horizontal : around.vertical) ? around : null;
    }

    /// <summary>The speed of the content becomes that at which the pointer has pulled it since the last time.</summary>
    void TakeSpeed(double now)
    {
        float time = TimeUntil(now);
        // Of a pull that took no time at all the same is left as of a very short one.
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

    /// <summary>The content's own motion.</summary>
    void MoveOn(double now)
    {
        for (float left = TimeUntil(now); left > 0f; left -= LongestStep)
            if (!MoveOn(MathF.Min(left, LongestStep)))
                break;
    }

    /// <summary>False when the content is at rest.</summary>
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

    /// <summary>How far content that is pulled beyond its end follows: ever less, and never out of sight.</summary>
    static float Stretch(float beyond, float size) =>
        size <= 0f ? 0f : MathF.CopySign((1f - 1f / (MathF.Abs(beyond) * 0.55f / size + 1f)) * size, beyond);
}

/// <summary>Brings along where a scroll view has come to.</summary>
[ScriptApi]
public sealed class ScrollEvent : ValueEvent<Vector2>;
