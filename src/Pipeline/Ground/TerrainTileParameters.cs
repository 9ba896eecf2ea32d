using Engine;
using Engine.Rendering;
using NimbraRenderer.RVT;

namespace NimbraRenderer;

/// <summary>
/// Sets the shader parameters for drawing the terrain of a camera from the tiles of its virtual textures. See
/// content/shaders/include/GroundTiles.glsl.
/// </summary>
static class TerrainTileParameters
{
    const string ColorKeyword = "ENABLE_RVT";
    const string HeightKeyword = "ENABLE_RVT_HEIGHT";
    const string GapsKeyword = "RVT_GAPS";
    const string ClipMapKeyword = "RVT_CLIPMAP";

    static readonly int vtOrigin = Shader.PropertyToID("_VTOriginUniform");
    static readonly int vtSize = Shader.PropertyToID("_VTSizeUniform");
    static readonly int maxLevel = Shader.PropertyToID("_VTMaxLevel");
    static readonly int clipMap = Shader.PropertyToID("_ClipMapUniform");
    static readonly int vhtSize = Shader.PropertyToID("_VHTSizeUniform");
    static readonly int heightInfo = Shader.PropertyToID("_HeightInfoUniform");
    static readonly int[] colorTextures = [InputIDConst.RVTPhysicalTexture0, InputIDConst.RVTPhysicalTexture1];

    public static void SetShaderParameters(CommandBuffer cmd, NBRPRenderGraph graph)
    {
        VirtualTextureSystem? terrain = graph.FrameData.addtionalCameraData.rvtSys;
        bool hasHeights = SetHeightParameters(cmd, terrain);
        bool usesTiles = terrain is not null && UsesTiles(graph, terrain);
        bool hasColors = false;
        // GPUs can check for missing tiles at almost no cost. With software rendering, a single missing tile requires blending
        // the entire terrain anyway, so the tiles are only used if they are complete.
        bool isSoftware = Screen.window is { Driver.IsSoftware: true };
        bool hasGaps = !isSoftware;
        for (int i = 0; usesTiles && i < terrain!.SpaceCount(); i++)
        {
            VirtualTextureSpace space = terrain.GetSpace(i);
            if (space.Tiles.ContentWorldHeight)
                continue;
            // The worker may not find out which tiles this camera needs until the next frame.
            bool isUpToDate = terrain is { m_Updated: true, IsOutdated: false } && !space.PendingData;
            // Tiles from files can take any time to load, so use the space as soon as it is complete, even if the worker is not
            // up to date.
            if (isUpToDate || space.Settings.isStreamed)
                space.IsDisplayable = space.IsComplete;
            bool hasSpaceGaps = !isUpToDate || space.HasGaps;
            if (!space.IsDisplayable || hasSpaceGaps && isSoftware && !space.Settings.isStreamed)
                continue;
            hasGaps |= hasSpaceGaps;
            hasColors = true;
            SetSpaceParameters(cmd, space);
        }
        if (hasColors)
            cmd.SetGlobalVector(vtOrigin, terrain!.PackedVTOriginUniform);
        cmd.SetKeyword(ColorKeyword, hasColors);
        cmd.SetKeyword(HeightKeyword, hasHeights);
        cmd.SetKeyword(GapsKeyword, hasGaps);
    }

    /// <summary>
    /// Sets the parameters of the height tiles. Returns false if the terrain has none. The shape of open-world terrain is only
    /// defined by these tiles, so all cameras use them. Where tiles are missing, the next coarser ones are used.
    /// </summary>
    static bool SetHeightParameters(CommandBuffer cmd, VirtualTextureSystem? terrain)
    {
        if (terrain is not { HasHeights: true })
            return false;
        cmd.SetGlobalVector(vtOrigin, terrain.PackedVTOriginUniform);
        for (int i = 0; i < terrain.SpaceCount(); i++)
        {
            VirtualTextureSpace space = terrain.GetSpace(i);
            if (!space.Tiles.ContentWorldHeight)
                continue;
            if (space.Tiles.IsCopied && terrain.m_Updated && space.PendingData)
                CopyHeightTiles(cmd, space);
            SetSpaceParameters(cmd, space);
        }
        return true;
    }

    /// <summary>
    /// Copies newly loaded height tiles to the texture. This does not depend on the feature that paints the color tiles.
    /// </summary>
    static void CopyHeightTiles(CommandBuffer cmd, VirtualTextureSpace space)
    {
        if (!space.Tiles.CreateNextTexture())
            return;
        foreach (TileEntry tile in space.Tiles.UploadTiles)
        {
            Rect rect = space.Tiles.GetTileRect(tile.pAddress);
            var (x, y, size) = ((int)rect.x, (int)rect.y, space.Tiles.TileSizeWithBorder);
            cmd.CopyTexture(tile.heightmap!.Texture(), 0, 0, 0, 0, size, size, space.Tiles.Textures[0], 0, 0, x, y);
            // The terrain had only a rough shape here until now, so update all shadows.
            if (tile.page.Level == space.MaxLevel)
                AlternatingCascades.InvalidateAll();
        }
        space.UploadPageTable();
    }

    /// <summary>
    /// Registers the camera, and returns whether it draws the terrain from color tiles. Tiles are only created for the main
    /// camera; other cameras blend the terrain layers while drawing.
    /// </summary>
    static bool UsesTiles(NBRPRenderGraph graph, VirtualTextureSystem terrain)
    {
        Camera camera = graph.FrameData.cameraData.camera;
        bool isMain = camera == Camera.main;
        if (isMain)
            terrain.HasPainter = graph.HasActiveRenderFeature<RenderFeatureRVT>();
        // Without the feature that paints tiles, the existing tiles would be outdated.
        bool usesTiles =
            isMain && terrain is { HasPainter: true, m_EnableRVT: true } && NimbraAdditionalCameraData.RenderTerrainWithRVT;
        terrain.Cameras.Register(camera, usesTiles);
        return usesTiles;
    }

    static void SetSpaceParameters(CommandBuffer cmd, VirtualTextureSpace space)
    {
        RVTPararms s = space.Settings;
        float textureSize = s.tilesPerSide * space.Tiles.TileSizeWithBorder;
        Vector4 size = new(1f / s.tilesPerSide, s.tileSize / textureSize, s.borderSize / textureSize, s.pageTableSize);
        if (space.Tiles.ContentWorldHeight)
        {
            cmd.SetGlobalVector(vhtSize, size);
            cmd.SetGlobalVector(heightInfo, new(0f, 0f, s.heightRange.x, s.heightRange.y));
            cmd.SetGlobalTexture(InputIDConst.VirtualHeightPageTable, space.PageTable);
            cmd.SetGlobalTexture(InputIDConst.VirtualHeightPhysicalTexture, space.Tiles.Textures[0]);
            return;
        }
        cmd.SetGlobalVector(vtSize, size);
        cmd.SetGlobalFloat(maxLevel, space.MaxLevel);
        cmd.SetKeyword(ClipMapKeyword, space.HasClipMap);
        cmd.SetGlobalVector(clipMap, new(space.UploadedCenter.x, space.UploadedCenter.y, 0f, ClipMap.WindowSize));
        cmd.SetGlobalTexture(InputIDConst.RVTPageTable, space.PageTable);
        for (int i = 0; i < space.Tiles.Textures.Length; i++)
            cmd.SetGlobalTexture(colorTextures[i], space.Tiles.Textures[i]);
    }
}
