using System.Runtime.InteropServices;
using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

// Determines which lights get shadow map tiles, and the sizes and positions of the tiles.
public static partial class AdditionalLightShadow
{
    const int MinHardTileSize = 8;
    const int MinSoftTileSize = 16;

    /// <summary>
    /// Sorts by size in descending order, which packs the texture tightly. The tiles of a light stay adjacent, in the order of
    /// their faces.
    /// </summary>
    static readonly Comparison<ShadowSlice> compareBySize = static (a, b) =>
        a.RequestedSize != b.RequestedSize ? b.RequestedSize.CompareTo(a.RequestedSize)
        : a.LightIndex != b.LightIndex ? a.LightIndex.CompareTo(b.LightIndex)
        : a.Face.CompareTo(b.Face);

    /// <summary>
    /// Sorts by priority if there is not enough space for all lights: large tiles first, then hard shadows, spot lights, and near
    /// lights.
    /// </summary>
    static readonly Comparison<Request> compareByPriority = static (a, b) =>
        a.TileSize != b.TileSize ? b.TileSize.CompareTo(a.TileSize)
        : a.IsSoft != b.IsSoft ? a.IsSoft.CompareTo(b.IsSoft)
        : a.TileCount != b.TileCount ? a.TileCount.CompareTo(b.TileCount)
        : a.Distance != b.Distance ? a.Distance.CompareTo(b.Distance)
        : a.LightIndex.CompareTo(b.LightIndex);

    static readonly List<RectInt> freeAreas = [];
    static readonly List<Request> requests = [];
    static Light[] requestedLights = [];
    static float[] fadeWeights = [];

    /// <summary>Collects the lights that can cast shadows, in order of priority.</summary>
    static void CollectRequests(NBRPRenderingData frame)
    {
        requests.Clear();
        LightData lights = frame.lightData;
        for (int i = 0; i < lights.visibleLights.Count; i++)
        {
            if (!IsValidShadowLight(lights, i) || lights.GetAdditionalIndex(i) < 0 || !frame.cullResult.HasShadowCasters(i))
                continue;
            VisibleLight light = lights.visibleLights[i];
            Vector3 toLight = (Vector3)light.localToWorldMatrix.GetColumn(3) - frame.cameraData.position;
            requests.Add(
                new()
                {
                    LightIndex = i,
                    TileCount = light.lightType == LightType.Point ? PointLightFaces : 1,
                    TileSize = frame.shadowData.resolution[i],
                    IsSoft = light.light!.shadows == LightShadows.Soft,
                    Distance = toLight.magnitude / frame.shadowData.lightSlots.GetImportanceFactor(light.light),
                }
            );
        }
        requests.Sort(compareByPriority);
    }

    /// <summary>Requests tiles for all lights that fit into the shadow map.</summary>
    static void RequestSlices(NBRPRenderingData frame)
    {
        if (requestedLights.Length < requests.Count)
            (requestedLights, fadeWeights) = (new Light[requests.Count * 2], new float[requests.Count * 2]);
        for (int i = 0; i < requests.Count; i++)
            requestedLights[i] = frame.lightData.visibleLights[requests[i].LightIndex].light!;
        frame.shadowData.lightSlots.AssignSlots(
            requestedLights.AsSpan(0, requests.Count),
            new ShadowMapBudget(frame.shadowData),
            fadeWeights
        );
        for (int i = 0; i < requests.Count; i++)
        {
            Request request = requests[i];
            for (int face = 0; face < request.TileCount && fadeWeights[i] > 0f; face++)
                slices.Add(
                    new()
                    {
                        LightIndex = request.LightIndex,
                        Face = face,
                        RequestedSize = request.TileSize,
                        IsSoft = request.IsSoft,
                        FadeWeight = fadeWeights[i],
                    }
                );
        }
    }

    /// <summary>
    /// Returns the power of two by which the tile sizes must be divided, so that the total area fits into the texture.
    /// </summary>
    static int GetSizeDivisor(long texelCount, long atlasSize)
    {
        int divisor = 1;
        while (atlasSize * atlasSize * divisor * divisor < texelCount)
            divisor *= 2;
        return divisor;
    }

    /// <summary>Assigns positions to all tiles. Returns the power of two by which their requested sizes were divided.</summary>
    static int AtlasLayout(int atlasSize)
    {
        Span<ShadowSlice> tiles = CollectionsMarshal.AsSpan(slices);
        long texelCount = 0;
        foreach (ref readonly ShadowSlice slice in tiles)
            texelCount += (long)slice.RequestedSize * slice.RequestedSize;
        int divisor = GetSizeDivisor(texelCount, atlasSize);
        tiles.Sort(compareBySize);
        while (!TryPlaceTiles(tiles, atlasSize, divisor))
            divisor *= 2;
        return divisor;
    }

    static bool TryPlaceTiles(Span<ShadowSlice> tiles, int atlasSize, int divisor)
    {
        freeAreas.Clear();
        freeAreas.Add(new(0, 0, atlasSize, atlasSize));
        for (int i = 0; i < tiles.Length; i++)
        {
            int size = Math.Max(tiles[i].RequestedSize / divisor, 1);
            int areaIndex = 0;
            while (areaIndex < freeAreas.Count && freeAreas[areaIndex].width < size)
                areaIndex++;
            if (areaIndex == freeAreas.Count)
                return false;
            RectInt area = freeAreas[areaIndex];
            (tiles[i].Data.offsetX, tiles[i].Data.offsetY, tiles[i].Data.resolution) = (area.x, area.y, size);
            freeAreas.RemoveAt(areaIndex);
            // Split the rest of the square into tiles of the same size, row by row.
            int tilesPerRow = area.width / size;
            for (int tileIndex = 1; tileIndex < tilesPerRow * tilesPerRow && tileIndex < tiles.Length - i; tileIndex++)
                freeAreas.Insert(
                    areaIndex + tileIndex - 1,
                    new(area.x + tileIndex % tilesPerRow * size, area.y + tileIndex / tilesPerRow * size, size, size)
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
        public int LightIndex;
        public int TileCount;

        /// <summary>The requested side length of each tile in texels.</summary>
        public int TileSize;
        public bool IsSoft;
        public float Distance;

        /// <summary>
        /// Gets the maximum number by which <see cref="TileSize"/> can be divided before the shadow becomes too coarse.
        /// </summary>
        public readonly int MaxDivisor => TileSize / (IsSoft ? MinSoftTileSize : MinHardTileSize);

        public readonly long TexelCount => (long)TileCount * TileSize * TileSize;
    }

    /// <summary>The remaining tiles and texture area.</summary>
    struct ShadowMapBudget(ShadowData settings) : ILightBudget
    {
        int remainingTiles = Math.Min(MaxSlices, settings.maxShadowSlicesCount);
        int maxDivisor = int.MaxValue;
        long usedTexels;

        public bool TryReserve(int lightIndex)
        {
            Request request = requests[lightIndex];
            int newMaxDivisor = Math.Min(maxDivisor, request.MaxDivisor);
            if (
                request.TileCount > remainingTiles
                || GetSizeDivisor(usedTexels + request.TexelCount, settings.additionalLightsShadowmapWidth) > newMaxDivisor
            )
                return false;
            (maxDivisor, usedTexels) = (newMaxDivisor, usedTexels + request.TexelCount);
            remainingTiles -= request.TileCount;
            return true;
        }
    }
}
