namespace Engine.Rendering;

/// <summary>
/// Draws renderers of the renderer table: selects the passes, sorts the draws and merges equal ones. The objects' data has
/// already been uploaded, so draws only refer to object indices. Equal objects that are added consecutively are sorted as one
/// item.
/// </summary>
sealed class RendererDraws
{
    /// <summary>Inverts the sign bits of the sorting layer and order, so that negative values are sorted first.</summary>
    const ulong DefaultLayer = 0x80008000_00000000;

    readonly PassSelector passes = new();
    readonly DrawSorter sorter = new();
    DrawItem[] items = new DrawItem[256];
    int[] objectIndices = new int[256];
    int objectCount;
    DrawSortKeys sorting;
    float coarseDistance;
    bool areShadows;
    bool mergesDraws;

    /// <summary>Gets whether none of the added renderers has a requested pass.</summary>
    public bool IsEmpty => sorter.Count == 0;

    /// <param name="coarseDistance">The distance from which on coarser meshes are used. 0 disables them.</param>
    public void Begin(
        in DrawingSettings drawing,
        RenderQueueRange queues,
        in RenderStates states,
        float coarseDistance = 0f,
        bool areShadows = false
    )
    {
        (this.coarseDistance, this.areShadows) = (coarseDistance, areShadows);
        mergesDraws = drawing.enableInstancing;
        passes.Begin(drawing, queues, states);
        sorter.Clear();
        objectCount = 0;
        sorting = new(drawing.sortingSettings);
    }

    /// <summary>Adds the draws of a row. <paramref name="objectIndex"/> is the index of its uploaded object data.</summary>
    public void Add(int row, int objectIndex)
    {
        if (objectCount == objectIndices.Length)
            Array.Resize(ref objectIndices, objectCount * 2);
        objectIndices[objectCount] = objectIndex;
        if ((RendererTable.Traits[row] & DrawableTraits.HasSpecialData) == 0)
            Add(RendererTable.FirstParts[row], row, DefaultLayer);
        else
            AddParts(row);
        objectCount++;
    }

    /// <summary>Sorts and draws everything that was added.</summary>
    /// <param name="isMirrored">Whether the projection is mirrored.</param>
    /// <param name="firstObject">The value to add to all object indices.</param>
    /// <param name="litObjects">Provides which objects are reached by local lights.</param>
    public void Submit(in RenderStates states, bool isMirrored, int firstObject = 0, ViewObjects? litObjects = null)
    {
        if (IsEmpty)
            return;
        sorter.Sort();
        int count = 0;
        foreach (OrderedDraw draw in sorter.Draws)
            count += items[draw.Index].Count;
        Span<int> instances = MeshDraws.AddInstances(count, out int firstInstance);
        foreach (OrderedDraw draw in sorter.Draws)
        {
            DrawItem item = items[draw.Index];
            for (int i = 0; i < item.Count; i++)
                instances[i] = firstObject + objectIndices[item.First + i];
            instances = instances[item.Count..];
        }

        try
        {
            DrawInOrder(states, firstInstance, isMirrored, KeywordList.FoldsSwitches ? litObjects : null);
        }
        finally
        {
            DrawState.WithoutLocalLights = false;
            DrawState.Override(default);
        }
    }

    void DrawInOrder(in RenderStates states, int firstInstance, bool isMirrored, ViewObjects? litObjects)
    {
        ReadOnlySpan<OrderedDraw> draws = sorter.Draws;
        int state = RenderStates.None;
        DrawState.Override(states[state]);
        for (int i = 0; i < draws.Length; )
        {
            ref readonly DrawItem item = ref items[draws[i].Index];
            SelectedPass pass = passes.All[item.Pass];
            if (pass.StateIndex != state)
                DrawState.Override(states[state = pass.StateIndex]);
            int first = i;
            int count = item.Count;
            for (i++; mergesDraws && i < draws.Length && items[draws[i].Index].Matches(item); i++)
                count += items[draws[i].Index].Count;
            // Transparent objects are not worth compiling a separate program, because they cover little of the screen.
            DrawState.WithoutLocalLights =
                litObjects is not null
                && RenderQueueRange.opaque.Contains(pass.Material.renderQueue)
                && !AnyIsLit(litObjects, draws[first..i]);
            if (
                !Draw(item, pass.Material, pass.Pass, firstInstance, count, isMirrored)
                && FindPreviousPass(item, pass) is { } previousPass
            )
                Draw(item, item.PreviousMaterial!, previousPass, firstInstance, count, isMirrored);
            firstInstance += count;
        }
    }

    /// <summary>Returns the pass of the previous material that corresponds to a skipped pass, or null.</summary>
    static int? FindPreviousPass(in DrawItem item, SelectedPass skippedPass)
    {
        if (!item.PreviousMaterial.Exists() || DriverWarmUp.IsWarmUpRun)
            return null;
        int lightMode = skippedPass.Material.shader.GetPass(skippedPass.Pass).LightMode;
        int pass = Array.FindIndex(item.PreviousMaterial.shader.Passes, pass => pass.LightMode == lightMode);
        return pass < 0 ? null : pass;
    }

