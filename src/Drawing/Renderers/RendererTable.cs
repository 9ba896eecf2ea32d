using System.Numerics;

namespace Engine.Rendering;

/// <summary>
/// All objects that cameras can draw, in a structure of arrays. Changes are recorded when they happen and processed together
/// before the next culling, so static objects cost nothing.
/// </summary>
static class RendererTable
{
    const int NeverPlaced = int.MinValue;

    static readonly BoundsTable bounds = new();
    static readonly List<DrawableEntry> changed = [];
    static readonly List<MeshBase> reshaped = [];
    static readonly List<DrawableEntry> changing = [];
    static DrawableEntry[] entries = [];
    static ObjectData[] objects = [];
    static Bounds[] localBounds = [];
    static DrawPart[] firstParts = [];
    static DrawableTraits[] traits = [];
    static Matrix4x4[] previous = [];
    static int[] movedFrames = [];

    // For each layer, the number of times that an object was added, removed, moved or changed.
    static readonly long[] changes = new long[32];

    /// <summary>Gets a number that increases when rows have moved to other indices.</summary>
    public static int Version { get; private set; }

    public static int Count => bounds.Count;
    public static BoundsTable Bounds => bounds;
    public static ReadOnlySpan<ObjectData> Objects => objects;
    public static ReadOnlySpan<DrawPart> FirstParts => firstParts;
    public static ReadOnlySpan<DrawableTraits> Traits => traits;
    public static ReadOnlySpan<DrawableEntry> Entries => entries;

