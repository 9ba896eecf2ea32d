using System.Runtime.InteropServices;

namespace Engine;

/// <summary>
/// Draws a ribbon along the path of its object, which fades out behind it. Width and color depend on the age of each point,
/// starting at the object.
/// </summary>
[ScriptApi]
[UpdateOrder(UpdateOrderAttribute.Followers + 1000)]
public sealed class TrailRenderer : RibbonRenderer
{
    /// <summary>The recorded positions of the object, the latest last.</summary>
    readonly List<(Vector3 Place, double Time)> way = [];
    readonly List<RibbonPoint> points = [];
    bool isGrowing;

    /// <summary>The number of seconds for which each part of the trail remains. With 0 or less there is no trail.</summary>
    public float time = 1f;

    /// <summary>The distance in units after which a new point is added.</summary>
    public float minVertexDistance = 0.1f;

    /// <summary>Whether the trail grows. Otherwise it only fades out.</summary>
    public bool emitting = true;

    /// <summary>Gets or sets whether the trail continues to fade while game time is stopped.</summary>
    [Stored]
    public bool useUnscaledTime
    {
        get;
        set
        {
            double before = Now;
            field = value;
            foreach (ref var point in CollectionsMarshal.AsSpan(way))
                point.Time += Now - before;
        }
    }

    double Now => useUnscaledTime ? Time.unscaledTime : Time.time;

    float Stay => time > 0f ? time : 0f;

    public int positionCount => points.Count;

    protected override bool IsInWorld => true;
    private protected override ReadOnlySpan<RibbonPoint> Points => CollectionsMarshal.AsSpan(points);

    /// <summary>Removes the trail. A new one starts at the object's position.</summary>
    public void Clear()
    {
        way.Clear();
        points.Clear();
        NoteLooks();
    }

    public override void OnDisable()
    {
        base.OnDisable();
        Clear();
    }

    public override void LateUpdate()
    {
        double now = Now;
        Vector3 place = transform.position;
        if (emitting && !isGrowing)
            // Restart the trail, so that it does not connect the positions before and after a pause.
            way.Clear();
        isGrowing = emitting;
        if (emitting && (way.Count == 0 || Vector3.Distance(way[^1].Place, place) >= minVertexDistance))
            way.Add((place, now));
        DropOld(now);

        bool wasSeen = points.Count > 1;
        points.Clear();
        if (emitting && !way[^1].Place.Equals(place))
            points.Add(new(place, 0f));
        for (int i = way.Count - 1; i >= 0; i--)
            points.Add(PointAt(i, now));
        if (wasSeen || points.Count > 1)
            NoteLooks();
    }

    /// <summary>
    /// Removes expired points. The first expired point remains as long as a part of the segment after it is visible.
    /// </summary>
    void DropOld(double now)
    {
        int gone = 0;
        while (gone < way.Count - 1 && now - way[gone + 1].Time >= Stay)
            gone++;
        way.RemoveRange(0, gone);
        if (way.Count != 1)
            return;
        // The object has stopped. The trail restarts here as soon as it moves.
        if (emitting)
            way[0] = (way[0].Place, now);
        else if (now - way[0].Time >= Stay)
            way.Clear();
    }

    /// <summary>Returns a point of the trail. The last segment is shortened continuously until it has disappeared.</summary>
    RibbonPoint PointAt(int i, double now)
    {
        float age = (float)(now - way[i].Time);
        if (age <= Stay)
            return new(way[i].Place, time > 0f ? age / time : 1f);
        float nextAge = (float)(now - way[i + 1].Time);
        return new(Vector3.Lerp(way[i + 1].Place, way[i].Place, (Stay - nextAge) / (age - nextAge)), 1f);
    }
}
