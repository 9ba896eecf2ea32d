namespace Engine.Rendering;

/// <summary>
/// Draws renderers of the table: finds the passes, puts the draws in order, and hands runs of equal ones to the device as
/// one. The device gets only numbers of objects; what it knows of them it was told before.
/// </summary>
sealed class RendererDraws
{
    /// <summary>Makes numbers below 0 the smallest: sorting layers and orders have a sign.</summary>
    const ulong DefaultLayer = 0x80008000_00000000;

    const float CoarserStep = 2.2f;

    readonly PassChoices passes = new();
    readonly DrawOrder order = new();
    DrawItem[] items = new DrawItem[256];
    DrawSorting sorting;
    float coarseDistance;

    /// <summary>Nothing of what was added has a wanted pass.</summary>
    public bool IsEmpty => order.Count == 0;

    /// <param name="coarseDistance">Things that are farther away are drawn with their coarser meshes; 0: none is.</param>
    public void Begin(in DrawingSettings drawing, RenderQueueRange queues, in RenderStates states, float coarseDistance = 0f)
    {
        this.coarseDistance = coarseDistance;
        passes.Begin(drawing, queues, states);
        order.Clear();
        sorting = new(drawing.sortingSettings);
    }

    /// <summary>Adds the draws of one row, whose object the device knows by <paramref name="number"/>.</summary>
    public void Add(int row, int number)
    {
        if ((RendererTable.Traits[row] & DrawableTraits.Special) == 0)
        {
            Add(RendererTable.FirstParts[row], row, number, 0, DefaultLayer);
            return;
        }
        DrawableEntry entry = RendererTable.Entries[row];
        int firstPass = DrawSorting.PlaceAtDistance(entry.SortingKey) is > 0 and var place
            ? place
            : passes.Of(entry.Parts[0].Material).first;
        for (int part = 0; part < entry.Parts.Length; part++)
            Add(entry.Parts[part], row, number, part, DefaultLayer ^ entry.SortingKey, firstPass);
    }

    /// <summary>Hands everything added to the device.</summary>
    /// <param name="merge">Equal things become instances of one draw.</param>
    /// <param name="mirrored">The whole picture is mirrored.</param>
    /// <param name="firstNumber">What the objects' numbers are counted from.</param>
    /// <param name="lit">Knows which of the objects lamps reach.</param>
    public void Submit(in RenderStates states, bool merge, bool mirrored, int firstNumber = 0, PictureObjects? lit = null)
    {
        int count = order.Count;
        if (count == 0)
            return;
        order.Sort();
        ReadOnlySpan<OrderedDraw> draws = order.Draws;
        Span<int> instances = MeshDraws.AddInstances(count, out int firstInstance);
        for (int i = 0; i < count; i++)
            instances[i] = firstNumber + items[draws[i].item].Number;

        try
        {
            DrawInOrder(states, firstInstance, merge, mirrored, KeywordList.FoldsSwitches ? lit : null);
        }
        finally
        {
            DrawState.WithoutLamps = false;
            DrawState.Replace(default);
        }
    }

    void DrawInOrder(in RenderStates states, int firstInstance, bool merge, bool mirrored, PictureObjects? lit)
    {
        ReadOnlySpan<OrderedDraw> draws = order.Draws;
        int count = draws.Length;
        int state = RenderStates.None;
        DrawState.Replace(states[state]);
        for (int first = 0; first < count; )
        {
            ref readonly DrawItem item = ref items[draws[first].item];
            ref readonly DrawPart part = ref PartOf(item, out MaterialPropertyBlock? properties);
            bool isMirrored = IsMirrored(item);
            int next = first + 1;
            while (merge && next < count && IsSame(items[draws[next].item], item, part, properties, isMirrored))
                next++;
            DrawState.WithoutLamps = lit is not null && !HaveLamps(lit, draws[first..next]);
            PassChoice pass = passes.All[item.Pass];
            if (pass.State != state)
                DrawState.Replace(states[state = pass.State]);
            MeshDraws.Draw(
                item.Mesh,
                part.SubMesh,
                pass.Material,
                pass.Pass,
                firstInstance + first,
                next - first,
                properties,
                isMirrored != mirrored
            );
            first = next;
        }
    }

    bool HaveLamps(PictureObjects lit, ReadOnlySpan<OrderedDraw> draws)
    {
        foreach (ref readonly OrderedDraw draw in draws)
            if (lit.HasLamps(items[draw.item].Number))
                return true;
        return false;
    }

    void Add(in DrawPart part, int row, int number, int partIndex, ulong layer, int firstPass = -1)
    {
        var (first, count) = passes.Of(part.Material);
        if (count == 0)
            return;
        bool mayBeCoarse = coarseDistance > 0f && part.Mesh.Coarser is not null;
        float distance = mayBeCoarse || sorting.NeedsDistance ? Distance(row) : 0f;
        MeshBase mesh = mayBeCoarse ? CoarseMesh(part.Mesh, row, distance) : part.Mesh;
        firstPass = firstPass < 0 ? first : firstPass;
        for (int pass = first; pass < first + count; pass++)
        {
            int place = order.Count;
            if (place == items.Length)
                Array.Resize(ref items, place * 2);
            items[place] = new()
            {
                Mesh = mesh,
                Row = row,
                Number = number,
                Part = partIndex,
                Pass = pass,
            };
            order.Add(
                sorting.Key(part.Material.renderQueue, distance, pass, firstPass, mesh, part.SubMesh),
                sorting.Layer(layer)
            );
        }
    }

    float Distance(int row)
    {
        bool byPlace = (RendererTable.Traits[row] & DrawableTraits.SortsByPlace) != 0;
        return sorting.Distance(
            byPlace ? RendererTable.Objects[row].ObjectToWorld.GetColumn(3) : RendererTable.Bounds.Center(row)
        );
    }

    /// <summary>Each step is drawn over a range that is longer than the one before. What counts is the thing's nearest side.</summary>
    MeshBase CoarseMesh(MeshBase mesh, int row, float distance)
    {
        float left = distance - RendererTable.Bounds.GetBounds(row).extents.magnitude;
        for (float limit = coarseDistance; mesh.Coarser is { } coarser && coarser.Exists(); limit *= CoarserStep)
        {
            if (left <= limit * mesh.CoarserFrom)
                break;
            mesh = coarser;
        }
        return mesh;
    }

    static bool IsMirrored(in DrawItem item) => (RendererTable.Traits[item.Row] & DrawableTraits.Mirrored) != 0;

    static bool IsSame(in DrawItem item, in DrawItem first, in DrawPart part, MaterialPropertyBlock? properties, bool isMirrored)
    {
        if (item.Pass != first.Pass || !ReferenceEquals(item.Mesh, first.Mesh) || IsMirrored(item) != isMirrored)
            return false;
        ref readonly DrawPart other = ref PartOf(item, out MaterialPropertyBlock? otherProperties);
        return other.SubMesh == part.SubMesh && otherProperties == properties;
    }

    static ref readonly DrawPart PartOf(in DrawItem item, out MaterialPropertyBlock? properties)
    {
        properties = null;
        if ((RendererTable.Traits[item.Row] & DrawableTraits.Special) == 0)
            return ref RendererTable.FirstParts[item.Row];
        DrawableEntry entry = RendererTable.Entries[item.Row];
        properties = entry.Properties;
        return ref entry.Parts[item.Part];
    }

    struct DrawItem
    {
        public MeshBase Mesh;
        public int Row;
        public int Number;
        public int Part;
        public int Pass;
    }
}
