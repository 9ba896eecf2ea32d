using Engine;
using SampleScene.Textures;

namespace SampleScene;

/// <summary>The materials of the sample scene and their textures.</summary>
sealed class Materials
{
    const string Figure = "Objects/Figure";

    readonly Dictionary<string, Texture2D> textures = [];

    public Materials()
    {
        Surface grass = Surfaces.Grass();
        Surface earth = Surfaces.Earth();
        Surface rock = Surfaces.Rock();
        Surface sand = Surfaces.Sand();
        Ground = Make("Ground", "Objects/Ground");
        Surface[] layers = [grass, earth, rock, sand];
        Ground.SetTexture("_Details", Texture("GroundDetails", GraphicsFormat.R8G8B8A8_UNorm, Surface.Details(layers)));
        Ground.SetTexture("_SoftSlopes", Texture("SoftSlopes", GraphicsFormat.R8G8B8A8_UNorm, Surface.Slopes(grass, earth)));
        Ground.SetTexture("_HardSlopes", Texture("HardSlopes", GraphicsFormat.R8G8B8A8_UNorm, Surface.Slopes(rock, sand)));
        Texture2D cover = Texture("GroundCover", GraphicsFormat.R8G8B8A8_UNorm, Places.Ground.Covers(512));
        cover.wrapMode = TextureWrapMode.Clamp;
        Ground.SetTexture("_CoverMap", cover);
        Surface cobbles = SampleScene.Textures.Paving.Cobbles();
        Paving = Make("Cobbles", "Objects/GroundItem");
        Paving.SetTexture("_AlbedoMap", Painted(cobbles));
        Paving.SetTexture("_NormalMap", Normal(cobbles));
        Surface track = SampleScene.Textures.Paving.Track();
        Track = Make("Track", "Objects/GroundItem");
        Track.SetTexture("_AlbedoMap", Painted(track));
        Track.SetTexture("_NormalMap", Normal(track));
        Water = Make("Water", "Objects/Water");
        Water.SetTexture("_BumpMap", Normal(Surfaces.Waves()));
        WaterFromBelow = new(Water) { name = "WaterFromBelow", renderQueue = 3900 };
        All.Add(WaterFromBelow);
        Water.SetFloat("_HiddenSide", 2f);
        WaterFromBelow.SetFloat("_HiddenSide", 1f);

        Boulder = Lit("Boulder", rock);
        Masonry = Lit("Masonry", Surfaces.Masonry());
        Roof = Lit("Roof", Surfaces.RoofTiles());
        Slate = Lit("Slate", Surfaces.Slate());
        Surface wood = Surfaces.Wood();
        Wood = Lit("Wood", wood);
        DarkWood = Lit("DarkWood", wood, new(0.42f, 0.36f, 0.33f));
        Shutters =
        [
            Lit("GreenWood", wood, new(0.35f, 0.75f, 0.45f)),
            Lit("BlueWood", wood, new(0.4f, 0.65f, 1f)),
            Lit("RedWood", wood, new(1f, 0.4f, 0.33f)),
        ];
        Surface plaster = Surfaces.Plaster();
        Plasters =
        [
            Lit("WhitePlaster", plaster, new(0.95f, 0.92f, 0.86f)),
            Lit("YellowPlaster", plaster, new(0.88f, 0.72f, 0.46f)),
            Lit("RosePlaster", plaster, new(0.86f, 0.55f, 0.43f)),
            Lit("GreyPlaster", plaster, new(0.66f, 0.7f, 0.7f)),
        ];
        // Materials on which moss grows.
        Roof.SetFloat("_Cover", 0.4f);
        Slate.SetFloat("_Cover", 0.35f);
        Boulder.SetFloat("_Cover", 0.7f);
        Iron = Lit("Iron", Surfaces.Iron());
        Iron.SetFloat("_Metallic", 1f);
        Bark = Lit("Bark", Surfaces.Bark());

        Surface leaves = Foliage.Leaves();
        Leaves =
        [
            Green("Leaves", leaves, Color.white),
            Green("YoungLeaves", leaves, new(1.2f, 1.12f, 0.7f)),
            Green("RustyLeaves", leaves, new(1.9f, 1.05f, 0.55f)),
        ];
        Needles = Green("Needles", Foliage.Needles(), Color.white);
        Needles.SetFloat("_Cull", 0f);
        Surface blades = Foliage.Blades();
        Blades = Green("Blades", blades, Color.white);
        Blades.SetFloat("_Cull", 0f);
        Blades.SetFloat("_BladeHeight", 0.4f);
        // Grass has the same lighting as the ground, which transmits no light.
        Blades.SetFloat("_Transmission", 0f);
        BladesBrightness = blades.Brightness;

        Window = Make("Window", "Objects/Lit");
        // The rooms behind the windows are dark, so only reflections are visible.
        Window.SetColor("_BaseColor", new(0.22f, 0.25f, 0.27f));
        Window.SetFloat("_Metallic", 1f);
        Window.SetFloat("_Smoothness", 0.96f);
        // Candlelight, whose brightness depends on the time of day.
        Window.SetColor("_EmissionColor", new(1f, 0.66f, 0.34f));
        Window.SetFloat("_WindowLight", 1f);
        Glass = Make("Glass", "Objects/Transparent");
        Glass.SetColor("_BaseColor", new(0.55f, 0.7f, 0.68f, 0.14f));
        Glass.SetFloat("_Smoothness", 0.97f);
        Glass.SetFloat("_Cull", 0f);
        Flame = Make("Flame", "Objects/Lit");
        Flame.SetColor("_EmissionColor", new(6f, 3.4f, 1.3f));
        Flame.SetFloat("_WindowLight", 1f);

        Surface cloth = Fabrics.Cloth();
        Cloth = Lit("Cloth", cloth, shader: Figure);
        DyedCloths =
        [
            Lit("WarmCloth", cloth, new(1f, 0.84f, 0.7f), Figure),
            Lit("CoolCloth", cloth, new(0.74f, 0.84f, 0.92f), Figure),
        ];
        Leather = Lit("Leather", Fabrics.Leather(), shader: Figure);
        Hair = Lit("Hair", Fabrics.Hair(), shader: Figure);
        Skin = Make("Skin", Figure);
        Skin.SetFloat("_Smoothness", 0.38f);
        Skin.SetFloat("_Skin", 1f);
        Eyes = Make("Eyes", Figure);
        Eyes.SetFloat("_Smoothness", 0.9f);

        Sky = Make("Sky", "Sky/Gradient");
        Sky.SetTexture("_CloudMap", Plain("Clouds", Surfaces.Clouds(), GraphicsFormat.R8G8B8A8_UNorm, clouds => clouds.Colors));
    }

