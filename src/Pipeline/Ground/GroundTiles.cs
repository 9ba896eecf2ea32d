using Engine;
using Engine.Rendering;
using NimbraRenderer.RVT;

namespace NimbraRenderer;

/// <summary>
/// Sets the shader parameters for drawing the terrain of a camera from the tiles of its virtual textures. See
/// content/shaders/include/GroundTiles.glsl.
/// </summary>
static class GroundTiles
{
    const string ColorKeyword = "ENABLE_RVT";
    const string HeightKeyword = "ENABLE_RVT_HEIGHT";
    const string GapsKeyword = "RVT_GAPS";
    const string ClipMapKeyword = "RVT_CLIPMAP";

    static readonly int origin = Shader.PropertyToID("_VTOriginUniform");
    static readonly int colorSize = Shader.PropertyToID("_VTSizeUniform");
    static readonly int maxLevel = Shader.PropertyToID("_VTMaxLevel");
    static readonly int clipMap = Shader.PropertyToID("_ClipMapUniform");
    static readonly int heightSize = Shader.PropertyToID("_VHTSizeUniform");
    static readonly int heightInfo = Shader.PropertyToID("_HeightInfoUniform");
    static readonly int[] layers = [InputIDConst.RVTPhysicalTexture0, InputIDConst.RVTPhysicalTexture1];

    public static void TellShaders(CommandBuffer cmd, NBRPRenderGraph graph)
    {
        VirtualTextureSystem? ground = graph.FrameData.addtionalCameraData.rvtSys;
        bool hasHeights = TellHeights(cmd, ground);
        bool hasTiles = ground is not null && HasTiles(graph, ground);
        bool hasColors = false;
        // GPUs can check for missing tiles at almost no cost. With software rendering, a single missing tile requires blending
        // the entire terrain anyway, so the tiles are only used if they are complete.
        bool isSlow = Screen.window is { Driver.IsSoftware: true };
        bool hasGaps = !isSlow;
        for (int i = 0; hasTiles && i < ground!.SpaceCount(); i++)
        {
            VirtualTextureSpace space = ground.GetSpace(i);
            if (space.Tiles.ContentWorldHeight)
                continue;
            // The worker may not find out which tiles this camera needs until the next frame.
            bool isKnown = ground is { m_Updated: true, IsBehind: false } && !space.PendingData;
            // Tiles from files can take any time to load, so use the space as soon as it is complete, even if the worker is not
            // up to date.
            if (isKnown || space.Settings.isFromFiles)
                space.IsShown = space.IsComplete;
            bool isPartial = !isKnown || space.HasGaps;
            if (!space.IsShown || isPartial && isSlow && !space.Settings.isFromFiles)
                continue;
            hasGaps |= isPartial;
            hasColors = true;
            Tell(cmd, space);
        }
        if (hasColors)
            cmd.SetGlobalVector(origin, ground!.PackedVTOriginUniform);
        cmd.SetKeyword(ColorKeyword, hasColors);
        cmd.SetKeyword(HeightKeyword, hasHeights);
        cmd.SetKeyword(GapsKeyword, hasGaps);
    }

    /// <summary>
    /// Sets the parameters of the height tiles. The shape of open-world terrain is only defined by these tiles, so all cameras
    /// use them. Where tiles are missing, the next coarser ones are used.
    /// </summary>
    static bool TellHeights(CommandBuffer cmd, VirtualTextureSystem? ground)
    {
        if (ground is not { HasHeights: true })
            return false;
        cmd.SetGlobalVector(origin, ground.PackedVTOriginUniform);
        for (int i = 0; i < ground.SpaceCount(); i++)
        {
            VirtualTextureSpace space = ground.GetSpace(i);
            if (!space.Tiles.ContentWorldHeight)
                continue;
            if (space.Tiles.IsCopied && ground.m_Updated && space.PendingData)
                Copy(cmd, space);
            Tell(cmd, space);
        }
        return true;
    }

    /// <summary>
    /// Copies newly loaded height tiles to the texture. This does not depend on the feature that paints the color tiles.
    /// </summary>
    static void Copy(CommandBuffer cmd, VirtualTextureSpace space)
    {
        if (!space.Tiles.MakeRoom())
            return;
        foreach (TileEntry tile in space.Tiles.UploadTiles)
        {
            Rect place = space.Tiles.PlaceOf(tile.pAddress);
            var (x, y, side) = ((int)place.x, (int)place.y, space.Tiles.TileTexels);
            cmd.CopyTexture(tile.heightmap!.Texture(), 0, 0, 0, 0, side, side, space.Tiles.Textures[0], 0, 0, x, y);
            // The terrain had only a rough shape here until now, so update all shadows.
            if (tile.page.Level == space.MaxLevel)
                CascadesInTurn.DrawAllAnew();
        }
        space.Publish();
    }

    /// <summary>
    /// Returns whether the camera draws the terrain from color tiles. Tiles are only created for the main camera; other cameras
    /// blend the terrain layers while drawing.
    /// </summary>
    static bool HasTiles(NBRPRenderGraph graph, VirtualTextureSystem ground)
    {
        Camera camera = graph.FrameData.cameraData.camera;
        bool isMain = camera == Camera.main;
        if (isMain)
            ground.HasPainter = graph.HasActiveRenderFeature<RenderFeatureRVT>();
        // Without the feature that paints tiles, the existing tiles would be outdated.
        bool hasTiles =
            isMain && ground is { HasPainter: true, m_EnableRVT: true } && NimbraAdditionalCameraData.RenderTerrainWithRVT;
        ground.Onlookers.Note(camera, hasTiles);
        return hasTiles;
    }

    static void Tell(CommandBuffer cmd, VirtualTextureSpace space)
    {
        RVTPararms s = space.Settings;
        float texels = s.tilesPerSide * space.Tiles.TileTexels;
        Vector4 size = new(1f / s.tilesPerSide, s.tileSize / texels, s.borderSize / texels, s.pageTableSize);
        if (space.Tiles.ContentWorldHeight)
        {
            cmd.SetGlobalVector(heightSize, size);
            cmd.SetGlobalVector(heightInfo, new(0f, 0f, s.heightRange.x, s.heightRange.y));
            cmd.SetGlobalTexture(InputIDConst.VirtualHeightPageTable, space.PageTable);
            cmd.SetGlobalTexture(InputIDConst.VirtualHeightPhysicalTexture, space.Tiles.Textures[0]);
            return;
        }
        cmd.SetGlobalVector(colorSize, size);
        cmd.SetGlobalFloat(maxLevel, space.MaxLevel);
        cmd.SetKeyword(ClipMapKeyword, space.HasClipMap);
        cmd.SetGlobalVector(clipMap, new(space.ShownCenter.x, space.ShownCenter.y, 0f, ClipMap.Side));
        cmd.SetGlobalTexture(InputIDConst.RVTPageTable, space.PageTable);
        for (int i = 0; i < space.Tiles.Textures.Length; i++)
            cmd.SetGlobalTexture(layers[i], space.Tiles.Textures[i]);
    }
}
