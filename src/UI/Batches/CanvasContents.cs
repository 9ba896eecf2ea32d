using System.Runtime.InteropServices;

namespace Engine.UI;

/// <summary>
/// The drawn contents of a canvas. Elements report their changes; once per frame, the meshes of changed elements and the
/// batches are updated. A full traversal is necessary only if elements were added, removed or moved in the hierarchy, or got
/// another material.
/// </summary>
sealed class CanvasContents(Canvas canvas)
{
    static readonly BatchPlan plan = new();

    /// <summary>
    /// The maximum number of elements whose new positions are checked individually. For more elements, rebuilding all batches is
    /// faster.
    /// </summary>
    const int MaxIndividualChecks = 30;

    readonly List<Graphic> changedElements = [];
    readonly List<Graphic> movedElements = [];
    readonly List<Batch> freeBatches = [];
    List<DrawnPart> parts = [];
    List<DrawnPart> previousParts = [];
    Matrix4x4 worldToCanvas = Matrix4x4.identity;
    bool isOrderChanged = true;
    bool isPlanOutdated;

    public Canvas Canvas => canvas;

    /// <summary>Gets the batches in drawing order.</summary>
    public List<Batch> Batches { get; } = [];

    /// <summary>Gets a number that increases when the list of batches changes.</summary>
    public int Version { get; private set; }

    /// <summary>Gets the bounds of all visible elements in the local space of the canvas.</summary>
    public Bounds Bounds { get; private set; }

    /// <summary>Marks the order of the elements, or the state that they inherit from their parents, as changed.</summary>
    public void MarkOrderChanged() => isOrderChanged = true;

    /// <summary>Marks an element whose mesh must be rebuilt.</summary>
    public void MarkMeshChanged(Graphic element) => changedElements.Add(element);

    /// <summary>Marks an element whose position must be updated.</summary>
    public void MarkMoved(Graphic element) => movedElements.Add(element);

    /// <summary>Rebuilds the meshes of all elements after the resolution of the canvas has changed.</summary>
    public void RebuildMeshes()
    {
        foreach (DrawnPart part in parts)
            part.Source.SetAllDirty();
        isOrderChanged = true;
    }

    /// <summary>Applies all changes. Returns false immediately if there are none.</summary>
    public bool Update()
    {
        if (changedElements.Count == 0 && movedElements.Count == 0 && !isOrderChanged)
            return false;
        BuildChangedMeshes();
        worldToCanvas = canvas.transform.World.inverse;
        if (isOrderChanged)
            CollectParts();
        else
            UpdateParts();
        foreach (Graphic element in movedElements)
            element.IsMarkedMoved = false;
        changedElements.Clear();
        movedElements.Clear();
        foreach (Batch batch in Batches)
            isPlanOutdated |= batch.IsTooLarge;
        if (isPlanOutdated)
            RebuildBatches();
        foreach (Batch batch in Batches)
        {
            batch.Update();
            // The shader of the batch may be loaded later, so visit all elements again in the next frame.
            isOrderChanged |= batch.Key.Material is null;
        }
        return true;
    }

    public void Clear()
    {
        foreach (Batch batch in Batches)
            batch.Destroy();
        foreach (Batch batch in freeBatches)
            batch.Destroy();
        Batches.Clear();
        freeBatches.Clear();
        parts.Clear();
        // Keep the lists of changed elements for the time when the canvas is displayed again: elements report a change only once.
        isOrderChanged = true;
        Version++;
    }

    /// <summary>Adds the elements at a point of the canvas to the results, front to back.</summary>
    /// <param name="alwaysIncluded">An element that is found even if it ignores pointers.</param>
    public void FindAt(Vector2 point, Vector2 screenPoint, Camera? camera, List<Graphic> results, Graphic? alwaysIncluded)
    {
        // Other cameras may display elements in the world, so ignore the culling mask of this camera.
        bool ignoresCulling = camera is null || canvas.renderMode == CanvasMode.World;
        for (int i = parts.Count - 1; i >= 0; i--)
        {
            Graphic element = parts[i].Source;
            if (
                (element == alwaysIncluded || element.raycastTarget && !parts[i].IgnoresPointers)
                && (ignoresCulling || camera!.cullingMask.Contains(parts[i].Key.Layer))
                && element.Part == parts[i]
                && parts[i].Contains(ProjectPoint(parts[i], point, screenPoint, camera))
                && element is { isActiveAndEnabled: true, Contents: not null }
                && (element == alwaysIncluded || element.AcceptsHit(screenPoint, camera))
            )
                results.Insert(FindInsertionIndex(element, results), element);
        }
    }

