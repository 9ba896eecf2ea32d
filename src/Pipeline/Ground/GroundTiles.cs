using Engine;
using Engine.Rendering;
using NimbraRenderer.RVT;

namespace NimbraRenderer;

/// <summary>Tells shaders whether a camera's ground is drawn from its tiles, and where those are: see content/shaders/include/GroundTiles.glsl.</summary>
static class GroundTiles
{
    const string ColorKeyword = "ENABLE_RVT";
    const string HeightKeyword = "ENABLE_RVT_HEIGHT";
    const string GapsKeyword = "RVT_GAPS";

    static readonly int origin = Shader.PropertyToID("_VTOriginUniform");
    static readonly int colorSize = Shader.PropertyToID("_VTSizeUniform");
    static readonly int maxLevel = Shader.PropertyToID("_VTMaxLevel");
    static readonly int heightSize = Shader.PropertyToID("_VHTSizeUniform");
    static readonly int heightInfo = Shader.PropertyToID("_HeightInfoUniform");
    static readonly int[] layers = [InputIDConst.RVTPhysicalTexture0, InputIDConst.RVTPhysicalTexture1];

    public static void TellShaders(CommandBuffer cmd, NBRPRenderingData frame)
    {
        VirtualTextureSystem? ground = IsFollowed(frame.cameraData.camera) ? frame.addtionalCameraData.rvtSys : null;
        bool hasColors = false;
        bool hasHeights = false;
        bool hasGaps = false;
        for (int i = 0; ground is { m_EnableRVT: true } && i < ground.SpaceCount(); i++)
        {
            VirtualTextureSpace space = ground.GetSpace(i);
            // Of what this camera sees the worker may know only in the next frame.
            bool isKnown = ground.m_Updated && !space.PendingData;
            if (isKnown)
                space.IsShown = space.IsComplete;
            if (!space.IsShown)
                continue;
            hasGaps |= !isKnown || space.HasGaps;
            hasHeights |= space.Tiles.ContentWorldHeight;
            hasColors |= !space.Tiles.ContentWorldHeight;
            Tell(cmd, space);
        }
        if (hasColors || hasHeights)
            cmd.SetGlobalVector(origin, ground!.PackedVTOriginUniform);
        cmd.SetKeyword(ColorKeyword, hasColors);
        cmd.SetKeyword(HeightKeyword, hasHeights);
        cmd.SetKeyword(GapsKeyword, hasGaps);
    }

    /// <summary>The tiles are those that the main camera needs. What others see beside that is blended as it is drawn.</summary>
    static bool IsFollowed(Camera camera) => NimbraAdditionalCameraData.RenderTerrainWithRVT && camera == Camera.main;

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
        cmd.SetGlobalTexture(InputIDConst.RVTPageTable, space.PageTable);
        for (int i = 0; i < space.Tiles.Textures.Length; i++)
            cmd.SetGlobalTexture(layers[i], space.Tiles.Textures[i]);
    }
}