    static bool Draw(in DrawItem item, Material material, int pass, int firstInstance, int count, bool isMirrored) =>
        MeshDraws.Draw(
            item.Mesh,
            item.SubMesh,
            material,
            pass,
            firstInstance,
            count,
            item.Properties,
            item.IsMirrored != isMirrored,
            canSkip: true
        );

    bool AnyIsLit(ViewObjects litObjects, ReadOnlySpan<OrderedDraw> draws)
    {
        foreach (ref readonly OrderedDraw draw in draws)
        foreach (int objectIndex in objectIndices.AsSpan(items[draw.Index].First, items[draw.Index].Count))
            if (litObjects.IsLit(objectIndex))
                return true;
        return false;
    }

    void AddParts(int row)
    {
        DrawableEntry entry = RendererTable.Entries[row];
        int firstPass = DrawSortKeys.GetOrderAtDistance(entry.SortingKey) is > 0 and var orderAtDistance
            ? orderAtDistance
            : passes.GetRange(entry.Parts[0].Material).first;
        var (lastSubMesh, materialLayer) = (-1, 0);
        for (int i = 0; i < entry.Parts.Length; i++)
        {
            ref readonly DrawPart part = ref entry.Parts[i];
            materialLayer = part.SubMesh == lastSubMesh ? materialLayer + 1 : 0;
            lastSubMesh = part.SubMesh;
            Add(
                part,
                row,
                DefaultLayer ^ entry.SortingKey,
                firstPass,
                entry.Properties,
                materialLayer,
                entry.PreviousMaterials?[i]
            );
        }
    }

    /// <param name="materialLayer">The number of previous materials on the same sub-mesh.</param>
    /// <param name="previousMaterial">The material to use until the driver is ready for the current one.</param>
    void Add(
        in DrawPart part,
        int row,
        ulong layer,
        int firstPass = -1,
        MaterialPropertyBlock? properties = null,
        int materialLayer = 0,
        Material? previousMaterial = null
    )
    {
        var (first, count) = passes.GetRange(part.Material);
        if (count == 0)
            return;
        firstPass = firstPass < 0 ? first : firstPass;
        bool canUseLod = coarseDistance > 0f && part.Mesh.Coarser is not null;
        float distance = canUseLod || sorting.NeedsDistance ? GetDistance(row) : 0f;
        var item = new DrawItem
        {
            Mesh = canUseLod ? GetLod(part.Mesh, row, distance) : part.Mesh,
            Properties = properties,
            PreviousMaterial = previousMaterial,
            SubMesh = part.SubMesh,
            IsMirrored = (RendererTable.Traits[row] & DrawableTraits.Mirrored) != 0,
            First = objectCount,
            Count = 1,
        };
        for (item.Pass = first; item.Pass < first + count; item.Pass++)
        {
            ulong key = sorting.GetKey(
                part.Material.renderQueue,
                distance,
                materialLayer,
                item.Pass,
                firstPass,
                item.Mesh,
                item.SubMesh
            );
            Add(item, key, sorting.GetLayerKey(layer));
        }
    }

    void Add(in DrawItem item, ulong key, ulong layer)
    {
        int index = sorter.Count;
        if (mergesDraws && sorter.EndsWith(key, layer) && items[index - 1].IsFollowedBy(item))
        {
            items[index - 1].Count++;
            return;
        }
        if (index == items.Length)
            Array.Resize(ref items, index * 2);
        items[index] = item;
        sorter.Add(key, layer);
    }

    float GetDistance(int row)
    {
        bool sortsByPosition = (RendererTable.Traits[row] & DrawableTraits.SortsByPosition) != 0;
        return sorting.GetDistance(
            sortsByPosition ? RendererTable.Objects[row].ObjectToWorld.GetColumn(3) : RendererTable.Bounds.GetCenter(row)
        );
    }

    MeshBase GetLod(MeshBase mesh, int row, float distance)
    {
        float size = RendererTable.Bounds.GetBounds(row).extents.magnitude;
        return areShadows
            ? mesh.GetShadowLod(distance - size, size, coarseDistance)
            : mesh.GetLod(distance - size, coarseDistance);
    }

    /// <summary>A draw of equal objects with consecutive indices.</summary>
    struct DrawItem
    {
        public MeshBase Mesh;
        public MaterialPropertyBlock? Properties;
        public Material? PreviousMaterial;
        public int SubMesh;
        public int Pass;
        public bool IsMirrored;
        public int First;
        public int Count;

        public readonly bool Matches(in DrawItem other) =>
            Pass == other.Pass
            && ReferenceEquals(Mesh, other.Mesh)
            && SubMesh == other.SubMesh
            && IsMirrored == other.IsMirrored
            && Properties == other.Properties
            && ReferenceEquals(PreviousMaterial, other.PreviousMaterial);

        public readonly bool IsFollowedBy(in DrawItem next) => First + Count == next.First && Matches(next);
    }
}
