using System.Runtime.InteropServices;

namespace Engine;

/// <summary>
/// A band along the way that the object has come, which fades away behind it. It begins at the object; its width and colour go by how
/// long ago the object was at a place.
/// </summary>
[ScriptApi]
[UpdateOrder(UpdateOrderAttribute.Followers + 1000)]
public sealed class TrailRenderer : RibbonRenderer
{
    /// <summary>The places where the object has been, the latest last.</summary>
    readonly List<(Vector3 Place, double Time)> way = [];
    readonly List<RibbonPoint> points = [];
    bool isGrowing;

    /// <summary>The seconds that each piece of the trail stays; none when that is 0 or less.</summary>
    public float time = 1f;

    /// <summary>The trail gets a new point whenever the object is so far from the last one.</summary>
    public float minVertexDistance = 0.1f;

    /// <summary>The trail grows; without it, it only fades.</summary>
    public bool emitting = true;

    /// <summary>It fades on while the game's time stands still.</summary>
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

    /// <summary>Takes the trail away; it begins anew where the object is.</summary>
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
            // Where the object was in between, the trail has a gap: the old part gives way.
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

    /// <summary>A place that is too old stays for as long as the piece after it is there in part.</summary>
    void DropOld(double now)
    {
        int gone = 0;
        while (gone < way.Count - 1 && now - way[gone + 1].Time >= Stay)
            gone++;
        way.RemoveRange(0, gone);
        if (way.Count != 1)
            return;
        // The object stands still: the trail will begin here, when it goes on.
        if (emitting)
            way[0] = (way[0].Place, now);
        else if (now - way[0].Time >= Stay)
            way.Clear();
    }

    /// <summary>The last piece gets shorter evenly until nothing is left of it.</summary>
    RibbonPoint PointAt(int i, double now)
    {
        float age = (float)(now - way[i].Time);
        if (age <= Stay)
            return new(way[i].Place, time > 0f ? age / time : 1f);
        float nextAge = (float)(now - way[i + 1].Time);
        return new(Vector3.Lerp(way[i + 1].Place, way[i].Place, (Stay - nextAge) / (age - nextAge)), 1f);
    }
}
