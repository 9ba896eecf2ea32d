using System.Numerics;

namespace Engine.Rendering;

/// <summary>
/// All objects that cameras can draw, in a structure of arrays. Changes are recorded when they happen and processed together
/// before the next culling, so static objects cost nothing.
/// </summary>
static class RendererTable
{
    const int NeverMoved = int.MinValue;

    static readonly BoundsTable bounds = new();
    static readonly List<DrawableEntry> changedEntries = [];
    static readonly List<MeshBase> changedMeshes = [];
    static readonly List<DrawableEntry> entriesWithPreviousMaterials = [];
    static DrawableEntry[] entries = [];
    static ObjectData[] objects = [];
    static Bounds[] localBounds = [];
    static DrawPart[] firstParts = [];
    static DrawableTraits[] traits = [];
    static Matrix4x4[] previousMatrices = [];
    static int[] movedFrames = [];

    // For each layer, the number of times that an object was added, removed, moved or changed.
    static readonly long[] layerVersions = new long[32];

    /// <summary>Gets a number that increases when rows have moved to other indices.</summary>
    public static int Version { get; private set; }

    public static int Count => bounds.Count;
    public static BoundsTable Bounds => bounds;
    public static ReadOnlySpan<ObjectData> Objects => objects;
    public static ReadOnlySpan<DrawPart> FirstParts => firstParts;
    public static ReadOnlySpan<DrawableTraits> Traits => traits;
    public static ReadOnlySpan<DrawableEntry> Entries => entries;

    /// <summary>Returns a number that changes whenever an object on one of the layers changes.</summary>
    public static long GetLayerVersion(uint layers)
    {
        long sum = 0;
        for (uint remaining = layers; remaining != 0; remaining &= remaining - 1)
            sum += layerVersions[BitOperations.TrailingZeroCount(remaining)];
        return sum;
    }

    public static void Add(DrawableEntry entry)
    {
        if (entry.Row < 0)
        {
            entry.Row = bounds.Add(default, 0);
            if (entry.Row == entries.Length)
                Grow();
            entries[entry.Row] = entry;
            movedFrames[entry.Row] = NeverMoved;
        }
        entry.Changes &= ~EntryChanges.Removed;
        MarkChanged(entry, EntryChanges.Moved | EntryChanges.Appearance);
    }

    /// <summary>Removes an entry. The row stays until the next refresh, because a frame in progress may still use it.</summary>
    public static void Remove(DrawableEntry entry)
    {
        if (entry.Row >= 0)
            MarkChanged(entry, EntryChanges.Removed);
    }

    public static void MarkChanged(DrawableEntry entry, EntryChanges change)
    {
        if ((entry.Changes & EntryChanges.Queued) == 0)
            changedEntries.Add(entry);
        entry.Changes |= change | EntryChanges.Queued;
    }

    /// <summary>Records that the bounds or sub-meshes of a visible mesh have changed.</summary>
    public static void MarkMeshChanged(MeshBase mesh)
    {
        mesh.IsChangePending = true;
        changedMeshes.Add(mesh);
    }

    /// <summary>
    /// Returns whether the object needs its own motion vectors, because the object has changed or its vertices have moved since
    /// the previous frame.
    /// </summary>
    public static bool HasMotion(int row) =>
        (traits[row] & DrawableTraits.HasMotion) != 0 && (HasMoved(row) || firstParts[row].Mesh is { HasMotion: true });

    /// <summary>Returns whether the object has moved or its appearance has changed since the previous frame.</summary>
    public static bool HasMoved(int row) => movedFrames[row] == Time.frameCount;

    /// <summary>Returns whether neither the object has changed nor its vertices have moved for a number of frames.</summary>
    public static bool IsStatic(int row, int frames) =>
        Time.frameCount - movedFrames[row] >= frames && (firstParts[row].Mesh?.FramesSinceMotion ?? frames) >= frames;

    /// <summary>Returns the transform that an object had before its last change.</summary>
    public static ref readonly Matrix4x4 GetPreviousMatrix(int row) => ref previousMatrices[row];

    /// <summary>Processes all recorded changes.</summary>
    public static void Refresh()
    {
        foreach (MeshBase mesh in changedMeshes)
        {
            mesh.IsChangePending = false;
            for (DrawableEntry? entry = mesh.FirstEntry; entry is not null; entry = entry.NextWithMesh)
                MarkChanged(entry, EntryChanges.Appearance);
        }
        changedMeshes.Clear();
        foreach (DrawableEntry entry in changedEntries)
        {
            EntryChanges change = entry.Changes;
            entry.Changes = EntryChanges.None;
            IncrementLayerVersion(entry.Row);
            RecordStaticCasterChange(entry.Row);
            if ((change & EntryChanges.Removed) != 0)
            {
                RemoveRow(entry);
                continue;
            }
            try
            {
                Update(entry, change);
            }
            catch (Exception e)
            {
                // Hide an object whose script fails, so that the other objects are still drawn.
                bounds.SetLayers(entry.Row, 0);
                Debug.LogException(e, entry.Drawable as Object);
            }
        }
        changedEntries.Clear();
    }

    /// <summary>Discards the previous materials. The caller must first have drawn everything with the new ones.</summary>
    public static void DiscardPreviousMaterials()
    {
        foreach (DrawableEntry entry in entriesWithPreviousMaterials)
            entry.PreviousMaterials = null;
        entriesWithPreviousMaterials.Clear();
    }

