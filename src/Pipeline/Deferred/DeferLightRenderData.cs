using System.Runtime.InteropServices;
using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>The lights of a frame in order of their type, as the deferred path draws them.</summary>
public struct DeferLightRenderData
{
    /// <summary>Stands for the first light of a type that the frame has none of.</summary>
    public const ushort k_InvalidLightOffset = ushort.MaxValue;

    const int Types = (int)LightType.Disc + 1;

    static readonly ushort[] offsets = new ushort[Types];
    static ushort[] order = new ushort[64];

    /// <summary>The places of the lights among the visible ones, type after type: spot, directional, point.</summary>
    public ArraySegment<ushort> stencilVisLights;

    /// <summary>For each type of light, where its lights begin.</summary>
    public ushort[] stencilVisLightOffsets;
    public List<VisibleLight> visibleLights;
    public int mainLightIndex;
    public NBRPRenderingData FrameData;

    /// <summary>The arrays are good until the next frame is prepared.</summary>
    public bool SetupDeferLights(NBRPRenderGraph graph)
    {
        FrameData = graph.FrameData;
        visibleLights = FrameData.lightData.visibleLights;
        mainLightIndex = FrameData.lightData.mainLightIndex;
        if (order.Length < visibleLights.Count)
            order = new ushort[visibleLights.Count * 2];
        ReadOnlySpan<VisibleLight> lights = CollectionsMarshal.AsSpan(visibleLights);
        int count = 0;
        for (int type = 0; type < Types; type++)
        {
            int first = count;
            // The other types are baked only.
            if ((LightType)type is LightType.Spot or LightType.Directional or LightType.Point)
                for (int i = 0; i < lights.Length; i++)
                    if (lights[i].lightType == (LightType)type)
                        order[count++] = (ushort)i;
            offsets[type] = count > first ? (ushort)first : k_InvalidLightOffset;
        }
        stencilVisLights = new(order, 0, count);
        stencilVisLightOffsets = offsets;
        return true;
    }

    /// <summary>The places of all lights of a type.</summary>
    public readonly ReadOnlySpan<ushort> Of(LightType type)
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
