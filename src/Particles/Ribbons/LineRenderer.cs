namespace Engine;

/// <summary>Draws a ribbon through given points, for example a beam, a rope or a chain.</summary>
[ScriptApi]
public sealed class LineRenderer : RibbonRenderer
{
    [Stored("positions")]
    Vector3[] positions = [];

    RibbonPoint[] points = [];
    bool isOutdated = true;

    /// <summary>Gets or sets whether the points are in world space instead of the object's local space.</summary>
    [Stored]
    public bool useWorldSpace
    {
        get;
        set
        {
            field = value;
            MarkOutdated();
        }
    } = true;

    /// <summary>Gets or sets the number of points. New points are at the origin.</summary>
    public int positionCount
    {
        get => positions.Length;
        set
        {
            Limits.LinePoints.Check(value);
            if (value == positions.Length)
                return;
            Array.Resize(ref positions, value);
            MarkOutdated();
        }
    }

    /// <summary>Sets the first points. Points beyond <see cref="positionCount"/> are ignored.</summary>
    public void SetPositions(Vector3[] values)
    {
        values.AsSpan(0, Math.Min(values.Length, positions.Length)).CopyTo(positions);
        MarkOutdated();
    }

    public void SetPosition(int index, Vector3 position)
    {
        positions[index] = position;
        MarkOutdated();
    }

    public Vector3 GetPosition(int index) => positions[index];

    protected override bool IsInWorldSpace => useWorldSpace;

    private protected override ReadOnlySpan<RibbonPoint> Points
    {
        get
        {
            if (isOutdated)
                UpdatePoints();
            return points;
        }
    }

    void MarkOutdated()
    {
        isOutdated = true;
        this.MarkChanged();
    }

    void UpdatePoints()
    {
        isOutdated = false;
        if (points.Length != positions.Length)
            points = new RibbonPoint[positions.Length];
        float totalLength = 0f;
        for (int i = 1; i < positions.Length; i++)
            totalLength += Vector3.Distance(positions[i - 1], positions[i]);
        float length = 0f;
        for (int i = 0; i < positions.Length; i++)
        {
            length += i > 0 ? Vector3.Distance(positions[i - 1], positions[i]) : 0f;
            points[i] = new(positions[i], totalLength > 0f ? length / totalLength : 0f);
        }
    }
}
