namespace Engine.UI;

/// <summary>
/// A mesh that an element draws, with its last position on the canvas. Most elements have one part. A mask has additional parts
/// with the same mesh, which set and clear the stencil.
/// </summary>
sealed class DrawnPart(Graphic source)
{
    MeshBuilder? clippedMesh;
    ClipArea clipArea;
    int meshVersion = -1;
    BatchKey key;

    public Graphic Source => source;

    public ref readonly BatchKey Key => ref key;

    /// <summary>Gets the matrix from the element's local space to the canvas.</summary>
    public Matrix4x4 LocalToCanvas { get; private set; }
    public float Alpha { get; private set; }

    /// <summary>Gets the color by which the vertex colors are multiplied.</summary>
    public Color Tint => source.Tint with { a = source.Tint.a * Alpha };

    /// <summary>Gets the drawn mesh: the element's mesh, or the part of it that masks leave visible.</summary>
    public MeshBuilder Mesh => clippedMesh is { vertexCount: > 0 } ? clippedMesh : source.Mesh;

    /// <summary>
    /// Gets the area of the canvas that the part occupies: the element's rectangle and everything that is drawn outside of it.
    /// Changes within this area do not affect the grouping into batches.
    /// </summary>
    public Box Area { get; private set; }

    /// <summary>Gets whether masks and opacity leave anything visible.</summary>
    public bool IsVisible { get; private set; }

    /// <summary>Gets or sets the batch that draws the part, or null.</summary>
    public Batch? Batch { get; set; }

    /// <summary>Gets whether a parent group makes the element ignore pointers.</summary>
    public bool IgnoresPointers { get; private set; }

    /// <summary>Gets or sets the index among all parts of the canvas.</summary>
    public int Order { get; set; }

    /// <summary>Updates the position and the inherited state. Returns whether the batches must be rebuilt.</summary>
    public bool Update(in Matrix4x4 matrix, in ElementContext context, in BatchKey newKey)
    {
        IgnoresPointers = context.IgnoresPointers;
        bool isKeyChanged = key != newKey;
        if (isKeyChanged || Alpha != context.Alpha || !clipArea.Equals(context.Clip))
        {
            (Alpha, clipArea, key) = (context.Alpha, context.Clip, newKey);
            meshVersion = -1;
        }
        return Update(matrix) || isKeyChanged;
    }

    /// <summary>
    /// Updates the mesh and the position. Returns whether the batches must be rebuilt, because the part has become visible or
    /// invisible, or because it has left its previous area.
    /// </summary>
    public bool Update(in Matrix4x4 matrix)
    {
        bool isMoved = !AreAlmostEqual(matrix, LocalToCanvas);
        if (!isMoved && meshVersion == source.MeshVersion)
            return false;
        if (isMoved)
            LocalToCanvas = matrix;
        meshVersion = source.MeshVersion;
        Batch?.MarkChanged();
        bool wasVisible = IsVisible;
        Box meshBounds = source.MeshBounds.Transform(LocalToCanvas);
        IsVisible = Alpha > 0f && meshBounds.Left <= meshBounds.Right && meshBounds.Overlaps(clipArea.Box);
        ClipMesh(meshBounds);
        Box area = meshBounds.Union(Box.FromRect(source.rectTransform.rect).Transform(LocalToCanvas)).Intersect(clipArea.Box);
        if (wasVisible == IsVisible && Area.Contains(area))
            return false;
        Area = area;
        return true;
    }

    /// <summary>Returns whether a point of the canvas is in the element's rectangle and not hidden by a mask.</summary>
    public bool Contains(Vector2 point)
    {
        Box box = clipArea.Box;
        if (!(point.x >= box.Left && point.x < box.Right && point.y >= box.Bottom && point.y < box.Top))
            return false;
        foreach (Vector3 line in clipArea.Edges.AsSpan())
            if (line.x * point.x + line.y * point.y + line.z < 0f)
                return false;
        Matrix4x4 m = LocalToCanvas;
        float determinant = m.m00 * m.m11 - m.m01 * m.m10;
        float x = point.x - m.m03,
            y = point.y - m.m13;
        return determinant != 0f
            && source.rectTransform.rect.Contains(
                new((x * m.m11 - y * m.m01) / determinant, (y * m.m00 - x * m.m10) / determinant)
            );
    }

    void ClipMesh(in Box meshBounds)
    {
        clippedMesh?.Clear();
        if (!IsVisible || clipArea.Edges is null && clipArea.Box.Contains(meshBounds))
            return;
        clippedMesh ??= new();
        MeshClipper.Clip(source.Mesh, LocalToCanvas, clipArea, clippedMesh);
        IsVisible = clippedMesh.vertexCount > 0;
    }

    /// <summary>
    /// Returns whether two matrices are equal except for rounding errors, which occur when the entire canvas moves.
    /// </summary>
    static bool AreAlmostEqual(in Matrix4x4 a, in Matrix4x4 b)
    {
        const float AxisTolerance = 1e-5f;
        const float OffsetTolerance = 1e-2f;
        for (int column = 0; column < 4; column++)
        {
            Vector4 difference = a.GetColumn(column) - b.GetColumn(column);
            float maxDifference = MathF.Max(MathF.Max(MathF.Abs(difference.x), MathF.Abs(difference.y)), MathF.Abs(difference.z));
            if (!(maxDifference <= (column == 3 ? OffsetTolerance : AxisTolerance)))
                return false;
        }
        return true;
    }
}
