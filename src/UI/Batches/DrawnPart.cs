namespace Engine.UI;

/// <summary>
/// A mesh that an element draws, with its last position on the canvas. Most elements have one part. A mask has additional parts
/// with the same mesh, which set and clear the stencil.
/// </summary>
sealed class DrawnPart(Graphic source)
{
    MeshBuilder? cut;
    Clip clip;
    int version = -1;
    BatchKey key;

    public Graphic Source => source;

    public ref readonly BatchKey Key => ref key;

    /// <summary>Gets the matrix from the element's local space to the canvas.</summary>
    public Matrix4x4 Place { get; private set; }
    public float Alpha { get; private set; }

    /// <summary>Gets the color by which the vertex colors are multiplied.</summary>
    public Color Shade => source.Shade with { a = source.Shade.a * Alpha };

    /// <summary>Gets the drawn mesh: the element's mesh, or the part of it that masks leave visible.</summary>
    public MeshBuilder Mesh => cut is { vertexCount: > 0 } ? cut : source.Mesh;

    /// <summary>
    /// Gets the area of the canvas that the part occupies: the element's rectangle and everything that is drawn outside of it.
    /// Changes within this area do not affect the grouping into batches.
    /// </summary>
    public Box Space { get; private set; }

    /// <summary>Gets whether masks and opacity leave anything visible.</summary>
    public bool IsVisible { get; private set; }

    /// <summary>Gets or sets the batch that draws the part, or null.</summary>
    public Batch? Batch { get; set; }

    /// <summary>Gets whether a parent group makes the element ignore pointers.</summary>
    public bool IsDeaf { get; private set; }

    /// <summary>Gets or sets the index among all parts of the canvas.</summary>
    public int Order { get; set; }

    /// <summary>Updates the position and the inherited state. Returns whether the batches must be rebuilt.</summary>
    public bool Update(in Matrix4x4 place, in ElementContext context, in BatchKey newKey)
    {
        IsDeaf = context.IsDeaf;
        bool isOther = key != newKey;
        if (isOther || Alpha != context.Alpha || !clip.Equals(context.Clip))
        {
            (Alpha, clip, key) = (context.Alpha, context.Clip, newKey);
            version = -1;
        }
        return Update(place) || isOther;
    }

    /// <summary>
    /// Updates the mesh and the position. Returns whether the batches must be rebuilt, because the part has become visible or
    /// invisible, or because it has left its previous area.
    /// </summary>
    public bool Update(in Matrix4x4 place)
    {
        bool isMoved = !IsSame(place, Place);
        if (!isMoved && version == source.MeshVersion)
            return false;
        if (isMoved)
            Place = place;
        version = source.MeshVersion;
        Batch?.NoteChange();
        bool wasVisible = IsVisible;
        Box drawn = source.MeshBox.Transform(Place);
        IsVisible = Alpha > 0f && drawn.Left <= drawn.Right && drawn.Overlaps(clip.Box);
        CutToClip(drawn);
        Box space = drawn.With(Box.Of(source.rectTransform.rect).Transform(Place)).Within(clip.Box);
        if (wasVisible == IsVisible && Space.Contains(space))
            return false;
        Space = space;
        return true;
    }

    /// <summary>Returns whether a point of the canvas is in the element's rectangle and not hidden by a mask.</summary>
    public bool Contains(Vector2 point)
    {
        Box box = clip.Box;
        if (!(point.x >= box.Left && point.x < box.Right && point.y >= box.Bottom && point.y < box.Top))
            return false;
        foreach (Vector3 line in clip.Lines.AsSpan())
            if (line.x * point.x + line.y * point.y + line.z < 0f)
                return false;
        Matrix4x4 m = Place;
        float area = m.m00 * m.m11 - m.m01 * m.m10;
        float x = point.x - m.m03,
            y = point.y - m.m13;
        return area != 0f
            && source.rectTransform.rect.Contains(new((x * m.m11 - y * m.m01) / area, (y * m.m00 - x * m.m10) / area));
    }

    void CutToClip(in Box drawn)
    {
        cut?.Clear();
        if (!IsVisible || clip.Lines is null && clip.Box.Contains(drawn))
            return;
        cut ??= new();
        MeshClipper.Cut(source.Mesh, Place, clip, cut);
        IsVisible = cut.vertexCount > 0;
    }

    /// <summary>
    /// Returns whether two matrices are equal except for rounding errors, which occur when the entire canvas moves.
    /// </summary>
    static bool IsSame(in Matrix4x4 a, in Matrix4x4 b)
    {
        const float Shape = 1e-5f;
        const float Way = 1e-2f;
        for (int column = 0; column < 4; column++)
        {
            Vector4 difference = a.GetColumn(column) - b.GetColumn(column);
            float most = MathF.Max(MathF.Max(MathF.Abs(difference.x), MathF.Abs(difference.y)), MathF.Abs(difference.z));
            if (!(most <= (column == 3 ? Way : Shape)))
                return false;
        }
        return true;
    }
}
