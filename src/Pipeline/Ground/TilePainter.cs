/*
 * Records the draw commands for one tile; RenderFeatureRVT calls Paint for a pending tile and
 * executes the commands right after. Paint binds the textures, limits the viewport to the tile and
 * takes either the height or the color path. Both paths use Draw, which throws if a mesh, material
 * or pass is missing, so that the caller can clear the commands and reject just this tile.
 */
using Engine;
using Engine.Rendering;
using NimbraRenderer.RVT;

namespace NimbraRenderer;

/// <summary>
/// Renders a tile of the terrain directly to its position in the virtual textures: first the terrain, then the objects on it.
/// Materials need a pass "PreBlend" for this, and terrain materials also "BakeHeightToVirtualTexture" if heights are required.
/// </summary>
static class TilePainter
{
    const string ColorPass = "PreBlend";
    const string HeightPass = "BakeHeightToVirtualTexture";

    /// <summary>The vertical margin in meters, because objects on the terrain can extend above and below it.</summary>
    const float VerticalMargin = 100f;

    static readonly int preBlendRect = Shader.PropertyToID("_PreBlendRect");
    static readonly int worldPosition = Shader.PropertyToID("_WorldPos");
    static readonly int terrainNormalMap = Shader.PropertyToID("_TerrainNormalMap");
    static readonly int groundBelow = Shader.PropertyToID("_GroundBelow");
    static readonly int heightInfo = Shader.PropertyToID("_HeightInfoUniform");

    // The bindings for one and for two textures.
    static readonly TargetBinding[] bindings = [CreateBinding(1), CreateBinding(2)];

    public static void Paint(CommandBuffer cmd, VirtualTexturePhysicalSpace space, TileEntry tile)
    {
        Bind(cmd, space.Textures);
        cmd.SetViewport(space.GetTileRect(tile.pAddress));
        cmd.SetGlobalVector(worldPosition, new(tile.world.x, tile.world.y, tile.world.width, tile.world.height));
        if (space.ContentWorldHeight)
            PaintHeight(cmd, space, tile);
        else
            PaintColor(cmd, space, tile);
    }

    static void PaintColor(CommandBuffer cmd, VirtualTexturePhysicalSpace space, TileEntry tile)
    {
        cmd.SetGlobalVector(preBlendRect, new(tile.uv.x, tile.uv.y, tile.uv.width, tile.uv.height));
        cmd.SetGlobalTexture(terrainNormalMap, tile.NormalMap is { } map && map.Exists() ? map : Texture2D.normalTexture);
        // The fullscreen triangle needs no camera: with identity matrices it fills the viewport,
        // which is the tile.
        cmd.SetViewProjection(Matrix4x4.identity, Matrix4x4.identity);
        Draw(cmd, NBRPDrawUtils.FullscreenTriangle, Matrix4x4.identity, tile.Material, ColorPass);
        if (tile.itemInfo is null)
            return;
        SetTopView(cmd, space, tile);
        Rect tileRect = space.GetTileRect(tile.pAddress);
        int tileSize = space.TileSizeWithBorder;
        var copy = RenderTexture.GetTemporary(new(tileSize, tileSize, space.Textures[0].graphicsFormat, 0));
        cmd.SetGlobalTexture(groundBelow, copy);
        foreach (ItemRenderInfo item in tile.itemInfo)
        {
            // The object is drawn by its own renderer after it has been enabled again.
            if (item.WasDisabled)
                item.ExcludeFromTiles();
            if (!item.CanBePainted)
                continue;
            // A shader cannot reliably read the texture it draws to, so it gets a copy of the
            // tile. The copy is renewed before each object, so that a second object also sees the
            // first one below it.
            cmd.CopyTexture(space.Textures[0], 0, 0, (int)tileRect.x, (int)tileRect.y, tileSize, tileSize, copy, 0, 0, 0, 0);
            Draw(cmd, item.mesh, item.worldMat, item.material, ColorPass);
        }
        RenderTexture.ReleaseTemporary(copy);
    }

    static void PaintHeight(CommandBuffer cmd, VirtualTexturePhysicalSpace space, TileEntry tile)
    {
        // The same layout as in TerrainTileParameters, which sets this property for drawing with
        // the finished tiles. Change both together.
        cmd.SetGlobalVector(heightInfo, new(0f, 0f, space.HeightRange.x, space.HeightRange.y));
        cmd.ClearColor(0, Color.clear);
        SetTopView(cmd, space, tile);
        Draw(cmd, tile.mesh, tile.worldMat, tile.Material, HeightPass);
    }

    /// <summary>Sets a view from above, with x to the right and z up.</summary>
    static void SetTopView(CommandBuffer cmd, VirtualTexturePhysicalSpace space, TileEntry tile)
    {
        var (height, minHeight) = (space.HeightRange.x, space.HeightRange.y);
        Vector2 corner = tile.world.position + space.ShaderOrigin;
        // The vectors are columns: world z becomes view y, and world height becomes view z. With a
        // lowest height of -50 and a span of 300, a point at height 250 gets z = 0 and one at -50
        // gets z = -300.
        var view = new Matrix4x4(
            new(1f, 0f, 0f, 0f),
            new(0f, 0f, 1f, 0f),
            new(0f, 1f, 0f, 0f),
            new(-corner.x, -corner.y, -minHeight - height, 1f)
        );
        // The view looks along negative z, so the margin widens both ends. In the example above,
        // heights from -150 to 350 are visible.
        cmd.SetViewProjection(
            view,
            Matrix4x4.Ortho(0f, tile.world.width, 0f, tile.world.height, -VerticalMargin, height + VerticalMargin)
        );
    }

    static void Draw(CommandBuffer cmd, Mesh? mesh, in Matrix4x4 model, Material? material, string pass)
    {
        if (!mesh.Exists() || !material.Exists())
            throw new InvalidOperationException("the mesh or the material was destroyed");
        int index = material.FindPass(pass);
        if (index < 0)
            throw new InvalidOperationException($"{material} has no pass \"{pass}\"");
        cmd.DrawMesh(mesh, model, material, 0, index);
    }

    static void Bind(CommandBuffer cmd, RenderTexture[] textures)
    {
        // One texture uses entry 0 and two use entry 1. No other count has a binding.
        TargetBinding binding = bindings[textures.Length - 1];
        for (int i = 0; i < textures.Length; i++)
            binding.Colors[i] = textures[i];
        cmd.SetRenderTarget(binding);
        // The bindings are static and would otherwise keep references to the textures after the
        // terrain is gone. Clear them only after SetRenderTarget has been called.
        Array.Clear(binding.Colors);
    }

    /// <summary>
    /// Load and Store preserve the other tiles, since a tile covers only part of a texture. No
    /// depth buffer is bound, so the order of the draws decides what ends up on top.
    /// </summary>
    static TargetBinding CreateBinding(int layers) =>
        new(
            new RenderTargetId[layers],
            [.. Enumerable.Repeat(LoadAction.Load, layers)],
            [.. Enumerable.Repeat(StoreAction.Store, layers)],
            RenderTargetId.None,
            LoadAction.DontCare,
            StoreAction.DontCare
        );
}
