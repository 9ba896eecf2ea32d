using Engine;

namespace NimbraRenderer.RVT;

/// <summary>The terrain of a small scene: a single part with one material, which can be moved.</summary>
public sealed class DetailSceneRVTVolume : RVTVolumeBase
{
    static readonly Vector2 noGround = new(1f, -1f);

    TerrainInfo? ground;
    TerrainChunkQuadTree? m_QuadTree;
    int m_MapTileSize;

    /// <summary>The extent of the terrain along x and z.</summary>
    Vector2 size;
    Vector3 offset;

    /// <summary>The offset by which the scene has been moved since it was initialized.</summary>
    public Vector3 m_OriginOffset;

    /// <summary>Returns the number of tiles per side, including those outside of the terrain.</summary>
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
        TerrainInfo ground,
        int mapTileSize,
        int physicalTileSize,
        Vector2[]? tileHeightInfo
    )
    {
        size = new(mapBounds.size.x, mapBounds.size.z);
        float longest = (float)MostPages * mapTileSize;
        if (physicalTileSize < 1 || !(size.x > 0f && size.x <= longest && size.y > 0f && size.y <= longest))
        {
            Debug.LogError(
                $"Scene {m_SceneName} has no terrain, or its terrain cannot be divided into tiles of size {mapTileSize} with {physicalTileSize} texels."
            );
            return;
        }
        (m_Position, m_MapHeightScale, this.ground) = (mapOrigin, mapHeightScale, ground);
        (m_MapTileSize, m_TileSize) = (mapTileSize, physicalTileSize);
        m_PageTableSize = m_ChunkSizeInTiles = CountTiles(mapBounds, mapTileSize);
        m_MapSize = m_PageTableSize * mapTileSize;
        m_MaxVTMipLevel = int.Min(CoarsestLevel, int.Log2(m_PageTableSize));
        m_QuadTree = new(this, m_PageTableSize, m_MapSize, m_PageTableSize);
        m_QuadTree.UpdateQuadTree(mapOrigin, mapOrigin, HeightsWhereGroundIs(tileHeightInfo), ground.heights);
        m_Valid = true;
    }

    public override void InitVirtualTextures(VirtualTextureSystem sys, RuntimeVirtualTextureType rvtType)
    {
        // The shader of movable terrain uses coordinates relative to the terrain's original position.
        Material material = ground!.material;
        Vector3 origin =
            (Vector3)material.GetVector("_RelativeOriginal") * material.GetFloat("_EnableRelativeCoord") - m_OriginOffset;
        ShadedFrom = new(origin.x, origin.z);
        MakeSpaces(sys, rvtType, m_MapTileSize, new(m_MapSize / size.x, m_MapSize / size.y), LoadMatFileData);
    }

    /// <summary>Sets the decals and roads on the terrain.</summary>
    public void InitItemInfo(List<ItemRenderInfo> decalInfoList) => m_QuadTree?.UpdateDecals(decalInfoList);

    public override bool TakeChanges()
    {
        bool hasMoved = !offset.Equals(m_OriginOffset);
        offset = m_OriginOffset;
        if (!ground!.TakeNewMaterial())
            return hasMoved;
        PaintAnew(0, 0);
        return true;
    }

    public override void Update(Vector3 pos, in Matrix4x4 worldMat, in Matrix4x4 projMat)
    {
        ForgetRequests();
        // The tree is placed at the original position of the scene.
        Matrix4x4 camera = Matrix4x4.Translate(offset * -1f) * worldMat;
        m_QuadTree!.UpdateVisibility(pos - offset, PlanesOf(camera, projMat), ignoreCamHeight: true);
        AskForColor(m_QuadTree.GatherRequestInfo(), ground!);
        AskForHeights(0, 0, ground!);
    }

    public override void ShowLODInfo(string scenename, bool show) => m_QuadTree?.ShowLODInfo(scenename, show);

    public override void UpdateLODInfo() => m_QuadTree?.UpdateLODInfo();

    MatFileData? LoadMatFileData(int x, int z, int mipLevel, out ItemRenderInfo[]? decalRenderInfo)
    {
        decalRenderInfo = m_QuadTree!.GetIntersectDecals(x, z, mipLevel);
        return null;
    }

    /// <summary>Returns the height table without the tiles outside of the terrain, which must not be requested.</summary>
    Vector2[] HeightsWhereGroundIs(Vector2[]? known)
    {
        var heights = new Vector2[m_PageTableSize * m_PageTableSize];
        for (int i = 0; i < heights.Length; i++)
        {
            bool isGround = i % m_PageTableSize * m_MapTileSize < size.x && i / m_PageTableSize * m_MapTileSize < size.y;
            heights[i] =
                !isGround ? noGround
                : known?.Length == heights.Length ? known[i]
                : ground!.heights;
        }
        return heights;
    }
}
