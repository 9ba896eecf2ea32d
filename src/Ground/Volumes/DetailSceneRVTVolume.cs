using Engine;

namespace NimbraRenderer.RVT;

/// <summary>The terrain of a small scene: a single part with one material, which can be moved.</summary>
public sealed class DetailSceneRVTVolume : RVTVolumeBase
{
    static readonly Vector2 noTerrain = new(1f, -1f);

    TerrainInfo? terrain;
    TerrainChunkQuadTree? quadTree;
    int mapTileSize;

    /// <summary>The extent of the terrain along x and z.</summary>
    Vector2 size;
    Vector3 appliedOffset;

    /// <summary>The offset by which the scene has been moved since it was initialized.</summary>
    public Vector3 m_OriginOffset;

    /// <summary>Returns the number of tiles along the longer side of the terrain, rounded up to a power of two.</summary>
    public static int CountTiles(Bounds mapBounds, int mapTileSize) =>
        Mathf.NextPowerOfTwo((int)MathF.Ceiling(MathF.Max(mapBounds.size.x, mapBounds.size.z) / mapTileSize));

    /// <param name="mapBounds">The bounds of the terrain, which determine its extent.</param>
    /// <param name="tileHeightInfo">
    /// The minimum and maximum height of each tile, row by row. The number of tiles per row is a power of two.
    /// </param>
    public void InitVolume(
        Vector3 mapOrigin,
        Bounds mapBounds,
        float mapHeightScale,
        TerrainInfo terrain,
        int mapTileSize,
        int physicalTileSize,
        Vector2[]? tileHeightInfo
    )
    {
        size = new(mapBounds.size.x, mapBounds.size.z);
        float maxSize = (float)MaxPagesPerSide * mapTileSize;
        if (physicalTileSize < 1 || !(size.x > 0f && size.x <= maxSize && size.y > 0f && size.y <= maxSize))
        {
            Debug.LogError(
                $"Scene {m_SceneName} has no terrain, or its terrain cannot be divided into tiles of size {mapTileSize} with {physicalTileSize} texels."
            );
            return;
        }
        (m_Position, m_MapHeightScale, this.terrain) = (mapOrigin, mapHeightScale, terrain);
        (this.mapTileSize, m_TileSize) = (mapTileSize, physicalTileSize);
        m_PageTableSize = m_ChunkSizeInTiles = CountTiles(mapBounds, mapTileSize);
        m_MapSize = m_PageTableSize * mapTileSize;
        m_MaxVTMipLevel = int.Min(CoarsestLevel, int.Log2(m_PageTableSize));
        quadTree = new(this, m_PageTableSize, m_MapSize, m_PageTableSize);
        quadTree.UpdateQuadTree(mapOrigin, mapOrigin, GetTileHeights(tileHeightInfo), terrain.heightRange);
        m_Valid = true;
    }

    public override void InitVirtualTextures(VirtualTextureSystem sys, RuntimeVirtualTextureType rvtType)
    {
        // The shader of movable terrain uses coordinates relative to the terrain's original position.
        Material material = terrain!.material;
        Vector3 origin =
            (Vector3)material.GetVector("_RelativeOriginal") * material.GetFloat("_EnableRelativeCoord") - m_OriginOffset;
        ShaderOrigin = new(origin.x, origin.z);
        CreateSpaces(sys, rvtType, mapTileSize, new(m_MapSize / size.x, m_MapSize / size.y), LoadMatFileData);
    }

    /// <summary>Sets the decals and roads on the terrain.</summary>
    public void InitItemInfo(List<ItemRenderInfo> decalInfoList) => quadTree?.UpdateDecals(decalInfoList);

    public override bool ApplyChanges()
    {
        bool hasMoved = !appliedOffset.Equals(m_OriginOffset);
        appliedOffset = m_OriginOffset;
        if (!terrain!.UpdateMaterial())
            return hasMoved;
        RepaintChunk(0, 0);
        return true;
    }

    public override void Update(Vector3 pos, in Matrix4x4 worldMat, in Matrix4x4 projMat)
    {
        ClearRequests();
        // The tree is placed at the original position of the scene.
        Matrix4x4 cameraToWorld = Matrix4x4.Translate(appliedOffset * -1f) * worldMat;
        quadTree!.UpdateVisibility(pos - appliedOffset, GetFrustumPlanes(cameraToWorld, projMat), ignoreCamHeight: true);
        RequestColors(quadTree.GatherRequestInfo(), terrain!);
        RequestHeights(0, 0, terrain!);
    }

    public override void ShowLODInfo(string scenename, bool show) => quadTree?.ShowLODInfo(scenename, show);

    public override void UpdateLODInfo() => quadTree?.UpdateLODInfo();

    MatFileData? LoadMatFileData(int x, int z, int mipLevel, out ItemRenderInfo[]? decalRenderInfo)
    {
        decalRenderInfo = quadTree!.GetIntersectDecals(x, z, mipLevel);
        return null;
    }

    /// <summary>
    /// Returns the minimum and maximum height of each tile. Tiles outside of the terrain have the range
    /// <see cref="noTerrain"/>, because they must not be requested.
    /// </summary>
    Vector2[] GetTileHeights(Vector2[]? heightInfo)
    {
        var heights = new Vector2[m_PageTableSize * m_PageTableSize];
        for (int i = 0; i < heights.Length; i++)
        {
            bool isTerrain = i % m_PageTableSize * mapTileSize < size.x && i / m_PageTableSize * mapTileSize < size.y;
            heights[i] =
                !isTerrain ? noTerrain
                : heightInfo?.Length == heights.Length ? heightInfo[i]
                : terrain!.heightRange;
        }
        return heights;
    }
}
