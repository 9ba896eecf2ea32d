namespace Engine;

/// <summary>Draws a ribbon through given points, for example a beam, a rope or a chain.</summary>
[ScriptApi]
public sealed class LineRenderer : RibbonRenderer
{
    [Stored("positions")]
    Vector3[] positions = [];

    RibbonPoint[] points = [];
    bool isOld = true;

    /// <summary>Gets or sets whether the points are in world space instead of the object's local space.</summary>
    [Stored]
    public bool useWorldSpace
    {
        get;
        set
        {
            field = value;
            Changed();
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
            Changed();
        }
    }

    /// <summary>Sets the first points. Points beyond <see cref="positionCount"/> are ignored.</summary>
    public void SetPositions(Vector3[] places)
    {
        places.AsSpan(0, Math.Min(places.Length, positions.Length)).CopyTo(positions);
        Changed();
    }

    public void SetPosition(int index, Vector3 place)
    {
        positions[index] = place;
        Changed();
    }

    public Vector3 GetPosition(int index) => positions[index];

    protected override bool IsInWorld => useWorldSpace;

    private protected override ReadOnlySpan<RibbonPoint> Points
    {
        get
        {
            if (isOld)
                Measure();
            return points;
        }
    }

    void Changed()
    {
        isOld = true;
        NoteLooks();
    }

    void Measure()
    {
        isOld = false;
        if (points.Length != positions.Length)
            points = new RibbonPoint[positions.Length];
        float whole = 0f;
        for (int i = 1; i < positions.Length; i++)
            whole += Vector3.Distance(positions[i - 1], positions[i]);
        float length = 0f;
        for (int i = 0; i < positions.Length; i++)
        {
            length += i > 0 ? Vector3.Distance(positions[i - 1], positions[i]) : 0f;
            points[i] = new(positions[i], whole > 0f ? length / whole : 0f);
        }
    }
}