    public IReadOnlyCollection<Texture2D> Textures => textures.Values;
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
    /// Assigns the terrain map to the materials of terrain and water. The map can only be painted after all objects have been
    /// placed.
    /// </summary>
    public void Show(Surface land)
    {
        Texture2D map = Texture(land.Name, GraphicsFormat.R8G8B8A8_SRGB, land.Colors);
        map.wrapMode = TextureWrapMode.Clamp;
        Ground.SetTexture("_LandMap", map);
        Water.SetTexture("_LandMap", map);
        WaterFromBelow.SetTexture("_LandMap", map);
    }

    Material Make(string name, string shader)
    {
        Shader found = Shader.Find(shader) ?? throw new InvalidOperationException($"The shader \"{shader}\" does not exist.");
        var material = new Material(found) { name = name };
        All.Add(material);
        return material;
    }

    Material Lit(string name, Surface surface, Color? tint = null, string shader = "Objects/Lit")
    {
        Material material = Make(name, shader);
        material.SetTexture("_BaseMap", Painted(surface));
        material.SetTexture("_BumpMap", Normal(surface));
        material.SetTexture(
            "_MetallicGlossMap",
            Plain(surface.Name + "Mask", surface, GraphicsFormat.R8G8B8A8_UNorm, s => s.Masks)
        );
        material.SetFloat("_Smoothness", 1f);
        if (tint is { } color)
            material.SetColor("_BaseColor", color);
        return material;
    }

    Material Green(string name, Surface surface, Color tint)
    {
        Material material = Make(name, "Objects/Foliage");
        material.SetTexture("_BaseMap", Painted(surface));
        material.SetColor("_BaseColor", tint);
        material.EnableKeyword("_ALPHATEST_ON");
        material.SetFloat("_Cutoff", 0.45f);
        material.SetFloat("_Transmission", 0.55f);
        // Use sharper mipmaps than usual, because averaged leaves look like flat shapes.
        material.mainTexture!.mipMapBias = -1.2f;
        return material;
    }

    Texture2D Painted(Surface surface) => Plain(surface.Name, surface, GraphicsFormat.R8G8B8A8_SRGB, s => s.Colors);

    Texture2D Normal(Surface surface) => Plain(surface.Name + "Normal", surface, GraphicsFormat.R8G8B8A8_UNorm, s => s.Normals);

    Texture2D Plain(string name, Surface surface, GraphicsFormat format, Func<Surface, Color[]> choose) =>
        textures.TryGetValue(name, out Texture2D? texture) ? texture : Texture(name, format, choose(surface));

    /// <summary>Creates a square texture.</summary>
    Texture2D Texture(string name, GraphicsFormat format, Color[] colors)
    {
        var size = (int)MathF.Sqrt(colors.Length);
        Texture2D texture = new(size, size, format, mipChain: true)
        {
            name = name,
            filterMode = FilterMode.Trilinear,
            anisoLevel = 4,
        };
        texture.SetPixels(colors);
        return textures[name] = texture;
    }
}
