using System.Runtime.InteropServices;

namespace Engine.UI;

/// <summary>
/// What a canvas shows. Elements say what has changed; once a frame the meshes of those are made anew, and the batches in which they
/// are drawn. Only when elements come, go, move or get another material does it look at all of them.
/// </summary>
sealed class CanvasPicture(Canvas canvas)
{
    static readonly BatchPlan plan = new();

    /// <summary>When more than these have other spaces, it is quicker to put all batches together anew than to look at each.</summary>
    const int MostLookedAt = 30;

    readonly List<Graphic> changed = [];
    readonly List<Graphic> moved = [];
    readonly List<Batch> spare = [];
    List<DrawnPart> parts = [];
    List<DrawnPart> formerParts = [];
    Matrix4x4 toCanvas = Matrix4x4.identity;
    bool isOrderOld = true;
    bool isPlanOld;

    public Canvas Canvas => canvas;

    /// <summary>In the order in which they are drawn.</summary>
    public List<Batch> Batches { get; } = [];

    /// <summary>Grows whenever there are other batches to be drawn.</summary>
    public int Version { get; private set; }

    /// <summary>The space that the elements take up.</summary>
    public Bounds Bounds { get; private set; }

    /// <summary>Elements have come, gone or moved, or something holds for them that did not.</summary>
    public void NoteOrder() => isOrderOld = true;

    /// <summary>An element has to make its mesh anew.</summary>
    public void NoteMesh(Graphic element) => changed.Add(element);

    /// <summary>An element stands elsewhere.</summary>
    public void NoteMoved(Graphic element) => moved.Add(element);

    /// <summary>All elements have to make their meshes for another number of pixels.</summary>
    public void Remake()
    {
        foreach (DrawnPart part in parts)
            part.Source.SetAllDirty();
        isOrderOld = true;
    }

    /// <summary>Brings everything up to date. It returns at once, with false, when nothing has changed.</summary>
    public bool Update()
    {
        if (changed.Count == 0 && moved.Count == 0 && !isOrderOld)
            return false;
        MakeMeshes();
        toCanvas = canvas.transform.World.inverse;
        if (isOrderOld)
            WalkThrough();
        else
            UpdateParts();
        foreach (Graphic element in moved)
            element.HasMoved = false;
        changed.Clear();
        moved.Clear();
        foreach (Batch batch in Batches)
            isPlanOld |= batch.IsOverfull;
        if (isPlanOld)
            PutTogether();
        foreach (Batch batch in Batches)
        {
            batch.Update();
            // Its shader may be loaded later.
            isOrderOld |= batch.Key.Material is null;
        }
        return true;
    }

    public void Clear()
    {
        foreach (Batch batch in Batches)
            batch.Destroy();
        foreach (Batch batch in spare)
            batch.Destroy();
        Batches.Clear();
        spare.Clear();
        parts.Clear();
        // What has changed is still to be looked at when the canvas is shown again: elements say it only once.
        isOrderOld = true;
        Version++;
    }

    /// <summary>Adds the elements that a point of the canvas hits, the front one first.</summary>
    /// <param name="also">See <see cref="Engine.UI.Canvas.Raycast"/>.</param>
    public void FindAt(Vector2 point, Vector2 screenPoint, Camera? camera, List<Graphic> results, Graphic? also)
    {
        // Other cameras may show what stands in the world.
        bool isSeenByAll = camera is null || canvas.renderMode == CanvasMode.World;
        for (int i = parts.Count - 1; i >= 0; i--)
        {
            Graphic element = parts[i].Source;
            if (
                (element == also || element.raycastTarget && !parts[i].IsDeaf)
                && (isSeenByAll || camera!.cullingMask.Contains(parts[i].Key.Layer))
                && element.Part == parts[i]
                && parts[i].Contains(PointOn(parts[i], point, screenPoint, camera))
                && element is { isActiveAndEnabled: true, Picture: not null }
                && (element == also || element.IsHitAt(screenPoint, camera))
            )
                results.Insert(PlaceInFrontOf(element, results), element);
        }
    }

