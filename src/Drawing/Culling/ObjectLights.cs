using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;

namespace Engine.Rendering;

/// <summary>
/// The lights that each visible object is lit by: up to eight, the strongest at its place first. Lights are tested against
/// all boxes at once, so an object out of every light's reach costs nothing.
/// </summary>
sealed partial class ObjectLights
{
    const int MaxPerObject = LampsOfObject.Most;

    int[] touched = [];
    int[] places = [];
    ObjectList[] lists = [];

    public ref readonly ObjectList this[int index] => ref lists[index];

    /// <summary>Makes the lists anew. Without any light to spread it returns false and the lists are not to be read.</summary>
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

    /// <summary>How strong a lamp is at the side of a box that is nearest to it; 0 beyond its reach.</summary>
    static float StrengthAt(in VisibleLight light, in Bounds box)
    {
        Vector3 center = light.localToWorldMatrix.GetColumn(3);
        var nearest = Vector3.Max(box.min, Vector3.Min(box.max, center));
        float distance = (nearest - center).sqrMagnitude;
        float reach = light.range * light.range;
        return Strength(light) * MathF.Max(1f - distance / reach, 0f) / (1f + distance);
    }

    /// <summary>Large objects, such as the ground, have many lamps equally near: there the ones count that matter to the picture.</summary>
    static float Strength(in VisibleLight light) => light.light!.Brightness * MathF.Max(light.weight, 1e-6f);

    /// <summary>Eight lights in order of their strength, packed as <see cref="ObjectData.Lights"/> wants them.</summary>
    public struct ObjectList
    {
        [InlineArray(MaxPerObject)]
        struct Strengths
        {
            float first;
        }

        Strengths strengths;

        // A byte each; full ones have 0 here.
        ulong missing;

        public ulong Numbers { get; private set; }
        public int Count { get; private set; }

        /// <summary>What the object gets of each light, a byte each.</summary>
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

        /// <summary>Puts a light into a place, whatever is there.</summary>
        public void Set(int place, int number, float share)
        {
            ulong mask = 255ul << place * 8;
            Numbers = Numbers & ~mask | (ulong)(byte)number << place * 8;
            missing = missing & ~mask | (ulong)(byte)(Mathf.Clamp01(1f - share) * 255f + 0.5f) << place * 8;
        }
    }
}
