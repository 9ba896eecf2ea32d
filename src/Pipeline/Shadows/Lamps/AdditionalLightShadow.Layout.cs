using System.Runtime.InteropServices;
using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

// Which lamps get tiles, how large these are, and where they lie.
public static partial class AdditionalLightShadow
{
    const int SmallestHardTile = 8;
    const int SmallestSoftTile = 16;

    /// <summary>Larger tiles come first, so that they leave no gaps; those of one lamp stay together in the order of its faces.</summary>
    static readonly Comparison<ShadowSlice> bySize = static (a, b) =>
        a.Wanted != b.Wanted ? b.Wanted.CompareTo(a.Wanted)
        : a.Light != b.Light ? a.Light.CompareTo(b.Light)
        : a.Face.CompareTo(b.Face);

    static readonly List<RectInt> m_UnusedAtlasSquareAreas = [];

    /// <summary>
    /// Asks for the tiles of the lamps that matter most to the picture, which come first among the visible lights. Returns the weight of
    /// the first that there is no room for, 0 when all have theirs.
    /// </summary>
    static float RequestSlices(NBRPRenderingData frame)
    {
        LightData lights = frame.lightData;
        int most = Math.Min(MaxSlices, frame.shadowData.maxShadowSlicesCount);
        for (int i = 0; i < lights.visibleLights.Count; i++)
        {
            if (!IsValidShadowLight(lights, i))
                continue;
            VisibleLight light = lights.visibleLights[i];
            int count = TilesOf(light);
            if (slices.Count + count > most || lights.AdditionalNumberOf(i) < 0)
                return light.weight;
            if (!frame.cullResult.HasShadowCasters(i))
                continue;
            for (int face = 0; face < count; face++)
                slices.Add(
                    new()
                    {
                        Light = i,
                        Face = face,
                        Wanted = frame.shadowData.resolution[i],
                        IsSoft = light.light!.shadows == LightShadows.Soft,
                    }
                );
        }
        return 0f;
    }

    static int TilesOf(in VisibleLight light) => light.lightType == LightType.Point ? FacesOfPoint : 1;

    /// <summary>By how much tiles have to shrink to fit. Lamps whose tiles would then show nothing any more lose them.</summary>
    static int FindScale(NBRPRenderingData frame, ref float dropped)
    {
        while (slices.Count > 0)
        {
            long area = 0;
            int smallest = int.MaxValue;
            foreach (ref readonly ShadowSlice slice in Slices)
            {
                area += (long)slice.Wanted * slice.Wanted;
                smallest = Math.Min(smallest, slice.Wanted / (slice.IsSoft ? SmallestSoftTile : SmallestHardTile));
            }
            long size = frame.shadowData.additionalLightsShadowmapWidth;
            int scale = 1;
            while (size * size * scale * scale < area)
                scale *= 2;
            if (smallest >= scale)
                return scale;
            VisibleLight last = frame.lightData.visibleLights[slices[^1].Light];
            int count = TilesOf(last);
            slices.RemoveRange(slices.Count - count, count);
            dropped = last.weight;
        }
        return 1;
    }

    /// <summary>Gives every tile its place, and returns by how much they have shrunk in the end.</summary>
    static int AtlasLayout(int atlasSize, int scale)
    {
        Span<ShadowSlice> all = CollectionsMarshal.AsSpan(slices);
        all.Sort(bySize);
        while (!Place(all, atlasSize, scale))
            scale *= 2;
        return scale;
    }

    static bool Place(Span<ShadowSlice> all, int atlasSize, int scale)
    {
        m_UnusedAtlasSquareAreas.Clear();
        m_UnusedAtlasSquareAreas.Add(new(0, 0, atlasSize, atlasSize));
        for (int i = 0; i < all.Length; i++)
        {
            int size = Math.Max(all[i].Wanted / scale, 1);
            int free = 0;
            while (free < m_UnusedAtlasSquareAreas.Count && m_UnusedAtlasSquareAreas[free].width < size)
                free++;
            if (free == m_UnusedAtlasSquareAreas.Count)
                return false;
            RectInt area = m_UnusedAtlasSquareAreas[free];
            (all[i].Data.offsetX, all[i].Data.offsetY, all[i].Data.resolution) = (area.x, area.y, size);
            m_UnusedAtlasSquareAreas.RemoveAt(free);
            // The rest of the square serves the next tiles, row by row.
            int across = area.width / size;
            for (int part = 1; part < across * across && part < all.Length - i; part++)
                m_UnusedAtlasSquareAreas.Insert(
                    free + part - 1,
                    new(area.x + part % across * size, area.y + part / across * size, size, size)
                );
        }
        return true;
    }

    /// <summary>The texture is no larger than its tiles need.</summary>
    static void OptimizeRTSize()
    {
        int width = 0;
        int height = 0;
        foreach (ref readonly ShadowSlice slice in Slices)
        {
            width = Math.Max(width, slice.Data.offsetX + slice.Data.resolution);
            height = Math.Max(height, slice.Data.offsetY + slice.Data.resolution);
        }
        renderTargetWidth = Mathf.NextPowerOfTwo(width);
        renderTargetHeight = Mathf.NextPowerOfTwo(height);
    }
}
