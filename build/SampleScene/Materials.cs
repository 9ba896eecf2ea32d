/*
 * Creates the materials once, in the constructor, and registers them in All and their textures in
 * Textures. The helpers build on each other: CreateLit and CreateFoliage get a material from
 * CreateMaterial and its maps from GetTexture, which reuses a texture if its name is already
 * known. Thus several materials with different tints share the maps of one surface. After
 * construction, SetTerrainMap has to supply the map for the ground and both water materials, which
 * have none until then.
 */
using Engine;
using SampleScene.Textures;

namespace SampleScene;

/// <summary>The materials of the sample scene and their textures.</summary>
sealed class Materials
{
    const string FigureShader = "Objects/Figure";

    /// <summary>
    /// The textures by name. The name alone decides whether a texture is reused, so different
    /// images need different names.
    /// </summary>
    readonly Dictionary<string, Texture2D> textures = [];

    public Materials()
    {
        SurfaceTexels grass = SurfaceTextures.CreateGrass();
        SurfaceTexels earth = SurfaceTextures.CreateEarth();
        SurfaceTexels rock = SurfaceTextures.CreateRock();
        SurfaceTexels sand = SurfaceTextures.CreateSand();
        Ground = CreateMaterial("Ground", "Objects/Ground");
        // The two slope textures below split the same four surfaces into pairs, grass with earth
        // and rock with sand. Keep the order consistent when changing a layer.
        SurfaceTexels[] layers = [grass, earth, rock, sand];
        Ground.SetTexture(
            "_Details",
            CreateTexture("GroundDetails", GraphicsFormat.R8G8B8A8_UNorm, SurfaceTexels.GetDetails(layers))
        );
        Ground.SetTexture(
            "_SoftSlopes",
            CreateTexture("SoftSlopes", GraphicsFormat.R8G8B8A8_UNorm, SurfaceTexels.GetSlopes(grass, earth))
        );
        Ground.SetTexture(
            "_HardSlopes",
            CreateTexture("HardSlopes", GraphicsFormat.R8G8B8A8_UNorm, SurfaceTexels.GetSlopes(rock, sand))
        );
        Texture2D cover = CreateTexture("GroundCover", GraphicsFormat.R8G8B8A8_UNorm, Scenery.Terrain.GetGroundTypeMap(512));
        // Clamping keeps filtering at one edge of the map from blending in the opposite edge.
        cover.wrapMode = TextureWrapMode.Clamp;
        Ground.SetTexture("_CoverMap", cover);
        SurfaceTexels cobbles = SampleScene.Textures.PavingTextures.CreateCobbles();
        Paving = CreateMaterial("Cobbles", "Objects/GroundItem");
        // The shader for ground items calls its maps _AlbedoMap and _NormalMap, unlike the ones in
        // CreateLit, so these materials are assembled here.
        Paving.SetTexture("_AlbedoMap", GetColorTexture(cobbles));
        Paving.SetTexture("_NormalMap", GetNormalMap(cobbles));
        SurfaceTexels track = SampleScene.Textures.PavingTextures.CreateTrack();
        Track = CreateMaterial("Track", "Objects/GroundItem");
        Track.SetTexture("_AlbedoMap", GetColorTexture(track));
        Track.SetTexture("_NormalMap", GetNormalMap(track));
        Water = CreateMaterial("Water", "Objects/Water");
        Water.SetTexture("_BumpMap", GetNormalMap(SurfaceTextures.CreateWaves()));
        // The copy takes over what has been set on Water so far, including the normal map.
        // Anything set on Water later does not reach it and has to be set on both. It also
        // bypasses CreateMaterial, so it is added to All by hand.
        WaterFromBelow = new(Water) { name = "WaterFromBelow", renderQueue = 3900 };
        All.Add(WaterFromBelow);
        Water.SetFloat("_HiddenSide", 2f);
        WaterFromBelow.SetFloat("_HiddenSide", 1f);

        Boulder = CreateLit("Boulder", rock);
        Masonry = CreateLit("Masonry", SurfaceTextures.CreateMasonry());
        Roof = CreateLit("Roof", SurfaceTextures.CreateRoofTiles());
        Slate = CreateLit("Slate", SurfaceTextures.CreateSlate());
        // The texels are kept in a variable because five materials use them. The first one creates
        // the color, normal and mask textures, and the others find them by name and differ in
        // their tint.
        SurfaceTexels wood = SurfaceTextures.CreateWood();
        Wood = CreateLit("Wood", wood);
        DarkWood = CreateLit("DarkWood", wood, new(0.42f, 0.36f, 0.33f));
        Shutters =
        [
            CreateLit("GreenWood", wood, new(0.35f, 0.75f, 0.45f)),
            CreateLit("BlueWood", wood, new(0.4f, 0.65f, 1f)),
            CreateLit("RedWood", wood, new(1f, 0.4f, 0.33f)),
        ];
        SurfaceTexels plaster = SurfaceTextures.CreatePlaster();
        Plasters =
        [
            CreateLit("WhitePlaster", plaster, new(0.95f, 0.92f, 0.86f)),
            CreateLit("YellowPlaster", plaster, new(0.88f, 0.72f, 0.46f)),
            CreateLit("RosePlaster", plaster, new(0.86f, 0.55f, 0.43f)),
            CreateLit("GreyPlaster", plaster, new(0.66f, 0.7f, 0.7f)),
        ];
        // Moss grows on these materials.
        Roof.SetFloat("_Cover", 0.4f);
        Slate.SetFloat("_Cover", 0.35f);
        Boulder.SetFloat("_Cover", 0.7f);
        Iron = CreateLit("Iron", SurfaceTextures.CreateIron());
        Iron.SetFloat("_Metallic", 1f);
        Bark = CreateLit("Bark", SurfaceTextures.CreateBark());

        SurfaceTexels leaves = Foliage.CreateLeaves();
        // Components of a tint may exceed 1 to strengthen a channel of the shared texture, such as
        // 1.9 for the red of rusty leaves.
        Leaves =
        [
            CreateFoliage("Leaves", leaves, Color.white),
            CreateFoliage("YoungLeaves", leaves, new(1.2f, 1.12f, 0.7f)),
            CreateFoliage("RustyLeaves", leaves, new(1.9f, 1.05f, 0.55f)),
        ];
        Needles = CreateFoliage("Needles", Foliage.CreateNeedles(), Color.white);
        Needles.SetFloat("_Cull", 0f);
        SurfaceTexels blades = Foliage.CreateBlades();
        // The values below have to be set after this call, because CreateFoliage sets a
        // transmission of 0.55, which grass replaces with 0.
        Blades = CreateFoliage("Blades", blades, Color.white);
        Blades.SetFloat("_Cull", 0f);
        Blades.SetFloat("_BladeHeight", 0.4f);
        // Grass has the same lighting as the ground, which transmits no light.
        Blades.SetFloat("_Transmission", 0f);
        BladesBrightness = blades.Brightness;

        Window = CreateMaterial("Window", "Objects/Lit");
        // The rooms behind the windows are dark, so only reflections are visible.
        Window.SetColor("_BaseColor", new(0.22f, 0.25f, 0.27f));
        Window.SetFloat("_Metallic", 1f);
        Window.SetFloat("_Smoothness", 0.96f);
        // Candlelight, whose brightness depends on the time of day.
        Window.SetColor("_EmissionColor", new(1f, 0.66f, 0.34f));
        Window.SetFloat("_WindowLight", 1f);
        Glass = CreateMaterial("Glass", "Objects/Transparent");
        Glass.SetColor("_BaseColor", new(0.55f, 0.7f, 0.68f, 0.14f));
        Glass.SetFloat("_Smoothness", 0.97f);
        Glass.SetFloat("_Cull", 0f);
        Flame = CreateMaterial("Flame", "Objects/Lit");
        // The emission exceeds 1, so the flame is far brighter than a white surface. It shares the
        // _WindowLight switch with the windows.
        Flame.SetColor("_EmissionColor", new(6f, 3.4f, 1.3f));
        Flame.SetFloat("_WindowLight", 1f);

        SurfaceTexels cloth = Fabrics.CreateCloth();
        // The shader is passed by name to skip the tint, so the base color keeps the default of
        // the shader.
        Cloth = CreateLit("Cloth", cloth, shader: FigureShader);
        DyedCloths =
        [
            CreateLit("WarmCloth", cloth, new(1f, 0.84f, 0.7f), FigureShader),
            CreateLit("CoolCloth", cloth, new(0.74f, 0.84f, 0.92f), FigureShader),
        ];
        Leather = CreateLit("Leather", Fabrics.CreateLeather(), shader: FigureShader);
        Hair = CreateLit("Hair", Fabrics.CreateHair(), shader: FigureShader);
        // Skin and eyes get no textures, so their smoothness is a plain value instead of coming
        // with a mask.
        Skin = CreateMaterial("Skin", FigureShader);
        Skin.SetFloat("_Smoothness", 0.38f);
        Skin.SetFloat("_Skin", 1f);
        Eyes = CreateMaterial("Eyes", FigureShader);
        Eyes.SetFloat("_Smoothness", 0.9f);

        Sky = CreateMaterial("Sky", "Sky/Gradient");
        // The clouds use a linear format although they are read from Colors. GetColorTexture would
        // store them as sRGB, and sampling would then convert the values.
        Sky.SetTexture(
            "_CloudMap",
            GetTexture("Clouds", SurfaceTextures.CreateClouds(), GraphicsFormat.R8G8B8A8_UNorm, clouds => clouds.Colors)
        );
    }

