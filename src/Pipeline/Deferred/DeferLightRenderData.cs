using System.Runtime.InteropServices;
using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>The lights of a frame, sorted by type for the deferred path.</summary>
public struct DeferLightRenderData
{
    /// <summary>The offset of a light type that does not occur in the frame.</summary>
    public const ushort k_InvalidLightOffset = ushort.MaxValue;

    const int TypeCount = (int)LightType.Disc + 1;

    static readonly ushort[] offsets = new ushort[TypeCount];
    static ushort[] sortedLights = new ushort[64];

    /// <summary>The indices of the lights in <see cref="visibleLights"/>, grouped by type: spot, directional, point.</summary>
    public ArraySegment<ushort> stencilVisLights;

    /// <summary>
    /// The offset of the first light of each type in <see cref="stencilVisLights"/>, or <see cref="k_InvalidLightOffset"/>.
    /// </summary>
    public ushort[] stencilVisLightOffsets;
    public List<VisibleLight> visibleLights;
    public int mainLightIndex;
    public NBRPRenderingData FrameData;

    /// <summary>
    /// Collects the lights of a frame. Always returns true. The arrays are shared and only valid until the next call.
    /// </summary>
    public bool SetupDeferLights(NBRPRenderGraph graph)
    {
        FrameData = graph.FrameData;
        visibleLights = FrameData.lightData.visibleLights;
        mainLightIndex = FrameData.lightData.mainLightIndex;
        if (sortedLights.Length < visibleLights.Count)
            sortedLights = new ushort[visibleLights.Count * 2];
        ReadOnlySpan<VisibleLight> lights = CollectionsMarshal.AsSpan(visibleLights);
        int count = 0;
        for (int type = 0; type < TypeCount; type++)
        {
            int first = count;
            // The other types only exist as baked lights.
            if ((LightType)type is LightType.Spot or LightType.Directional or LightType.Point)
                for (int i = 0; i < lights.Length; i++)
                    if (lights[i].lightType == (LightType)type)
                        sortedLights[count++] = (ushort)i;
            offsets[type] = count > first ? (ushort)first : k_InvalidLightOffset;
        }
        stencilVisLights = new(sortedLights, 0, count);
        stencilVisLightOffsets = offsets;
        return true;
    }

    /// <summary>Returns the indices of all lights of a type.</summary>
    public readonly ReadOnlySpan<ushort> GetLights(LightType type)
    {
        int first = stencilVisLightOffsets[(int)type];
        if (first == k_InvalidLightOffset)
            return default;
        int end = first;
        while (end < stencilVisLights.Count && visibleLights[stencilVisLights[end]].lightType == type)
            end++;
        return stencilVisLights.AsSpan(first, end - first);
    }
}
