using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;

namespace Engine.Rendering;

/// <summary>
/// The lights of each visible object: up to eight, sorted by their strength at the object. Each light is tested against the
/// bounds of all objects at once, so objects out of range cost nothing.
/// </summary>
sealed partial class ObjectLights
{
    const int MaxPerObject = LampsOfObject.Most;

    int[] touched = [];
    int[] places = [];
    ObjectList[] lists = [];

    public ref readonly ObjectList this[int index] => ref lists[index];

    /// <summary>Rebuilds the lists. Returns false if there are no lights to assign; the lists must not be read then.</summary>
    public bool Build(VisibleLights lights, ReadOnlySpan<int> visible, LampMemory memory)
    {
        Span<VisibleLight> all = CollectionsMarshal.AsSpan(lights.List);
        ReadOnlySpan<int> numbers = lights.IndexMap;
        if (numbers.IndexOfAnyExcept(-1) < 0 || visible.Length == 0)
            return false;
        Prepare(visible);
        lightOf.AsSpan().Fill(-1);
        for (int i = 0; i < all.Length; i++)
        {
            if (numbers[i] is < 0 or > byte.MaxValue || all[i].share == 0f)
                continue;
            lightOf[numbers[i]] = i;
            if (all[i].lightType == LightType.Directional)
                GiveToAll(visible.Length, numbers[i], all[i]);
            else
                GiveToNear(numbers[i], all[i]);
        }
        for (int i = 0; i < visible.Length; i++)
            GiveOutPlaces(ref lists[i], visible[i], all, memory);
        return true;
    }

    void Prepare(ReadOnlySpan<int> visible)
    {
        int rows = RendererTable.Count;
        if (touched.Length < rows)
        {
            touched = new int[rows * 2];
            places = new int[rows * 2];
        }
        if (lists.Length < visible.Length)
            lists = new ObjectList[visible.Length * 2];
        places.AsSpan(0, rows).Fill(-1);
        for (int i = 0; i < visible.Length; i++)
            places[visible[i]] = i;
        lists.AsSpan(0, visible.Length).Clear();
    }

    void GiveToAll(int count, int number, in VisibleLight light)
    {
        float strength = Strength(light) * 1e6f;
        for (int i = 0; i < count; i++)
            lists[i].Add(number, strength);
    }

    void GiveToNear(int number, in VisibleLight light)
    {
        Vector3 center = light.localToWorldMatrix.GetColumn(3);
        var around = FrustumPlanes.Around(new(center, Vector3.one * (2f * light.range)));
        BoundsTable table = RendererTable.Bounds;
        int count = table.Collect(around, uint.MaxValue, touched);
        foreach (int row in touched.AsSpan(0, count))
            if (places[row] >= 0 && StrengthAt(light, table.GetBounds(row)) is > 0f and var strength)
                lists[places[row]].Add(number, strength);
    }

    /// <summary>Returns the strength of a local light at the nearest point of a box, or 0 out of its range.</summary>
    static float StrengthAt(in VisibleLight light, in Bounds box)
    {
        Vector3 center = light.localToWorldMatrix.GetColumn(3);
        var nearest = Vector3.Max(box.min, Vector3.Min(box.max, center));
        float distance = (nearest - center).sqrMagnitude;
        float reach = light.range * light.range;
        return Strength(light) * MathF.Max(1f - distance / reach, 0f) / (1f + distance);
    }

    /// <summary>
    /// Returns the strength of a light, weighted by its importance for the view. Large objects such as terrain are equally close
    /// to many lights, so the importance decides there.
    /// </summary>
    static float Strength(in VisibleLight light) => light.light!.Brightness * MathF.Max(light.weight, 1e-6f);

    /// <summary>Up to eight lights, sorted by strength and packed as in <see cref="ObjectData.Lights"/>.</summary>
    public struct ObjectList
    {
        [InlineArray(MaxPerObject)]
        struct Strengths
        {
            float first;
        }

        Strengths strengths;

        // The inverted fade weights, one byte each: 0 is full strength.
        ulong missing;

        public ulong Numbers { get; private set; }
        public int Count { get; private set; }

        /// <summary>Gets the fade weights of the lights, one byte each.</summary>
        public readonly ulong Shares => ~missing;

        public readonly int NumberAt(int place) => (byte)(Numbers >> place * 8);

        public readonly float StrengthAt(int place) => strengths[place];

        public readonly float ShareAt(int place) => (byte)(Shares >> place * 8) / 255f;

        public void Add(int number, float strength)
        {
            int place = Count;
            while (place > 0 && strengths[place - 1] < strength)
                place--;
            if (place == MaxPerObject)
                return;
            Count = Math.Min(Count + 1, MaxPerObject);
            for (int i = Count - 1; i > place; i--)
                strengths[i] = strengths[i - 1];
            strengths[place] = strength;
            ulong before = Numbers & (1ul << place * 8) - 1;
            ulong after = place == MaxPerObject - 1 ? 0 : Numbers >> place * 8 << (place + 1) * 8;
            Numbers = before | (ulong)(byte)number << place * 8 | after;
        }

        /// <summary>Replaces the light in a slot.</summary>
        public void Set(int place, int number, float share)
        {
            ulong mask = 255ul << place * 8;
            Numbers = Numbers & ~mask | (ulong)(byte)number << place * 8;
            missing = missing & ~mask | (ulong)(byte)(Mathf.Clamp01(1f - share) * 255f + 0.5f) << place * 8;
        }
    }
}