    /// <summary>Returns a number that changes whenever an object on one of the layers changes.</summary>
    public static long ChangesOn(uint layers)
    {
        long sum = 0;
        for (uint left = layers; left != 0; left &= left - 1)
            sum += changes[BitOperations.TrailingZeroCount(left)];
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
            movedFrames[entry.Row] = NeverPlaced;
        }
        entry.Changes &= ~EntryChanges.Removed;
        Note(entry, EntryChanges.Moved | EntryChanges.Looks);
    }

    /// <summary>Removes an entry. The row stays until the next culling, because a frame in progress may still use it.</summary>
    public static void Remove(DrawableEntry entry)
    {
        if (entry.Row >= 0)
            Note(entry, EntryChanges.Removed);
    }

    public static void Note(DrawableEntry entry, EntryChanges change)
    {
        if ((entry.Changes & EntryChanges.Listed) == 0)
            changed.Add(entry);
        entry.Changes |= change | EntryChanges.Listed;
    }

    /// <summary>Records that the bounds or sub-meshes of a visible mesh have changed.</summary>
    public static void NoteShape(MeshBase mesh)
    {
        mesh.IsReshaped = true;
        reshaped.Add(mesh);
    }

    /// <summary>Returns whether the object or its vertices moved since the previous frame.</summary>
    public static bool HasMotion(int row) =>
        (traits[row] & DrawableTraits.HasMotion) != 0 && (HasMoved(row) || firstParts[row].Mesh is { HasMotion: true });

    /// <summary>Returns whether the object's transform changed since the previous frame.</summary>
    public static bool HasMoved(int row) => movedFrames[row] == Time.frameCount;

    /// <summary>Returns whether neither the object nor its vertices have moved for a number of frames.</summary>
    public static bool HasRested(int row, int frames) =>
        Time.frameCount - movedFrames[row] >= frames && (firstParts[row].Mesh?.FramesAtRest ?? frames) >= frames;

    /// <summary>Returns the transform that an object had before its last movement.</summary>
    public static ref readonly Matrix4x4 PlaceBefore(int row) => ref previous[row];

    /// <summary>Processes all recorded changes.</summary>
    public static void Refresh()
    {
        foreach (MeshBase mesh in reshaped)
        {
            mesh.IsReshaped = false;
            for (DrawableEntry? entry = mesh.ShownBy; entry is not null; entry = entry.NextShowing)
                Note(entry, EntryChanges.Looks);
        }
        reshaped.Clear();
        foreach (DrawableEntry entry in changed)
        {
            EntryChanges what = entry.Changes;
            entry.Changes = EntryChanges.None;
            CountChange(entry.Row);
            NoteLeft(entry.Row);
            if ((what & EntryChanges.Removed) != 0)
            {
                RemoveRow(entry);
                continue;
            }
            try
            {
                Read(entry, what);
            }
            catch (Exception e)
            {
                // Hide an object whose script fails, so that the others are still drawn.
                bounds.SetLayers(entry.Row, 0);
                Debug.LogException(e, entry.Drawable as Object);
            }
        }
        changed.Clear();
    }

    /// <summary>Discards the previous materials after everything was drawn with the new ones.</summary>
    public static void ForgetFormer()
    {
        foreach (DrawableEntry entry in changing)
            entry.Former = null;
        changing.Clear();
    }

    static void Read(DrawableEntry entry, EntryChanges what)
    {
        if ((what & EntryChanges.Looks) != 0)
        {
            ReadLooks(entry);
            CountChange(entry.Row);
        }
        else if ((traits[entry.Row] & DrawableTraits.InWorld) != 0)
            localBounds[entry.Row] = entry.Drawable.LocalBounds;
        ReadPlace(entry);
    }

    static void CountChange(int row)
    {
        uint layer = bounds.Layers(row);
        if (layer != 0)
            changes[BitOperations.TrailingZeroCount(layer)]++;
    }

    static void NoteLeft(int row)
    {
        bool isCaster = bounds.Layers(row) != 0 && (traits[row] & DrawableTraits.CastsShadows) != 0;
        if (isCaster && HasRested(row, ShadowDrawingSettings.Rest))
            LeftPlaces.Add(bounds.GetBounds(row), movedFrames[row]);
    }

    static void ReadPlace(DrawableEntry entry)
    {
        int row = entry.Row;
        ref ObjectData data = ref objects[row];
        int frame = Time.frameCount;
        if (movedFrames[row] != frame)
        {
            previous[row] = data.ObjectToWorld;
            // A new object has not moved, so it counts as static from the start.
            movedFrames[row] = movedFrames[row] == NeverPlaced ? frame - ShadowDrawingSettings.Rest : frame;
        }
        ref readonly Matrix4x4 place = ref entry.LocalToWorld;
        bool isMirrored = MeshDraws.Mirrors(place);
        traits[row] = isMirrored ? traits[row] | DrawableTraits.Mirrored : traits[row] & ~DrawableTraits.Mirrored;
        bounds.SetBounds(row, localBounds[row].Transform(place));
        data.ObjectToWorld = place;
    }

    static void ReadLooks(DrawableEntry entry)
    {
        int row = entry.Row;
        IDrawable drawable = entry.Drawable;
        drawable.Describe(ref objects[row]);
        localBounds[row] = drawable.LocalBounds;
        entry.Properties = drawable.Properties is { isEmpty: false } properties ? properties : null;
        entry.SortingKey = drawable.SortingKey;
        ReadParts(entry);
        bool isSpecial =
            entry.Parts.Length > 1 || entry.Properties is not null || entry.SortingKey != 0 || entry.Former is not null;
        firstParts[row] = entry.Parts.Length > 0 ? entry.Parts[0] : default;
        traits[row] = drawable.Traits | (isSpecial ? DrawableTraits.Special : 0);
        uint layer = entry.Parts.Length > 0 ? 1u << drawable.Layer : 0;
        bounds.SetLayers(row, layer, (traits[row] & DrawableTraits.CastsShadows) != 0);
    }

    static void ReadParts(DrawableEntry entry)
    {
        ReadOnlySpan<Material?> materials = entry.Drawable.Materials;
        MeshBase? mesh = entry.Drawable.Mesh;
        entry.Show(mesh);
        int count = 0;
        if (mesh.Exists())
        {
            foreach (Material? material in materials)
                count += material.Exists() ? 1 : 0;
        }
        if (entry.Parts.Length != count)
            (entry.Parts, entry.Former) = (count == 0 ? [] : new DrawPart[count], null);
        int next = 0;
        for (int i = 0; next < count; i++)
        {
            if (!materials[i].Exists())
                continue;
            if (Device.DrawsNewThingsLater)
                KeepFormer(entry, next, materials[i]!);
            entry.Parts[next++] = new()
            {
                Material = materials[i]!,
                Mesh = mesh!,
                SubMesh = Math.Min(i, mesh!.subMeshCount - 1),
            };
        }
    }

    static void KeepFormer(DrawableEntry entry, int part, Material next)
    {
        Material? worn = entry.Parts[part].Material;
        if (!worn.Exists() || worn.shader == next.shader)
            return;
        if (entry.Former is null)
        {
            entry.Former = new Material?[entry.Parts.Length];
            changing.Add(entry);
        }
        // Keep the older material, because the one in between may never have been visible.
        entry.Former[part] ??= worn;
    }

    static void RemoveRow(DrawableEntry entry)
    {
        entry.Show(null);
        Array.Clear(entry.Parts);
        entry.Former = null;
        int row = entry.Row;
        int last = bounds.Count - 1;
        bounds.RemoveAt(row);
        entries[row] = entries[last];
        entries[row].Row = row;
        objects[row] = objects[last];
        localBounds[row] = localBounds[last];
        firstParts[row] = firstParts[last];
        traits[row] = traits[last];
        previous[row] = previous[last];
        movedFrames[row] = movedFrames[last];
        entries[last] = null!;
        firstParts[last] = default;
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
        Array.Resize(ref previous, size);
        Array.Resize(ref movedFrames, size);
    }
}
