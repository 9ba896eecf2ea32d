namespace Engine.UI;

/// <summary>
/// The mesh of an element at its place on the canvas, as it was drawn last. Most elements have one part; a mask has further ones of the
/// same mesh, which set and clear the stencil.
/// </summary>
sealed class DrawnPart(Graphic source)
{
    MeshBuilder? cut;
    Clip clip;
    int version = -1;
    BatchKey key;

    public Graphic Source => source;

    public ref readonly BatchKey Key => ref key;

    /// <summary>Where the canvas has the mesh.</summary>
    public Matrix4x4 Place { get; private set; }
    public float Alpha { get; private set; }

    /// <summary>What the colours of the mesh are multiplied by.</summary>
    public Color Shade => source.Shade with { a = source.Shade.a * Alpha };

    /// <summary>What is drawn: the element's mesh, or what masks leave of it.</summary>
    public MeshBuilder Mesh => cut is { vertexCount: > 0 } ? cut : source.Mesh;

    /// <summary>
    /// The space that it takes up on the canvas, in which it can change without being sorted anew: the element's own rectangle and
    /// whatever it draws beyond that.
    /// </summary>
    public Box Space { get; private set; }

    /// <summary>Masks and its opacity leave something of it.</summary>
    public bool IsVisible { get; private set; }

    /// <summary>The batch that shows it.</summary>
    public Batch? Batch { get; set; }

    /// <summary>A group above it lets pointers through.</summary>
    public bool IsDeaf { get; private set; }

    /// <summary>Its place in the order of all parts.</summary>
    public int Order { get; set; }

    /// <summary>Takes over all that holds for it. The answer tells whether the batches have to be put together anew.</summary>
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
    /// Takes over the element's mesh and where that stands now. The answer tells whether the part has come to be seen or unseen, or goes
    /// beyond its space, of which there is another one then.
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

    /// <summary>A point of the canvas lies in the element's rectangle, and no mask hides that place.</summary>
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

    /// <summary>The same but for rounding, which differs when the canvas as a whole moves.</summary>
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
