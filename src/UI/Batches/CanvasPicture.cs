using System.Runtime.InteropServices;

namespace Engine.UI;

/// <summary>
/// The drawn contents of a canvas. Elements report their changes; once per frame, the meshes of changed elements and the batches
/// are updated. All elements are only visited if some were added, removed or moved in the hierarchy, or got another material.
/// </summary>
sealed class CanvasPicture(Canvas canvas)
{
    static readonly BatchPlan plan = new();

    /// <summary>
    /// The maximum number of elements whose new positions are checked individually. For more elements, rebuilding all batches is
    /// faster.
    /// </summary>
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

    /// <summary>Gets the batches in drawing order.</summary>
    public List<Batch> Batches { get; } = [];

    /// <summary>Gets a number that increases when the list of batches changes.</summary>
    public int Version { get; private set; }

    /// <summary>Gets the bounds of all elements in the local space of the canvas.</summary>
    public Bounds Bounds { get; private set; }

    /// <summary>Marks the order of the elements, or the state that they inherit from their parents, as changed.</summary>
    public void NoteOrder() => isOrderOld = true;

    /// <summary>Marks an element whose mesh must be rebuilt.</summary>
    public void NoteMesh(Graphic element) => changed.Add(element);

    /// <summary>Marks an element whose position must be updated.</summary>
    public void NoteMoved(Graphic element) => moved.Add(element);

    /// <summary>Rebuilds the meshes of all elements after the resolution of the canvas has changed.</summary>
    public void Remake()
    {
        foreach (DrawnPart part in parts)
            part.Source.SetAllDirty();
        isOrderOld = true;
    }

    /// <summary>Applies all changes. Returns false immediately if there are none.</summary>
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
            // The shader of the batch may be loaded later, so visit all elements again in the next frame.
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
        // Keep the lists of changed elements for the time when the canvas is displayed again: elements report a change only once.
        isOrderOld = true;
        Version++;
    }

    /// <summary>Adds the elements at a point of the canvas, front to back.</summary>
    /// <param name="also">An element that is found even if it ignores pointers.</param>
    public void FindAt(Vector2 point, Vector2 screenPoint, Camera? camera, List<Graphic> results, Graphic? also)
    {
        // Other cameras may display elements in the world, so ignore the culling mask of this camera.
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

    /// <summary>
    /// Returns the point of the canvas to compare with an element. Perspective displays elements that are tilted or in front of
    /// the canvas at another position.
    /// </summary>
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
    /// Returns the index at which an element is inserted into the results. Child canvases with separate sorting can be in front
    /// of or behind other canvases of the same mode.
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

    /// <summary>Adds a part that an element draws over all previous parts.</summary>
    public void Add(DrawnPart part, in ElementContext context, Material? material, StencilUse stencil)
    {
        Graphic source = part.Source;
        // An element that will be destroyed at the end of the frame does not follow its parent to another canvas.
        if (source.Picture != this)
            return;
        int layer = source.sceneObject.layer is > 0 and var own ? own : context.Layer;
        var key = new BatchKey(material, source.mainTexture, source.ShowsWhole, stencil, layer, context.Sorting);
        isPlanOld |= part.Update(PlaceOf(source.rectTransform, source.StretchesToPixels), context, key);
        isPlanOld |= parts.Count >= formerParts.Count || formerParts[parts.Count] != part;
        part.Order = parts.Count;
        parts.Add(part);
    }

    /// <summary>
    /// Returns the matrix from an element's local space to the canvas. Edges of elements that are not rotated are aligned to the
    /// pixels of the screen.
    /// </summary>
    /// <param name="stretches">Whether all four edges are aligned, not only the left and lower ones.</param>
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
            // Draw elements that are thinner than a pixel with a width of one pixel.
            if (pixels == 0f)
                pixels = MathF.CopySign(1f, last - first);
            scale *= pixels / (last - first);
        }
        way = firstPixel / density + corner - from * scale;

        // Add slightly more than 0.5, so that an edge exactly between two pixels does not flicker.
        static float Round(float pixel) => MathF.Floor(pixel + 0.502f);
    }

    void MakeMeshes()
    {
        // Elements may mark other elements as changed while they build their meshes.
        for (int i = 0; i < changed.Count; i++)
        {
            if (changed[i].Picture != this)
                continue;
            changed[i].MakeMesh();
            // The child elements of a mask are clipped to its mesh.
            isOrderOld |= changed[i].Mask is not null;
        }
    }

    /// <summary>Updates only the elements that have changed or moved.</summary>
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
    /// Returns whether an element can stay in its batch after its area has changed. The batch must still be drawn after all
    /// elements behind the element, and before all elements in front of it.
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

    /// <summary>Determines which elements are drawn together. Batches that do not change are kept.</summary>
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

    /// <summary>Assigns each group to the batch that has drawn the first of its elements, or else to any free batch.</summary>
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
        // Tilted elements extend in front of and behind the canvas.
        size.z = MathF.Max(size.x, size.y);
        return new(new((box.Left + box.Right) * 0.5f, (box.Bottom + box.Top) * 0.5f, 0f), size);
    }
}
