using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;

namespace Engine.Rendering;

/// <summary>
/// The lights that each visible object is lit by: up to eight, the strongest at its place first. Lights are tested against
/// all boxes at once, so an object out of every light's reach costs nothing.
/// </summary>
sealed class ObjectLights
{
    const int MaxPerObject = 8;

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
        for (int i = 0; i < all.Length; i++)
        {
            if (numbers[i] is < 0 or > byte.MaxValue)
                continue;
            if (all[i].lightType == LightType.Directional)
                GiveToAll(visible.Length, numbers[i], all[i]);
            else
                GiveToNear(numbers[i], all[i]);
        }
        for (int i = 0; i < visible.Length; i++)
            lists[i].Dropped = memory.ThresholdOf(visible[i], lists[i].Dropped);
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
        FrustumPlanes around = FrustumPlanes.Around(new(center, Vector3.one * (2f * light.range)));
        float strength = Strength(light);
        BoundsTable table = RendererTable.Bounds;
        int count = table.Collect(around, uint.MaxValue, touched);
        foreach (int row in touched.AsSpan(0, count))
        {
            if (places[row] < 0)
                continue;
            Bounds box = table.GetBounds(row);
            Vector3 nearest = Vector3.Max(box.min, Vector3.Min(box.max, center));
            float distance = (nearest - center).sqrMagnitude;
            float reach = light.range * light.range;
            if (distance < reach)
                lists[places[row]].Add(number, strength * (1f - distance / reach) / (1f + distance));
        }
    }

    /// <summary>Large objects, such as the ground, have many lamps equally near: there the ones count that matter to the picture.</summary>
    static float Strength(in VisibleLight light) =>
        MathF.Max(GradingMath.Luminance((Vector4)light.finalColor), 1e-6f) * MathF.Max(light.weight, 1e-6f);

    /// <summary>Eight lights in order of their strength, packed as <see cref="ObjectData.Lights"/> wants them.</summary>
    public struct ObjectList
    {
        // One more than there is room for: those before it fade out as they come near to it.
        [InlineArray(MaxPerObject + 1)]
        struct Strengths
        {
            float first;
        }

        Strengths strengths;

        public ulong Numbers { get; private set; }
        public int Count { get; private set; }

        /// <summary>How strong the first light is for which there is no place.</summary>
        public float Dropped
        {
            readonly get => strengths[MaxPerObject];
            set => strengths[MaxPerObject] = value;
        }

        /// <summary>What the object gets of each light, a byte each.</summary>
        public readonly ulong Shares
        {
            get
            {
                if (Dropped == 0f)
                    return ulong.MaxValue;
                ulong shares = 0;
                for (int i = 0; i < MaxPerObject; i++)
                    shares |= (ulong)(byte)(Fading.Share(strengths[i], Dropped) * 255f + 0.5f) << i * 8;
                return shares;
            }
        }

        public void Add(int number, float strength)
        {
            int place = Count;
            while (place > 0 && strengths[place - 1] < strength)
                place--;
            if (place == MaxPerObject)
            {
                Dropped = MathF.Max(Dropped, strength);
                return;
            }
            for (int i = Count; i > place; i--)
                strengths[i] = strengths[i - 1];
            strengths[place] = strength;
            Count = Math.Min(Count + 1, MaxPerObject);
            ulong before = Numbers & (1ul << place * 8) - 1;
            ulong after = place == MaxPerObject - 1 ? 0 : Numbers >> place * 8 << (place + 1) * 8;
            Numbers = before | (ulong)(byte)number << place * 8 | after;
        }
    }
}