    /// <summary>
    /// This is a live view of the dictionary. The terrain map appears in it after SetTerrainMap, so
    /// read it after that call to get the complete set.
    /// </summary>
    public IReadOnlyCollection<Texture2D> Textures => textures.Values;
    /// <summary>
    /// Lists the materials in the order of their creation. The initializer runs before the body of
    /// the constructor, so CreateMaterial can add to it from the start.
    /// </summary>
    public List<Material> All { get; } = [];

    public Material Ground { get; }
    public Material Paving { get; }

    /// <summary>Gets the material of country roads. The ground is visible between the ruts and at both edges.</summary>
    public Material Track { get; }
    public Material Water { get; }

    /// <summary>
    /// Gets the material of the water surface as seen from below. It is drawn after everything that is visible through the
    /// surface.
    /// </summary>
    public Material WaterFromBelow { get; }
    public Material Boulder { get; }
    public Material Masonry { get; }
    public Material Roof { get; }
    public Material Slate { get; }
    public Material Wood { get; }
    public Material DarkWood { get; }
    public Material[] Shutters { get; }
    public Material[] Plasters { get; }
    public Material Iron { get; }
    public Material Bark { get; }
    public Material[] Leaves { get; }
    public Material Needles { get; }
    public Material Blades { get; }

    /// <summary>Gets the average brightness of the grass texture. Divide the vertex colors of grass by it.</summary>
    public float BladesBrightness { get; }
    public Material Window { get; }
    public Material Glass { get; }
    public Material Flame { get; }
    public Material Cloth { get; }