    static void Update(DrawableEntry entry, EntryChanges change)
    {
        if ((change & EntryChanges.Appearance) != 0)
        {
            UpdateAppearance(entry);
            IncrementLayerVersion(entry.Row);
        }
        else if ((traits[entry.Row] & DrawableTraits.InWorldSpace) != 0)
            localBounds[entry.Row] = entry.Drawable.LocalBounds;
        UpdateTransform(entry);
    }

    static void IncrementLayerVersion(int row)
    {
        uint layer = bounds.GetLayers(row);
        if (layer != 0)
            layerVersions[BitOperations.TrailingZeroCount(layer)]++;
    }

    static void RecordStaticCasterChange(int row)
    {
        bool isCaster = bounds.GetLayers(row) != 0 && (traits[row] & DrawableTraits.CastsShadows) != 0;
        if (isCaster && IsStatic(row, ShadowDrawingSettings.DefaultStaticAfterFrames))
            StaticCasterChanges.Add(bounds.GetBounds(row), movedFrames[row]);
    }

    static void UpdateTransform(DrawableEntry entry)
    {
        int row = entry.Row;
        ref ObjectData data = ref objects[row];
        int frame = Time.frameCount;
        if (movedFrames[row] != frame)
        {
            previousMatrices[row] = data.ObjectToWorld;
            // A new object has not moved, so it counts as static from the start.
            movedFrames[row] = movedFrames[row] == NeverMoved ? frame - ShadowDrawingSettings.DefaultStaticAfterFrames : frame;
        }
        ref readonly Matrix4x4 localToWorld = ref entry.LocalToWorld;
        bool isMirrored = MeshDraws.IsMirrored(localToWorld);
        traits[row] = isMirrored ? traits[row] | DrawableTraits.Mirrored : traits[row] & ~DrawableTraits.Mirrored;
        bounds.SetBounds(row, localBounds[row].Transform(localToWorld));
        data.ObjectToWorld = localToWorld;
    }

    static void UpdateAppearance(DrawableEntry entry)
    {
        int row = entry.Row;
        IDrawable drawable = entry.Drawable;
        drawable.Describe(ref objects[row]);
        localBounds[row] = drawable.LocalBounds;
        entry.Properties = drawable.Properties is { isEmpty: false } properties ? properties : null;
        entry.SortingKey = drawable.SortingKey;
        UpdateParts(entry);
        bool isSpecial =
            entry.Parts.Length > 1
            || entry.Properties is not null
            || entry.SortingKey != 0
            || entry.PreviousMaterials is not null;
        firstParts[row] = entry.Parts.Length > 0 ? entry.Parts[0] : default;
        traits[row] = drawable.Traits | (isSpecial ? DrawableTraits.HasSpecialData : 0);
        uint layer = entry.Parts.Length > 0 ? 1u << drawable.Layer : 0;
        bounds.SetLayers(row, layer, (traits[row] & DrawableTraits.CastsShadows) != 0);
    }

    static void UpdateParts(DrawableEntry entry)
    {
        ReadOnlySpan<Material?> materials = entry.Drawable.Materials;
        MeshBase? mesh = entry.Drawable.Mesh;
        entry.SetMesh(mesh);
        int count = 0;
        if (mesh.Exists())
        {
            foreach (Material? material in materials)
                count += material.Exists() ? 1 : 0;
        }
        if (entry.Parts.Length != count)
            (entry.Parts, entry.PreviousMaterials) = (count == 0 ? [] : new DrawPart[count], null);
        int next = 0;
        for (int i = 0; next < count; i++)
        {
            if (!materials[i].Exists())
                continue;
            if (Device.CompilesInBackground)
                KeepPreviousMaterial(entry, next, materials[i]!);
            entry.Parts[next++] = new()
            {
                Material = materials[i]!,
                Mesh = mesh!,
                SubMesh = Math.Min(i, mesh!.subMeshCount - 1),
            };
        }
    }

    static void KeepPreviousMaterial(DrawableEntry entry, int index, Material newMaterial)
    {
        Material? previousMaterial = entry.Parts[index].Material;
        if (!previousMaterial.Exists() || previousMaterial.shader == newMaterial.shader)
            return;
        if (entry.PreviousMaterials is null)
        {
            entry.PreviousMaterials = new Material?[entry.Parts.Length];
            entriesWithPreviousMaterials.Add(entry);
        }
        // Keep the material that was recorded first, because those that were set after it may never have been visible.
        entry.PreviousMaterials[index] ??= previousMaterial;
    }

    static void RemoveRow(DrawableEntry entry)
    {
        entry.SetMesh(null);
        Array.Clear(entry.Parts);
        entry.PreviousMaterials = null;
        int row = entry.Row;
        int lastRow = bounds.Count - 1;
        bounds.RemoveAt(row);
        entries[row] = entries[lastRow];
        entries[row].Row = row;
        objects[row] = objects[lastRow];
        localBounds[row] = localBounds[lastRow];
        firstParts[row] = firstParts[lastRow];
        traits[row] = traits[lastRow];
        previousMatrices[row] = previousMatrices[lastRow];
        movedFrames[row] = movedFrames[lastRow];
        entries[lastRow] = null!;
        firstParts[lastRow] = default;
        entry.Row = -1;
        Version++;
    }

    static void Grow()
    {
        int size = Math.Max(64, entries.Length * 2);
        Array.Resize(ref entries, size);
        Array.Resize(ref objects, size);
        Array.Resize(ref localBounds, size);
        Array.Resize(ref firstParts, size);
        Array.Resize(ref traits, size);
        Array.Resize(ref previousMatrices, size);
        Array.Resize(ref movedFrames, size);
    }
}
