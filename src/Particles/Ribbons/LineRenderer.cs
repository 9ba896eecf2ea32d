namespace Engine;

/// <summary>A band along points that are given to it: a beam, a rope, a chain.</summary>
[ScriptApi]
public sealed class LineRenderer : RibbonRenderer
{
    [Stored("positions")]
    Vector3[] points = [];

    int count;

    /// <summary>The points are places in the world, not relative to the object.</summary>
    public bool useWorldSpace = true;

    /// <summary>How many of the points are drawn; new ones lie at the origin until they are set.</summary>
    public int positionCount
    {
        get => count;
        set
        {
            ArgumentOutOfRangeException.ThrowIfNegative(value);
            if (value > points.Length)
                Array.Resize(ref points, value);
            else
                Array.Clear(points, value, points.Length - value);
            count = value;
        }
    }

    /// <summary>Sets the first points. Those beyond <see cref="positionCount"/> are left out.</summary>
    public void SetPositions(Vector3[] positions) => positions.AsSpan(0, Math.Min(positions.Length, count)).CopyTo(points);

    public void SetPosition(int index, Vector3 position)
    {
        ArgumentOutOfRangeException.ThrowIfGreaterThanOrEqual((uint)index, (uint)count, nameof(index));
        points[index] = position;
    }

    public Vector3 GetPosition(int index) => points.AsSpan(0, count)[index];

    protected override MeshBase? DrawnMesh => null;
}