    /// <summary>Gets variants of the cloth material with different tints.</summary>
    public Material[] DyedCloths { get; }
    public Material Leather { get; }
    public Material Hair { get; }
    public Material Skin { get; }
    public Material Eyes { get; }
    public Material Sky { get; }

    /// <summary>
    /// Assigns the terrain map to the materials of terrain and water. The map can only be painted after the trees, rocks and
    /// buildings have been placed.
    /// </summary>
    public void SetTerrainMap(SurfaceTexels terrainColors)
    {
        // WaterFromBelow is a separate copy of Water and needs its own assignment. A second call
        // with the same texture name replaces the entry in Textures.
        Texture2D map = CreateTexture(terrainColors.Name, GraphicsFormat.R8G8B8A8_SRGB, terrainColors.Colors);
        map.wrapMode = TextureWrapMode.Clamp;
        Ground.SetTexture("_LandMap", map);
        Water.SetTexture("_LandMap", map);
        WaterFromBelow.SetTexture("_LandMap", map);
    }

    Material CreateMaterial(string name, string shader)
    {
        // A misspelled shader name fails here, with the name in the message, instead of causing
        // trouble later when the material is used.
        Shader shaderAsset =
            Shader.Find(shader) ?? throw new InvalidOperationException($"The shader \"{shader}\" does not exist.");
        var material = new Material(shaderAsset) { name = name };
        All.Add(material);
        return material;
    }

