using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;

namespace Engine.Rendering;

/// <summary>
/// The lights of each visible object: up to eight, sorted by their strength at the object. Each light is tested against the
/// bounds of all objects at once, so objects out of range cost nothing.
/// </summary>
sealed partial class ObjectLights
{
    const int MaxLights = FadingLights.MaxCount;

    int[] rowsInRange = [];
    int[] listIndices = [];
    LightList[] lists = [];

    public ref readonly LightList this[int index] => ref lists[index];

    /// <summary>Rebuilds the lists. Returns false if there are no lights to assign; the lists must not be read then.</summary>
    public bool Build(VisibleLights lights, ReadOnlySpan<int> visible, LightHistory history)
    {
        Span<VisibleLight> visibleLights = CollectionsMarshal.AsSpan(lights.Lights);
        ReadOnlySpan<int> lightIndices = lights.IndexMap;
        if (lightIndices.IndexOfAnyExcept(-1) < 0 || visible.Length == 0)
            return false;
        Prepare(visible);
        visibleLightIndices.AsSpan().Fill(-1);
        for (int i = 0; i < visibleLights.Length; i++)
        {
            if (lightIndices[i] is < 0 or > byte.MaxValue || visibleLights[i].fadeWeight == 0f)
                continue;
            visibleLightIndices[lightIndices[i]] = i;
            if (visibleLights[i].lightType == LightType.Directional)
                AddToAll(visible.Length, lightIndices[i], visibleLights[i]);
            else
                AddToNearby(lightIndices[i], visibleLights[i]);
        }
        for (int i = 0; i < visible.Length; i++)
            AssignSlots(ref lists[i], visible[i], visibleLights, history);
        return true;
    }

    void Prepare(ReadOnlySpan<int> visible)
    {
        int rows = RendererTable.Count;
        if (rowsInRange.Length < rows)
        {
            rowsInRange = new int[rows * 2];
            listIndices = new int[rows * 2];
        }
        if (lists.Length < visible.Length)
            lists = new LightList[visible.Length * 2];
        listIndices.AsSpan(0, rows).Fill(-1);
        for (int i = 0; i < visible.Length; i++)
            listIndices[visible[i]] = i;
        lists.AsSpan(0, visible.Length).Clear();
    }

    void AddToAll(int count, int lightIndex, in VisibleLight light)
    {
        float strength = GetStrength(light) * 1e6f;
        for (int i = 0; i < count; i++)
            lists[i].Add(lightIndex, strength);
    }

    void AddToNearby(int lightIndex, in VisibleLight light)
    {
        Vector3 center = light.localToWorldMatrix.GetColumn(3);
        var planes = FrustumPlanes.FromBounds(new(center, Vector3.one * (2f * light.range)));
        BoundsTable table = RendererTable.Bounds;
        int count = table.Collect(planes, uint.MaxValue, rowsInRange);
        foreach (int row in rowsInRange.AsSpan(0, count))
            if (listIndices[row] >= 0 && GetStrengthAt(light, table.GetBounds(row)) is > 0f and var strength)
                lists[listIndices[row]].Add(lightIndex, strength);
    }

    /// <summary>Returns the strength of a local light at the nearest point of a box, or 0 out of its range.</summary>
    static float GetStrengthAt(in VisibleLight light, in Bounds bounds)
    {
        Vector3 center = light.localToWorldMatrix.GetColumn(3);
        var nearest = Vector3.Max(bounds.min, Vector3.Min(bounds.max, center));
        float squaredDistance = (nearest - center).sqrMagnitude;
        float squaredRange = light.range * light.range;
        return GetStrength(light) * MathF.Max(1f - squaredDistance / squaredRange, 0f) / (1f + squaredDistance);
    }

    /// <summary>
    /// Returns the strength of a light, weighted by its importance for the view. Large objects such as terrain are equally close
    /// to many lights, so the importance decides there.
    /// </summary>
    static float GetStrength(in VisibleLight light) => light.light!.Brightness * MathF.Max(light.weight, 1e-6f);

    /// <summary>Up to eight lights, sorted by strength and packed as in <see cref="ObjectData.LightIndices"/>.</summary>
    public struct LightList
    {
        [InlineArray(MaxLights)]
        struct Strengths
        {
            float first;
        }

        Strengths strengths;

        // The inverted fade weights, one byte each: 0 is full strength.
        ulong invertedWeights;

        public ulong LightIndices { get; private set; }
        public int Count { get; private set; }

        /// <summary>Gets the fade weights of the lights, one byte each.</summary>
        public readonly ulong FadeWeights => ~invertedWeights;

        public readonly int GetLightIndex(int slot) => (byte)(LightIndices >> slot * 8);

        public readonly float GetStrength(int slot) => strengths[slot];

        public readonly float GetFadeWeight(int slot) => (byte)(FadeWeights >> slot * 8) / 255f;

        public void Add(int lightIndex, float strength)
        {
            int slot = Count;
            while (slot > 0 && strengths[slot - 1] < strength)
                slot--;
            if (slot == MaxLights)
                return;
            Count = Math.Min(Count + 1, MaxLights);
            for (int i = Count - 1; i > slot; i--)
                strengths[i] = strengths[i - 1];
            strengths[slot] = strength;
            ulong lowerBytes = LightIndices & (1ul << slot * 8) - 1;
            ulong upperBytes = slot == MaxLights - 1 ? 0 : LightIndices >> slot * 8 << (slot + 1) * 8;
            LightIndices = lowerBytes | (ulong)(byte)lightIndex << slot * 8 | upperBytes;
        }

        public void Set(int slot, int lightIndex, float weight)
        {
            ulong mask = 255ul << slot * 8;
            LightIndices = LightIndices & ~mask | (ulong)(byte)lightIndex << slot * 8;
            invertedWeights = invertedWeights & ~mask | (ulong)(byte)(Mathf.Clamp01(1f - weight) * 255f + 0.5f) << slot * 8;
        }
    }
}