    /// <summary>Perspective shows what is tilted, or stands before the canvas, elsewhere than the canvas has it.</summary>
    Vector2 PointOn(DrawnPart part, Vector2 point, Vector2 screenPoint, Camera? camera)
    {
        const float Flat = 0.01f;
        Matrix4x4 place = part.Place;
        if (camera is null || MathF.Abs(place.m20) + MathF.Abs(place.m21) + MathF.Abs(place.m23) < Flat)
            return point;
        if (!part.Source.rectTransform.ScreenPointToWorldPoint(screenPoint, camera, out Vector3 worldPoint))
            return Vector2.one * float.NaN;
        Vector3 found = canvas.transform.InverseTransformPoint(worldPoint);
        return new(found.x, found.y);
    }

    /// <summary>
    /// Canvases below this one can be sorted apart, and then also lie before or behind other canvases that are seen in the same way.
    /// </summary>
    static int PlaceInFrontOf(Graphic element, List<Graphic> results)
    {
        int depth = CanvasUpdates.Depth(element.Picture!.Canvas);
        int at = results.Count;
        while (
            at > 0
            && results[at - 1] is var other
            && other.Part.Key.Sorting.CompareTo(element.Part.Key.Sorting) < 0
            && CanvasUpdates.Depth(other.Picture!.Canvas) == depth
        )
            at--;
        return at;
    }

    /// <summary>Adds something that an element draws over all that was added before.</summary>
    public void Add(DrawnPart part, in ElementContext context, Material? material, StencilUse stencil)
    {
        Graphic source = part.Source;
        // One that goes with the end of the frame does not follow to another canvas.
        if (source.Picture != this)
            return;
        int layer = source.sceneObject.layer is > 0 and var own ? own : context.Layer;
        var key = new BatchKey(material, source.mainTexture, source.ShowsWhole, stencil, layer, context.Sorting);
        isPlanOld |= part.Update(PlaceOf(source.rectTransform, source.StretchesToPixels), context, key);
        isPlanOld |= parts.Count >= formerParts.Count || formerParts[parts.Count] != part;
        part.Order = parts.Count;
        parts.Add(part);
    }

    /// <summary>Where the canvas has a rectangle. Upright ones come to lie between the pixels of the screen.</summary>
    /// <param name="stretches">All four edges do, not only the left and the lower one.</param>
    public Matrix4x4 PlaceOf(RectTransform element, bool stretches = true)
    {
        Matrix4x4 place = toCanvas * element.World;
        if (!canvas.KeepsToPixels || !Clip.IsUpright(place))
            return place;
        Rect rect = element.rect;
        Vector2 corner = canvas.rectTransform.rect.position;
        float density = canvas.pixelsPerUnit;
        PutOnPixels(ref place.m00, ref place.m03, rect.xMin, rect.xMax, corner.x, density, stretches);
        PutOnPixels(ref place.m11, ref place.m13, rect.yMin, rect.yMax, corner.y, density, stretches);
        return place;
    }

    static void PutOnPixels(ref float scale, ref float way, float from, float to, float corner, float density, bool stretches)
    {
        float first = (from * scale + way - corner) * density;
        float last = (to * scale + way - corner) * density;
        float firstPixel = Round(first);
        if (stretches && MathF.Abs(last - first) > 0.01f)
        {
            float pixels = Round(last) - firstPixel;
            // What is thinner than a pixel is still seen.
            if (pixels == 0f)
                pixels = MathF.CopySign(1f, last - first);
            scale *= pixels / (last - first);
        }
        way = firstPixel / density + corner - from * scale;

        // Slightly more than half, so that what stands right between two pixels does not waver.
        static float Round(float pixel) => MathF.Floor(pixel + 0.502f);
    }

    void MakeMeshes()
    {
        // Elements may mark others while they make theirs.
        for (int i = 0; i < changed.Count; i++)
        {
            if (changed[i].Picture != this)
                continue;
            changed[i].MakeMesh();
            // What stands below it is cut to its shape.
            isOrderOld |= changed[i].Mask is not null;
        }
    }

