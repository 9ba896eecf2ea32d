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
/// Property values by ID, as used by materials, property blocks, compute shaders and the global values. Numbers are stored in one
/// array of 32-bit words, so that accessing existing properties does not allocate memory.
/// </summary>
/// <param name="isIndexed">
/// Whether to find values through a table instead of a linear search. Use it for sheets with hundreds of values.
/// </param>
[StoredAs(typeof(PropertySheetFormat))]
sealed class PropertySheet(bool isIndexed = false)
{
    /// <summary>A special mip level for a texture that is clamped at its edges instead of repeated.</summary>
    public const int ClampedMip = -1;

    struct Slot
    {
        public ValueKind Kind;
        public int Offset;
        public int Length;

        /// <summary>The number of reserved words, which is the length of the longest value so far.</summary>
        public int Capacity;
        public int Mip;
        public object? Resource;
    }

    int[] ids = new int[8];
    Slot[] slots = new Slot[8];
    uint[] words = new uint[32];
    int[] slotIndices = [];
    int wordCount;

    public int Count { get; private set; }

    /// <summary>Gets a number that changes with every change of a value.</summary>
    public int Version { get; private set; }

    /// <summary>
    /// Gets or sets a keyword that is enabled for draws with these values, or 0 for none. It is not affected by changes of the
    /// values and not copied with them.
    /// </summary>
    public int Keyword { get; set; }

    public ReadOnlySpan<int> Ids => ids.AsSpan(0, Count);

    public bool Has(int id) => FindSlot(id) >= 0;

    public ValueKind GetKind(int id) => FindSlot(id) is >= 0 and var i ? slots[i].Kind : ValueKind.None;

    /// <summary>Returns whether the value is a single number, vector or matrix, not an array.</summary>
    public bool IsSingle(int id) =>
        TryGet(id, out var kind, out var value)
        && value.Length
            == kind switch
            {
                ValueKind.Vector => 4,
                ValueKind.Matrix => 16,
                _ => 1,
            };

    /// <summary>Gets a numeric value. Returns false if the property is not set, or is a texture or buffer.</summary>
    public bool TryGet(int id, out ValueKind kind, out ReadOnlySpan<uint> value)
    {
        int i = FindSlot(id);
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
    /// Gets a texture or buffer, or null if it was set to null or destroyed. Returns false if the sheet does not contain the
    /// property.
    /// </summary>
    public bool TryGet<T>(int id, out T? resource, out int mip)
        where T : Object
    {
        int i = FindSlot(id);
        if (i < 0)
        {
            resource = null;
            mip = 0;
            return false;
        }
        resource = slots[i].Resource is T existing && existing.Exists() ? existing : null;
        mip = slots[i].Mip;
        return true;
    }

    public Texture? GetTexture(int id) => TryGet(id, out Texture? texture, out _) ? texture : null;

    public bool Set<T>(int id, ValueKind kind, T value)
        where T : unmanaged => Set(id, kind, MemoryMarshal.Cast<T, uint>(new ReadOnlySpan<T>(in value)));

    /// <summary>Sets a numeric value. Returns whether it changed.</summary>
    public bool Set(int id, ValueKind kind, ReadOnlySpan<uint> value)
    {
        if (id <= 0)
            return false;
        ref Slot slot = ref GetOrAddSlot(id);
        if (slot.Kind == kind && slot.Length == value.Length && value.SequenceEqual(words.AsSpan(slot.Offset, slot.Length)))
            return false;
        if (slot.Capacity < value.Length)
        {
            slot.Offset = wordCount;
            slot.Capacity = value.Length;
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
        ref Slot slot = ref GetOrAddSlot(id);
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
            if (isIndexed)
                slotIndices[id] = 0;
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

    int FindSlot(int id) =>
        !isIndexed ? Ids.IndexOf(id)
        : (uint)id < (uint)slotIndices.Length ? slotIndices[id] - 1
        : -1;

    ref Slot GetOrAddSlot(int id)
    {
        int i = FindSlot(id);
        if (i >= 0)
            return ref slots[i];
        if (Count == ids.Length)
        {
            Array.Resize(ref ids, Count * 2);
            Array.Resize(ref slots, Count * 2);
        }
        if (isIndexed)
        {
            if (id >= slotIndices.Length)
                Array.Resize(ref slotIndices, Math.Max(id + 1, Math.Max(slotIndices.Length * 2, 256)));
            slotIndices[id] = Count + 1;
        }
        ids[Count] = id;
        slots[Count] = default;
        return ref slots[Count++];
    }
}
