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

    readonly PassChoices passes = new();
    readonly DrawOrder order = new();
    DrawItem[] items = new DrawItem[256];
    int[] numbers = new int[256];
    int numberCount;
    DrawSorting sorting;
    float coarseDistance;
    bool areShadows;
    bool merges;

    /// <summary>Gets whether none of the added renderers has a requested pass.</summary>
    public bool IsEmpty => order.Count == 0;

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
        merges = drawing.enableInstancing;
        passes.Begin(drawing, queues, states);
        order.Clear();
        numberCount = 0;
        sorting = new(drawing.sortingSettings);
    }

    /// <summary>Adds the draws of a row. <paramref name="number"/> is the index of its uploaded object data.</summary>
    public void Add(int row, int number)
    {
        if (numberCount == numbers.Length)
            Array.Resize(ref numbers, numberCount * 2);
        numbers[numberCount] = number;
        if ((RendererTable.Traits[row] & DrawableTraits.Special) == 0)
            Add(RendererTable.FirstParts[row], row, DefaultLayer);
        else
            AddParts(row);
        numberCount++;
    }

    /// <summary>Sorts and draws everything that was added.</summary>
    /// <param name="mirrored">Whether the projection is mirrored.</param>
    /// <param name="firstNumber">The value to add to all object indices.</param>
    /// <param name="lit">Provides which objects are reached by local lights.</param>
    public void Submit(in RenderStates states, bool mirrored, int firstNumber = 0, PictureObjects? lit = null)
    {
        if (IsEmpty)
            return;
        order.Sort();
        int count = 0;
        foreach (OrderedDraw draw in order.Draws)
            count += items[draw.item].Count;
        Span<int> instances = MeshDraws.AddInstances(count, out int firstInstance);
        foreach (OrderedDraw draw in order.Draws)
        {
            DrawItem item = items[draw.item];
            for (int i = 0; i < item.Count; i++)
                instances[i] = firstNumber + numbers[item.First + i];
            instances = instances[item.Count..];
        }

        try
        {
            DrawInOrder(states, firstInstance, mirrored, KeywordList.FoldsSwitches ? lit : null);
        }
        finally
        {
            DrawState.WithoutLamps = false;
            DrawState.Replace(default);
        }
    }

    void DrawInOrder(in RenderStates states, int firstInstance, bool mirrored, PictureObjects? lit)
    {
        ReadOnlySpan<OrderedDraw> draws = order.Draws;
        int state = RenderStates.None;
        DrawState.Replace(states[state]);
        for (int i = 0; i < draws.Length; )
        {
            ref readonly DrawItem item = ref items[draws[i].item];
            PassChoice pass = passes.All[item.Pass];
            if (pass.State != state)
                DrawState.Replace(states[state = pass.State]);
            int first = i;
            int count = item.Count;
            for (i++; merges && i < draws.Length && items[draws[i].item].IsLike(item); i++)
                count += items[draws[i].item].Count;
            // Transparent objects are not worth compiling a separate program, because they cover little of the screen.
            DrawState.WithoutLamps =
                lit is not null
                && RenderQueueRange.opaque.Contains(pass.Material.renderQueue)
                && !HaveLamps(lit, draws[first..i]);
            if (!Draw(item, pass.Material, pass.Pass, firstInstance, count, mirrored) && FormerPass(item, pass) is { } former)
                Draw(item, item.Former!, former, firstInstance, count, mirrored);
            firstInstance += count;
        }
    }

    /// <summary>Returns the pass of the previous material that corresponds to a skipped pass, or null.</summary>
    static int? FormerPass(in DrawItem item, PassChoice missing)
    {
        if (!item.Former.Exists() || FirstDraws.IsRehearsal)
            return null;
        int lightMode = missing.Material.shader.Pass(missing.Pass).LightMode;
        int pass = Array.FindIndex(item.Former.shader.Passes, pass => pass.LightMode == lightMode);
        return pass < 0 ? null : pass;
    }

    static bool Draw(in DrawItem item, Material material, int pass, int firstInstance, int count, bool mirrored) =>
        MeshDraws.Draw(
            item.Mesh,
            item.SubMesh,
            material,
            pass,
            firstInstance,
            count,
            item.Properties,
            item.IsMirrored != mirrored,
            canBeMissing: true
        );

    bool HaveLamps(PictureObjects lit, ReadOnlySpan<OrderedDraw> draws)
    {
        foreach (ref readonly OrderedDraw draw in draws)
        foreach (int number in numbers.AsSpan(items[draw.item].First, items[draw.item].Count))
            if (lit.HasLamps(number))
                return true;
        return false;
    }

    void AddParts(int row)
    {
        DrawableEntry entry = RendererTable.Entries[row];
        int firstPass = DrawSorting.PlaceAtDistance(entry.SortingKey) is > 0 and var place
            ? place
            : passes.Of(entry.Parts[0].Material).first;
        var (drawn, coat) = (-1, 0);
        for (int i = 0; i < entry.Parts.Length; i++)
        {
            ref readonly DrawPart part = ref entry.Parts[i];
            coat = part.SubMesh == drawn ? coat + 1 : 0;
            drawn = part.SubMesh;
            Add(part, row, DefaultLayer ^ entry.SortingKey, firstPass, entry.Properties, coat, entry.Former?[i]);
        }
    }

    /// <param name="coat">The number of previous materials on the same sub-mesh.</param>
    /// <param name="former">The material to use until the driver is ready for the current one.</param>
    void Add(
        in DrawPart part,
        int row,
        ulong layer,
        int firstPass = -1,
        MaterialPropertyBlock? properties = null,
        int coat = 0,
        Material? former = null
    )
    {
        var (first, count) = passes.Of(part.Material);
        if (count == 0)
            return;
        firstPass = firstPass < 0 ? first : firstPass;
        bool mayBeCoarse = coarseDistance > 0f && part.Mesh.Coarser is not null;
        float distance = mayBeCoarse || sorting.NeedsDistance ? Distance(row) : 0f;
        var item = new DrawItem
        {
            Mesh = mayBeCoarse ? CoarseMesh(part.Mesh, row, distance) : part.Mesh,
            Properties = properties,
            Former = former,
            SubMesh = part.SubMesh,
            IsMirrored = (RendererTable.Traits[row] & DrawableTraits.Mirrored) != 0,
            First = numberCount,
            Count = 1,
        };
        for (item.Pass = first; item.Pass < first + count; item.Pass++)
        {
            ulong key = sorting.Key(part.Material.renderQueue, distance, coat, item.Pass, firstPass, item.Mesh, item.SubMesh);
            Add(item, key, sorting.Layer(layer));
        }
    }

    void Add(in DrawItem item, ulong key, ulong layer)
    {
        int place = order.Count;
        if (merges && order.EndsWith(key, layer) && items[place - 1].IsFollowedBy(item))
        {
            items[place - 1].Count++;
            return;
        }
        if (place == items.Length)
            Array.Resize(ref items, place * 2);
        items[place] = item;
        order.Add(key, layer);
    }

    float Distance(int row)
    {
        bool byPlace = (RendererTable.Traits[row] & DrawableTraits.SortsByPlace) != 0;
        return sorting.Distance(
            byPlace ? RendererTable.Objects[row].ObjectToWorld.GetColumn(3) : RendererTable.Bounds.Center(row)
        );
    }

    MeshBase CoarseMesh(MeshBase mesh, int row, float distance)
    {
        float size = RendererTable.Bounds.GetBounds(row).extents.magnitude;
        return areShadows
            ? mesh.ShadowFormAt(distance - size, size, coarseDistance)
            : mesh.FormAt(distance - size, coarseDistance);
    }

    /// <summary>A draw of equal objects with consecutive indices.</summary>
    struct DrawItem
    {
        public MeshBase Mesh;
        public MaterialPropertyBlock? Properties;
        public Material? Former;
        public int SubMesh;
        public int Pass;
        public bool IsMirrored;
        public int First;
        public int Count;

        public readonly bool IsLike(in DrawItem other) =>
            Pass == other.Pass
            && ReferenceEquals(Mesh, other.Mesh)
            && SubMesh == other.SubMesh
            && IsMirrored == other.IsMirrored
            && Properties == other.Properties
            && ReferenceEquals(Former, other.Former);

        public readonly bool IsFollowedBy(in DrawItem next) => First + Count == next.First && IsLike(next);
    }
}