    /// <summary>Looks only at the elements that have changed or moved.</summary>
    void UpdateParts()
    {
        int looks = 0;
        for (int i = 0; i < changed.Count + moved.Count; i++)
        {
            Graphic element = i < changed.Count ? changed[i] : moved[i - changed.Count];
            if (
                element.Picture == this
                && element.Part.Update(PlaceOf(element.rectTransform, element.StretchesToPixels))
                && !isPlanOld
            )
                isPlanOld = ++looks > MostLookedAt || !FitsIntoPlan(element.Part);
        }
    }

    /// <summary>
    /// The batch of an element still comes after all that lies under the element, and before all that lies over it, though that has
    /// another space now.
    /// </summary>
    bool FitsIntoPlan(DrawnPart part)
    {
        if (part.Batch is not { } own || !part.IsVisible)
            return false;
        Box space = part.Space;
        foreach (DrawnPart other in CollectionsMarshal.AsSpan(parts))
            if (
                other.Space.Overlaps(space)
                && other is { IsVisible: true, Batch: { } batch }
                && (other.Order < part.Order ? batch.Order > own.Order : batch.Order < own.Order)
            )
                return false;
        return true;
    }

    void WalkThrough()
    {
        isOrderOld = false;
        (parts, formerParts) = (formerParts, parts);
        parts.Clear();
        Visit(canvas.rectTransform, new() { Alpha = 1f, Clip = Clip.None });
        isPlanOld |= parts.Count != formerParts.Count;
    }

    void Visit(Transform at, ElementContext context)
    {
        if (!at.sceneObject.activeSelf)
            return;
        ReadOnlySpan<UIComponent> elements = at is RectTransform element ? element.Elements : default;
        foreach (UIComponent each in elements)
            each.Prepare(ref context);
        foreach (UIComponent each in elements)
            each.Show(this, context);
        ElementContext below = context;
        foreach (UIComponent each in elements)
            each.Confine(this, ref below);
        int children = at.childCount;
        for (int i = 0; i < children; i++)
            Visit(at.GetChild(i), below);
        foreach (UIComponent each in elements)
            each.Finish(this, context);
    }

    /// <summary>Finds out which elements can be drawn together. Batches that turn out as before are kept.</summary>
    void PutTogether()
    {
        isPlanOld = false;
        plan.Clear();
        Box all = Box.Nothing;
        foreach (DrawnPart part in CollectionsMarshal.AsSpan(parts))
        {
            if (!part.IsVisible)
                continue;
            plan.Add(part);
            all = all.With(part.Space);
        }
        Bounds = BoundsOf(all);
        ChooseBatches();
        for (int i = 0; i < plan.Count; i++)
        {
            Batches[i].Take(plan[i].Parts, plan[i].Key);
            Batches[i].Order = i;
            Batches[i].SetBounds(Bounds);
        }
        Version++;
    }

    /// <summary>Each group goes to the batch that has shown the first of its elements so far, or else to any.</summary>
    void ChooseBatches()
    {
        spare.AddRange(Batches);
        Batches.Clear();
        for (int i = 0; i < plan.Count; i++)
            Batches.Add(plan[i].Parts[0].Batch is { } former && spare.Remove(former) ? former : null!);
        foreach (ref Batch batch in CollectionsMarshal.AsSpan(Batches))
        {
            if (batch is not null)
                continue;
            batch = spare.Count > 0 ? spare[^1] : new();
            spare.Remove(batch);
        }
        foreach (Batch batch in spare)
            batch.Release();
    }

    static Bounds BoundsOf(in Box box)
    {
        if (box.IsEmpty)
            return default;
        var size = new Vector3(box.Right - box.Left, box.Top - box.Bottom, 0f);
        // Elements can be tilted, and then stand out of the canvas.
        size.z = MathF.Max(size.x, size.y);
        return new(new((box.Left + box.Right) * 0.5f, (box.Bottom + box.Top) * 0.5f, 0f), size);
    }
}