    /// <summary>
    /// Returns the point of the canvas with which the area of an element is compared. If the element is tilted or in front of
    /// the canvas, perspective displays it at another position, so the point is corrected.
    /// </summary>
    Vector2 ProjectPoint(DrawnPart part, Vector2 point, Vector2 screenPoint, Camera? camera)
    {
        const float FlatnessTolerance = 0.01f;
        Matrix4x4 matrix = part.LocalToCanvas;
        if (camera is null || MathF.Abs(matrix.m20) + MathF.Abs(matrix.m21) + MathF.Abs(matrix.m23) < FlatnessTolerance)
            return point;
        if (!part.Source.rectTransform.ScreenPointToWorldPoint(screenPoint, camera, out Vector3 worldPoint))
            return Vector2.one * float.NaN;
        Vector3 localPoint = canvas.transform.InverseTransformPoint(worldPoint);
        return new(localPoint.x, localPoint.y);
    }

    /// <summary>
    /// Returns the index at which an element is inserted into the results. Child canvases with separate sorting can be in front
    /// of or behind other canvases of the same mode.
    /// </summary>
    static int FindInsertionIndex(Graphic element, List<Graphic> results)
    {
        int depth = CanvasUpdates.GetDepth(element.Contents!.Canvas);
        int index = results.Count;
        while (
            index > 0
            && results[index - 1] is var other
            && other.Part.Key.Sorting.CompareTo(element.Part.Key.Sorting) < 0
            && CanvasUpdates.GetDepth(other.Contents!.Canvas) == depth
        )
            index--;
        return index;
    }

    /// <summary>Adds a part that an element draws over all previous parts.</summary>
    public void Add(DrawnPart part, in ElementContext context, Material? material, StencilUse stencil)
    {
        Graphic source = part.Source;
        // An element that will be destroyed at the end of the frame does not follow its parent to another canvas.
        if (source.Contents != this)
            return;
        int layer = source.sceneObject.layer is > 0 and var elementLayer ? elementLayer : context.Layer;
        var key = new BatchKey(material, source.mainTexture, source.ShowsWholeTexture, stencil, layer, context.Sorting);
        isPlanOutdated |= part.Update(GetLocalToCanvas(source.rectTransform, source.AlignsAllEdges), context, key);
        isPlanOutdated |= parts.Count >= previousParts.Count || previousParts[parts.Count] != part;
        part.Order = parts.Count;
        parts.Add(part);
    }

    /// <summary>
    /// Returns the matrix from an element's local space to the canvas. Edges of elements that are not rotated are aligned to the
    /// pixels of the screen.
    /// </summary>
    /// <param name="alignsAllEdges">Whether all four edges are aligned, not only the left and lower ones.</param>
    public Matrix4x4 GetLocalToCanvas(RectTransform element, bool alignsAllEdges = true)
    {
        Matrix4x4 matrix = worldToCanvas * element.World;
        if (!canvas.AlignsToPixels || !ClipArea.IsAxisAligned(matrix))
            return matrix;
        Rect rect = element.rect;
        Vector2 corner = canvas.rectTransform.rect.position;
        float density = canvas.pixelsPerUnit;
        AlignToPixels(ref matrix.m00, ref matrix.m03, rect.xMin, rect.xMax, corner.x, density, alignsAllEdges);
        AlignToPixels(ref matrix.m11, ref matrix.m13, rect.yMin, rect.yMax, corner.y, density, alignsAllEdges);
        return matrix;
    }

    static void AlignToPixels(
        ref float scale,
        ref float offset,
        float start,
        float end,
        float origin,
        float density,
        bool alignsBothEdges
    )
    {
        float first = (start * scale + offset - origin) * density;
        float last = (end * scale + offset - origin) * density;
        float firstPixel = Round(first);
        if (alignsBothEdges && MathF.Abs(last - first) > 0.01f)
        {
            float pixels = Round(last) - firstPixel;
            // Draw elements that are thinner than a pixel with a width of one pixel.
            if (pixels == 0f)
                pixels = MathF.CopySign(1f, last - first);
            scale *= pixels / (last - first);
        }
        offset = firstPixel / density + origin - start * scale;

        // Add slightly more than 0.5, so that an edge exactly between two pixels does not flicker.
        static float Round(float pixel) => MathF.Floor(pixel + 0.502f);
    }

