using Engine;
using Engine.Rendering;
using NimbraRenderer;
using SampleScene.Places;
using SampleScene.Textures;

namespace SampleScene;

/// <summary>The objects, materials and volume profiles of the sample scene.</summary>
sealed class SampleWorld
{
    public readonly Materials Materials = new();
    public readonly Placing Placing = new();

    /// <summary>The objects on the far shore of the lake, which are a separate scene.</summary>
    public readonly Placing FarShore = new();

    /// <summary>The volume profile of the scene.</summary>
    public readonly VolumeProfile Look;

    public readonly VolumeProfile UnderWaterLook = UnderWater.MakeLook(0f);

    public SampleWorld()
    {
        new Nature(Placing, Materials).Build();
        new Village(Placing, Materials).Build();
        new FarShore(FarShore, Placing, Materials).Build();
        Surface land = LandMap.Paint(Placing);
        Materials.Show(land);
        new Meadow(Placing, Materials, land).Build();
        Daylight light = new(Placing, Materials);
        Look = light.Add(new(-35f, 4f, -22f));
        light.AddCamera(new(-22f, 5.2f, -36f), new(14f, 5f, 4f));
        AddScreens();
        LayMistOnTheLake();
        UnderWater.Add(Placing, new(Ground.Lake.x, 0f, Ground.Lake.y), 2f * Water.HalfSize, UnderWaterLook);
    }

    /// <summary>
    /// Adds local fog above the lake. It is visible when the script for the time of day adds fog to the valley.
    /// </summary>
    void LayMistOnTheLake()
    {
        LocalVolumetricFog mist = Placing.Root("Mist").AddComponent<LocalVolumetricFog>();
        mist.transform.position = new(Ground.Lake.x, 0f, Ground.Lake.y);
        mist.parameters = new(Color.white, 0.06f)
        {
            size = new(110f, 7f, 110f),
            border = 0.4f,
            noiseTexture = (Texture2D?)Materials.Sky.GetTexture("_CloudMap"),
            noiseScale = 45f,
            noiseFinalMutiplier = 1.5f,
            windDirection = new(0.5f, 0f, 0.3f),
        };
    }

    /// <summary>
    /// Adds the camera for canvases that specify no camera. Its image is drawn over the final image of the main camera.
    /// </summary>
    void AddScreens()
    {
        SceneObject ui = Placing.Root("UICamera");
        ui.tag = "UICamera";
        ui.transform.position = new(0f, -1000f, 0f);
        Camera screens = ui.AddComponent<Camera>();
        screens.cullingMask = LayerMask.GetMask("UI");
        screens.orthographic = true;
    }
}
