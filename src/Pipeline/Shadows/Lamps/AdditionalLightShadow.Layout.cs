using System.Runtime.InteropServices;
using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

// Determines which lights get shadow map tiles, and the sizes and positions of the tiles.
public static partial class AdditionalLightShadow
{
    const int SmallestHardTile = 8;
    const int SmallestSoftTile = 16;

    /// <summary>
    /// Sorts by size in descending order, which packs the texture tightly. The tiles of a light stay adjacent, in the order of
    /// their faces.
    /// </summary>
    static readonly Comparison<ShadowSlice> bySize = static (a, b) =>
        a.Wanted != b.Wanted ? b.Wanted.CompareTo(a.Wanted)
        : a.Light != b.Light ? a.Light.CompareTo(b.Light)
        : a.Face.CompareTo(b.Face);

    /// <summary>
    /// Sorts by priority if there is not enough space for all lights: large tiles first, then hard shadows, spot lights, and near
    /// lights.
    /// </summary>
    static readonly Comparison<Request> byWorth = static (a, b) =>
        a.Wanted != b.Wanted ? b.Wanted.CompareTo(a.Wanted)
        : a.IsSoft != b.IsSoft ? a.IsSoft.CompareTo(b.IsSoft)
        : a.Tiles != b.Tiles ? a.Tiles.CompareTo(b.Tiles)
        : a.Distance != b.Distance ? a.Distance.CompareTo(b.Distance)
        : a.Light.CompareTo(b.Light);

    static readonly List<RectInt> m_UnusedAtlasSquareAreas = [];
    static readonly List<Request> requests = [];
    static Light[] lamps = [];
    static float[] shares = [];

    /// <summary>Collects the lights that can cast shadows, in order of priority.</summary>
    static void CollectRequests(NBRPRenderingData frame)
    {
        requests.Clear();
        LightData lights = frame.lightData;
        for (int i = 0; i < lights.visibleLights.Count; i++)
        {
            if (!IsValidShadowLight(lights, i) || lights.AdditionalNumberOf(i) < 0 || !frame.cullResult.HasShadowCasters(i))
                continue;
            VisibleLight light = lights.visibleLights[i];
            Vector3 way = (Vector3)light.localToWorldMatrix.GetColumn(3) - frame.cameraData.position;
            requests.Add(
                new()
                {
                    Light = i,
                    Tiles = light.lightType == LightType.Point ? FacesOfPoint : 1,
                    Wanted = frame.shadowData.resolution[i],
                    IsSoft = light.light!.shadows == LightShadows.Soft,
                    Distance = way.magnitude / frame.shadowData.lampPlaces.FavourOf(light.light),
                }
            );
        }
        requests.Sort(byWorth);
    }

    /// <summary>Requests tiles for all lights that fit into the shadow map.</summary>
    static void RequestSlices(NBRPRenderingData frame)
    {
        if (lamps.Length < requests.Count)
            (lamps, shares) = (new Light[requests.Count * 2], new float[requests.Count * 2]);
        for (int i = 0; i < requests.Count; i++)
            lamps[i] = frame.lightData.visibleLights[requests[i].Light].light!;
        frame.shadowData.lampPlaces.Share(lamps.AsSpan(0, requests.Count), new Room(frame.shadowData), shares);
        for (int i = 0; i < requests.Count; i++)
        {
            Request request = requests[i];
            for (int face = 0; face < request.Tiles && shares[i] > 0f; face++)
                slices.Add(
                    new()
                    {
                        Light = request.Light,
                        Face = face,
                        Wanted = request.Wanted,
                        IsSoft = request.IsSoft,
                        Share = shares[i],
                    }
                );
        }
    }

    /// <summary>Returns the divisor of the tile sizes with which the total area fits into the texture.</summary>
    static int ScaleFor(long texels, long atlasSize)
    {
        int scale = 1;
        while (atlasSize * atlasSize * scale * scale < texels)
            scale *= 2;
        return scale;
    }

    /// <summary>Assigns positions to all tiles. Returns the final divisor of the tile sizes.</summary>
    static int AtlasLayout(int atlasSize)
    {
        Span<ShadowSlice> all = CollectionsMarshal.AsSpan(slices);
        long texels = 0;
        foreach (ref readonly ShadowSlice slice in all)
            texels += (long)slice.Wanted * slice.Wanted;
        int scale = ScaleFor(texels, atlasSize);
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
            // Split the rest of the square into tiles of the same size, row by row.
            int across = area.width / size;
            for (int part = 1; part < across * across && part < all.Length - i; part++)
                m_UnusedAtlasSquareAreas.Insert(
                    free + part - 1,
                    new(area.x + part % across * size, area.y + part / across * size, size, size)
                );
        }
        return true;
    }

    /// <summary>Reduces the texture to the size that the tiles need.</summary>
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

    /// <summary>A light that can cast shadows.</summary>
    struct Request
    {
        /// <summary>The index of the light in the visible lights.</summary>
        public int Light;
        public int Tiles;

        /// <summary>The requested side length of each tile in texels.</summary>
        public int Wanted;
        public bool IsSoft;
        public float Distance;

        /// <summary>Gets the maximum divisor with which a tile is still usable.</summary>
        public readonly int MostScale => Wanted / (IsSoft ? SmallestSoftTile : SmallestHardTile);

        public readonly long Texels => (long)Tiles * Wanted * Wanted;
    }

    /// <summary>The remaining tiles and texture area.</summary>
    struct Room(ShadowData settings) : IRoomForLamps
    {
        int tiles = Math.Min(MaxSlices, settings.maxShadowSlicesCount);
        int mostScale = int.MaxValue;
        long texels;

        public bool TryTake(int lamp)
        {
            Request request = requests[lamp];
            int most = Math.Min(mostScale, request.MostScale);
            if (request.Tiles > tiles || ScaleFor(texels + request.Texels, settings.additionalLightsShadowmapWidth) > most)
                return false;
            (mostScale, texels) = (most, texels + request.Texels);
            tiles -= request.Tiles;
            return true;
        }
    }
}
