/*
 * Draws the main light's shadow casters into a texture of 2048 by 2048, one 1024 tile for each of
 * four cascades, and sets the globals by which receivers look them up. Draw first decides whether
 * there are shadows at all, then renders tile by tile while collecting matrices and radii, and at
 * last calls SetReceivers, which sends those arrays. The texture is made at first need and lives
 * until Release.
 */
namespace Engine.Rendering;

/// <summary>The main light's shadow map: four cascades in the quarters of one texture.</summary>
sealed class PlainShadows
{
    const int Cascades = 4;
    const int TileSize = 1024;
    const float Distance = 140f;
    static readonly Vector3 splits = new(0.07f, 0.2f, 0.47f);

    static readonly int map = Shader.PropertyToID("_MainLightShadowmapTexture");
    static readonly int worldToShadow = Shader.PropertyToID("_MainLightWorldToShadow");
    static readonly int shadowParams = Shader.PropertyToID("_MainLightShadowParams");
    static readonly int mapSize = Shader.PropertyToID("_MainLightShadowmapSize");
    static readonly int sphereRadii = Shader.PropertyToID("_CascadeShadowSplitSphereRadii");
    static readonly int shadowBias = Shader.PropertyToID("_ShadowBias");
    static readonly int lightDirection = Shader.PropertyToID("_LightDirection");
    static readonly int[] spheres =
    [
        Shader.PropertyToID("_CascadeShadowSplitSpheres0"),
        Shader.PropertyToID("_CascadeShadowSplitSpheres1"),
        Shader.PropertyToID("_CascadeShadowSplitSpheres2"),
        Shader.PropertyToID("_CascadeShadowSplitSpheres3"),
    ];

    /// <summary>
    /// Draw fills the first four; the extra last entry is never written and keeps its default.
    /// </summary>
    readonly Matrix4x4[] matrices = new Matrix4x4[Cascades + 1];
    readonly float[] radii = new float[Cascades];
    RenderTexture? texture;

    /// <summary>
    /// A far plane at 50 gives 50, one at 1000 gives 140.
    /// </summary>
    internal static float ShadowDistance(Camera camera) => MathF.Min(Distance, camera.farClipPlane);

    /// <summary>Draws the map and sets what receivers need; without a light that casts shadows it switches them off.</summary>
    internal void Draw(RenderContext context, CommandBuffer commands, CullingResults culled, int lightIndex)
    {
        // The order matters: the index is checked before the list is read, and the pattern fails
        // on a null light, which is why source below cannot be null.
        bool casts =
            lightIndex >= 0
            && culled.visibleLights[lightIndex].light is { shadows: not LightShadows.None }
            && culled.GetShadowCasterBounds(lightIndex, out _);
        commands.SetKeyword("_MAIN_LIGHT_SHADOWS_CASCADE", casts);
        if (!casts)
            return;
        VisibleLight light = culled.visibleLights[lightIndex];
        Light source = light.light!;
        if (!texture.Exists())
            texture = new(2 * TileSize, 2 * TileSize, 16, RenderTextureFormat.Shadowmap) { name = "Main light shadows" };

        commands.SetKeyword("_SHADOWS_SOFT", source.shadows == LightShadows.Soft);
        commands.SetKeyword("_CASTING_PUNCTUAL_LIGHT_SHADOW", false);
        commands.SetGlobalVector(lightDirection, new(-(Vector3)light.localToWorldMatrix.GetColumn(2), 0f));
        // Clears the whole texture once, so a cascade skipped in the loop leaves an empty tile.
        commands.SetRenderTarget(texture, LoadAction.Clear);
        commands.SetGlobalDepthBias(1f, 2.5f);
        var settings = new ShadowDrawingSettings(culled, lightIndex);
        for (int i = 0; i < Cascades; i++)
        {
            if (
                !culled.ComputeDirectionalShadowMatrices(
                    lightIndex,
                    i,
                    Cascades,
                    splits,
                    TileSize,
                    source.shadowNearPlane,
                    out ShadowView shadow
                )
            )
                continue;
            // Integer division gives the corners (0,0), (1,0), (0,1), (1,1) for cascades 0 to 3.
            var corner = new Vector2(i % 2, i / 2);
            // For an orthographic projection m00 is 2 / width, so this is the world size of one
            // texel: a width of 20.48 gives 0.02. The light's biases are thus counted in texels.
            float texel = 2f / shadow.projection.m00 / TileSize;
            commands.SetViewport(new(corner.x * TileSize, corner.y * TileSize, TileSize, TileSize));
            commands.SetViewProjection(shadow.view, shadow.projection);
            commands.SetGlobalVector(shadowBias, new(-texel * source.shadowBias, -texel * source.shadowNormalBias, 0f, 0f));
            settings.splitData = shadow.split;
            context.DrawShadowCasters(settings);

            // Read from right to left: clip space from -1 to 1 shrinks to -0.25 to 0.25, then
            // moves to 0 to 0.5, or to 0.5 to 1 where the corner is 1. Depth ends up in 0 to 1.
            Matrix4x4 toTile = Matrix4x4.Translate(new(corner.x * 0.5f + 0.25f, corner.y * 0.5f + 0.25f, 0.5f));
            matrices[i] = toTile * Matrix4x4.Scale(new(0.25f, 0.25f, 0.5f)) * shadow.projection * shadow.view;
            Vector4 sphere = shadow.split.cullingSphere;
            commands.SetGlobalVector(spheres[i], sphere);
            // Squared, so that it can be compared with a squared distance without a root.
            radii[i] = sphere.w * sphere.w;
        }
        // Undoes the bias set before the loop, which would otherwise shift the depth of the
        // camera's objects too.
        commands.SetGlobalDepthBias(0f, 0f);
        SetReceivers(commands, source);
    }

    internal void Release() => Object.Destroy(texture);

    void SetReceivers(CommandBuffer commands, Light source)
    {
        const float FadeFrom = 0.8f * 0.8f;
        float square = Distance * Distance;
        // Squared distance * scale + offset runs from 0 at 112, which is 0.8 * 140, to 1 at 140:
        // the scale is 1 / (19600 - 12544), the offset about -1.78.
        float scale = 1f / (square - square * FadeFrom);
        const float Size = 2f * TileSize;
        commands.SetGlobalTexture(map, texture);
        commands.SetGlobalMatrixArray(worldToShadow, matrices);
        commands.SetGlobalVector(sphereRadii, new(radii[0], radii[1], radii[2], radii[3]));
        commands.SetGlobalVector(shadowParams, new(source.shadowStrength, 1f, scale, -square * FadeFrom * scale));
        commands.SetGlobalVector(mapSize, new(1f / Size, 1f / Size, Size, Size));
    }
}
