using System.Runtime.InteropServices;

namespace Engine.Rendering;

enum ValueKind : byte
{
    None,
    Float,
    Int,
    Vector,
    Matrix,
    Texture,
    Buffer,
}

/// <summary>
/// Values by property id, as materials, property blocks, compute shaders and the globals keep them. Numbers lie in one
/// array of 32-bit words, so that setting and reading them costs no managed memory once a property exists.
/// </summary>
/// <param name="large">Finds values through a table by id instead of a search: for sheets with hundreds of them.</param>
[StoredAs(typeof(PropertySheetFormat))]
sealed class PropertySheet(bool large = false)
{
    /// <summary>In the place of a level, for a texture that is read as if it did not repeat.</summary>
    public const int EndsAtEdges = -1;

    struct Slot
    {
        public ValueKind Kind;
        public int Offset;
        public int Length;

        /// <summary>The words at the offset that belong to the slot: as many as its longest value had.</summary>
        public int Room;
        public int Mip;
        public object? Resource;
    }

    int[] ids = new int[8];
    Slot[] slots = new Slot[8];
    uint[] words = new uint[32];
    int[] places = [];
    int wordCount;

    public int Count { get; private set; }

    /// <summary>Changes whenever a value does.</summary>
    public int Version { get; private set; }

    /// <summary>The one that is switched on for what the values are for; 0: none. It stays when they change, and is not copied with them.</summary>
    public int Keyword { get; set; }

    public ReadOnlySpan<int> Ids => ids.AsSpan(0, Count);

    public bool Has(int id) => Find(id) >= 0;

    public ValueKind KindOf(int id) => Find(id) is >= 0 and var i ? slots[i].Kind : ValueKind.None;

    /// <summary>True for one number, vector or matrix, false for an array of them.</summary>
    public bool IsSingle(int id) =>
        TryGet(id, out var kind, out var value)
        && value.Length
            == kind switch
            {
                ValueKind.Vector => 4,
                ValueKind.Matrix => 16,
                _ => 1,
            };

    /// <summary>A number or numbers; false when the property is not set, or is a texture or buffer.</summary>
    public bool TryGet(int id, out ValueKind kind, out ReadOnlySpan<uint> value)
    {
        int i = Find(id);
        if (i < 0 || slots[i].Kind >= ValueKind.Texture)
        {
            kind = default;
            value = default;
            return false;
        }
        ref Slot slot = ref slots[i];
        kind = slot.Kind;
        value = words.AsSpan(slot.Offset, slot.Length);
        return true;
    }

    public T Get<T>(int id, T fallback = default)
        where T : unmanaged
    {
        if (!TryGet(id, out _, out var value))
            return fallback;
        var bytes = MemoryMarshal.AsBytes(value);
        T result = default;
        var target = MemoryMarshal.AsBytes(new Span<T>(ref result));
        bytes[..Math.Min(bytes.Length, target.Length)].CopyTo(target);
        return result;
    }

    /// <summary>
    /// The texture or buffer that the sheet holds for the property: null when that is none or has been destroyed. False
    /// when the sheet says nothing about it.
    /// </summary>
    public bool TryGet<T>(int id, out T? resource, out int mip)
        where T : Object
    {
        int i = Find(id);
        if (i < 0)
        {
            resource = null;
            mip = 0;
            return false;
        }
        resource = slots[i].Resource is T found && found.Exists() ? found : null;
        mip = slots[i].Mip;
        return true;
    }

    public Texture? GetTexture(int id) => TryGet(id, out Texture? texture, out _) ? texture : null;

    public bool Set<T>(int id, ValueKind kind, T value)
        where T : unmanaged => Set(id, kind, MemoryMarshal.Cast<T, uint>(new ReadOnlySpan<T>(in value)));

    /// <summary>True when the value changed.</summary>
    public bool Set(int id, ValueKind kind, ReadOnlySpan<uint> value)
    {
        if (id <= 0)
            return false;
        ref Slot slot = ref Open(id);
        if (slot.Kind == kind && slot.Length == value.Length && value.SequenceEqual(words.AsSpan(slot.Offset, slot.Length)))
            return false;
        if (slot.Room < value.Length)
        {
            slot.Offset = wordCount;
            slot.Room = value.Length;
            wordCount += value.Length;
            if (wordCount > words.Length)
                Array.Resize(ref words, Math.Max(wordCount, words.Length * 2));
        }
        slot.Kind = kind;
        slot.Length = value.Length;
        slot.Resource = null;
        value.CopyTo(words.AsSpan(slot.Offset));
        Version++;
        return true;
    }

    public bool Set(int id, ValueKind kind, object? resource, int mip = 0)
    {
        if (id <= 0)
            return false;
        ref Slot slot = ref Open(id);
        if (slot.Kind == kind && ReferenceEquals(slot.Resource, resource) && slot.Mip == mip)
            return false;
        slot.Kind = kind;
        slot.Resource = resource;
        slot.Mip = mip;
        Version++;
        return true;
    }

    public void Clear()
    {
        if (Count == 0)
            return;
        foreach (int id in Ids)
            if (large)
                places[id] = 0;
        Array.Clear(slots, 0, Count);
        Count = wordCount = 0;
        Version++;
    }

    public void CopyFrom(PropertySheet other)
    {
        for (int i = 0; i < other.Count; i++)
        {
            ref Slot slot = ref other.slots[i];
            if (slot.Kind >= ValueKind.Texture)
                Set(other.ids[i], slot.Kind, slot.Resource, slot.Mip);
            else
                Set(other.ids[i], slot.Kind, other.words.AsSpan(slot.Offset, slot.Length));
        }
    }

    int Find(int id) =>
        !large ? Ids.IndexOf(id)
        : (uint)id < (uint)places.Length ? places[id] - 1
        : -1;

    ref Slot Open(int id)
    {
        int i = Find(id);
        if (i >= 0)
            return ref slots[i];
        if (Count == ids.Length)
        {
            Array.Resize(ref ids, Count * 2);
            Array.Resize(ref slots, Count * 2);
        }
        if (large)
        {
            if (id >= places.Length)
                Array.Resize(ref places, Math.Max(id + 1, Math.Max(places.Length * 2, 256)));
            places[id] = Count + 1;
        }
        ids[Count] = id;
        slots[Count] = default;
        return ref slots[Count++];
    }
}
