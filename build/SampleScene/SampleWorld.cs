using Engine;
using Engine.Rendering;
using NimbraRenderer;
using SampleScene.Places;
using SampleScene.Textures;

namespace SampleScene;

/// <summary>The whole sample scene, in memory.</summary>
sealed class SampleWorld
{
    public readonly Materials Materials = new();
    public readonly Placing Placing = new();

    /// <summary>What is on the other side of the lake, which is a scene of its own.</summary>
    public readonly Placing FarShore = new();

    /// <summary>What the effects on the picture do.</summary>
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

    /// <summary>It is there when the day's script lets fog into the valley.</summary>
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

    /// <summary>What this camera sees is drawn over the finished picture: canvases that name no other one.</summary>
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
