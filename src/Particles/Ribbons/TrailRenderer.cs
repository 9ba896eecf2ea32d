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
    /// <summary>The recorded positions of the object with their times, in chronological order.</summary>
    readonly List<(Vector3 Position, double Time)> positionHistory = [];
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
            double previous = Now;
            field = value;
            foreach (ref var point in CollectionsMarshal.AsSpan(positionHistory))
                point.Time += Now - previous;
        }
    }

    double Now => useUnscaledTime ? Time.unscaledTime : Time.time;

    float Lifetime => time > 0f ? time : 0f;

    public int positionCount => points.Count;

    protected override bool IsInWorldSpace => true;
    private protected override ReadOnlySpan<RibbonPoint> Points => CollectionsMarshal.AsSpan(points);

    /// <summary>Removes the trail. A new trail starts at the object's position.</summary>
    public void Clear()
    {
        positionHistory.Clear();
        points.Clear();
        MarkChanged();
    }

    public override void OnDisable()
    {
        base.OnDisable();
        Clear();
    }

    public override void LateUpdate()
    {
        double now = Now;
        Vector3 position = transform.position;
        if (emitting && !isGrowing)
            // Restart the trail, so that it does not connect the positions before and after a pause.
            positionHistory.Clear();
        isGrowing = emitting;
        if (
            emitting
            && (positionHistory.Count == 0 || Vector3.Distance(positionHistory[^1].Position, position) >= minVertexDistance)
        )
            positionHistory.Add((position, now));
        RemoveExpired(now);

        bool wasVisible = points.Count > 1;
        points.Clear();
        if (emitting && !positionHistory[^1].Position.Equals(position))
            points.Add(new(position, 0f));
        for (int i = positionHistory.Count - 1; i >= 0; i--)
            points.Add(GetPoint(i, now));
        if (wasVisible || points.Count > 1)
            MarkChanged();
    }

    /// <summary>
    /// Removes expired points. The first expired point remains as long as a part of the segment after it is visible.
    /// </summary>
    void RemoveExpired(double now)
    {
        int expiredCount = 0;
        while (expiredCount < positionHistory.Count - 1 && now - positionHistory[expiredCount + 1].Time >= Lifetime)
            expiredCount++;
        positionHistory.RemoveRange(0, expiredCount);
        if (positionHistory.Count != 1)
            return;
        // The object has stopped. The trail restarts here as soon as it moves.
        if (emitting)
            positionHistory[0] = (positionHistory[0].Position, now);
        else if (now - positionHistory[0].Time >= Lifetime)
            positionHistory.Clear();
    }

    /// <summary>Returns a point of the trail. The last segment is shortened continuously until it has disappeared.</summary>
    RibbonPoint GetPoint(int i, double now)
    {
        float age = (float)(now - positionHistory[i].Time);
        if (age <= Lifetime)
            return new(positionHistory[i].Position, time > 0f ? age / time : 1f);
        float nextAge = (float)(now - positionHistory[i + 1].Time);
        return new(
            Vector3.Lerp(positionHistory[i + 1].Position, positionHistory[i].Position, (Lifetime - nextAge) / (age - nextAge)),
            1f
        );
    }
}