    void BuildChangedMeshes()
    {
        // Elements may mark other elements as changed while they build their meshes.
        for (int i = 0; i < changedElements.Count; i++)
        {
            if (changedElements[i].Contents != this)
                continue;
            changedElements[i].BuildMesh();
            // The child elements of a mask are clipped to its mesh.
            isOrderChanged |= changedElements[i].Mask is not null;
        }
    }

    /// <summary>Updates only the elements that have changed or moved.</summary>
    void UpdateParts()
    {
        int checkCount = 0;
        for (int i = 0; i < changedElements.Count + movedElements.Count; i++)
        {
            Graphic element = i < changedElements.Count ? changedElements[i] : movedElements[i - changedElements.Count];
            if (
                element.Contents == this
                && element.Part.Update(GetLocalToCanvas(element.rectTransform, element.AlignsAllEdges))
                && !isPlanOutdated
            )
                isPlanOutdated = ++checkCount > MaxIndividualChecks || !FitsIntoPlan(element.Part);
        }
    }

    /// <summary>
    /// Returns whether an element can stay in its batch after its area has changed. The batch must still be drawn after all
    /// elements behind the element, and before all elements in front of it.
    /// </summary>
    bool FitsIntoPlan(DrawnPart part)
    {
        if (part.Batch is not { } currentBatch || !part.IsVisible)
            return false;
        Box area = part.Area;
        foreach (DrawnPart other in CollectionsMarshal.AsSpan(parts))
            if (
                other.Area.Overlaps(area)
                && other is { IsVisible: true, Batch: { } batch }
                && (other.Order < part.Order ? batch.Order > currentBatch.Order : batch.Order < currentBatch.Order)
            )
                return false;
        return true;
    }

    void CollectParts()
    {
        isOrderChanged = false;
        (parts, previousParts) = (previousParts, parts);
        parts.Clear();
        Visit(canvas.rectTransform, new() { Alpha = 1f, Clip = ClipArea.Unlimited });
        isPlanOutdated |= parts.Count != previousParts.Count;
    }

    void Visit(Transform current, ElementContext context)
    {
        if (!current.sceneObject.activeSelf)
            return;
        ReadOnlySpan<UIComponent> elements = current is RectTransform element ? element.Elements : default;
        foreach (UIComponent component in elements)
            component.PrepareContext(ref context);
        foreach (UIComponent component in elements)
            component.AddParts(this, context);
        ElementContext childContext = context;
        foreach (UIComponent component in elements)
            component.LimitChildren(this, ref childContext);
        int children = current.childCount;
        for (int i = 0; i < children; i++)
            Visit(current.GetChild(i), childContext);
        foreach (UIComponent component in elements)
            component.AddClosingParts(this, context);
    }

    /// <summary>Determines which elements are drawn together. Batches that do not change are kept.</summary>
    void RebuildBatches()
    {
        isPlanOutdated = false;
        plan.Clear();
        Box bounds = Box.Empty;
        foreach (DrawnPart part in CollectionsMarshal.AsSpan(parts))
        {
            if (!part.IsVisible)
                continue;
            plan.Add(part);
            bounds = bounds.Union(part.Area);
        }
        Bounds = GetBounds(bounds);
        AssignBatches();
        for (int i = 0; i < plan.Count; i++)
        {
            Batches[i].SetParts(plan[i].Parts, plan[i].Key);
            Batches[i].Order = i;
            Batches[i].SetBounds(Bounds);
        }
        Version++;
    }

    /// <summary>Assigns each group to the batch that has drawn the first of its elements, or else to any free batch.</summary>
    void AssignBatches()
    {
        freeBatches.AddRange(Batches);
        Batches.Clear();
        for (int i = 0; i < plan.Count; i++)
            Batches.Add(plan[i].Parts[0].Batch is { } previous && freeBatches.Remove(previous) ? previous : null!);
        foreach (ref Batch batch in CollectionsMarshal.AsSpan(Batches))
        {
            if (batch is not null)
                continue;
            batch = freeBatches.Count > 0 ? freeBatches[^1] : new();
            freeBatches.Remove(batch);
        }
        foreach (Batch batch in freeBatches)
            batch.Release();
    }

    static Bounds GetBounds(in Box box)
    {
        if (box.IsEmpty)
            return default;
        var size = new Vector3(box.Right - box.Left, box.Top - box.Bottom, 0f);
        // Tilted elements extend in front of and behind the canvas.
        size.z = MathF.Max(size.x, size.y);
        return new(new((box.Left + box.Right) * 0.5f, (box.Bottom + box.Top) * 0.5f, 0f), size);
    }
}