    Material CreateLit(string name, SurfaceTexels surface, Color? tint = null, string shader = "Objects/Lit")
    {
        Material material = CreateMaterial(name, shader);
        material.SetTexture("_BaseMap", GetColorTexture(surface));
        material.SetTexture("_BumpMap", GetNormalMap(surface));
        material.SetTexture(
            "_MetallicGlossMap",
            GetTexture(surface.Name + "Mask", surface, GraphicsFormat.R8G8B8A8_UNorm, s => s.Masks)
        );
        material.SetFloat("_Smoothness", 1f);
        // Without a tint, nothing is set, which is different from setting white if the shader has
        // another default.
        if (tint is { } color)
            material.SetColor("_BaseColor", color);
        return material;
    }

    /// <summary>
    /// Creates a material whose leaf shapes are cut out by alpha: the keyword enables the test, and
    /// the cutoff is its threshold. Only the color texture of the surface is used. The mipmap bias
    /// belongs to the texture, not to the material, so it applies to all materials that share it.
    /// </summary>
    Material CreateFoliage(string name, SurfaceTexels surface, Color tint)
    {
        Material material = CreateMaterial(name, "Objects/Foliage");
        material.SetTexture("_BaseMap", GetColorTexture(surface));
        material.SetColor("_BaseColor", tint);
        material.EnableKeyword("_ALPHATEST_ON");
        material.SetFloat("_Cutoff", 0.45f);
        material.SetFloat("_Transmission", 0.55f);
        // Use sharper mipmaps than usual, because averaged leaves look like flat shapes.
        material.mainTexture!.mipMapBias = -1.2f;
        return material;
    }

    /// <summary>
    /// Colors are stored as sRGB and converted to linear values on sampling. Normals and masks are
    /// data that this conversion would distort, so they use a UNorm format.
    /// </summary>
    Texture2D GetColorTexture(SurfaceTexels surface) =>
        GetTexture(surface.Name, surface, GraphicsFormat.R8G8B8A8_SRGB, s => s.Colors);

    Texture2D GetNormalMap(SurfaceTexels surface) =>
        GetTexture(surface.Name + "Normal", surface, GraphicsFormat.R8G8B8A8_UNorm, s => s.Normals);

    /// <summary>
    /// If the name is known, the format and getColors are ignored. That is why normals and masks
    /// add a suffix to the name of the surface: with the bare name, they would get its color
    /// texture. The colors are only requested when a texture has to be created.
    /// </summary>
    Texture2D GetTexture(string name, SurfaceTexels surface, GraphicsFormat format, Func<SurfaceTexels, Color[]> getColors) =>
        textures.TryGetValue(name, out Texture2D? texture) ? texture : CreateTexture(name, format, getColors(surface));

    /// <summary>Creates a square texture.</summary>
    Texture2D CreateTexture(string name, GraphicsFormat format, Color[] colors)
    {
        // The number of colors has to be a square number. For example, 262144 colors result in 512
        // x 512 texels.
        var size = (int)MathF.Sqrt(colors.Length);
        Texture2D texture = new(size, size, format, mipChain: true)
        {
            name = name,
            filterMode = FilterMode.Trilinear,
            anisoLevel = 4,
        };
        texture.SetPixels(colors);
        // The indexer replaces an existing entry instead of throwing, so the last texture with a
        // name is the one that is kept.
        return textures[name] = texture;
    }
}
