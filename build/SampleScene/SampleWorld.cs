using Engine;
using Engine.Rendering;
using NimbraRenderer;
using SampleScene.Scenery;
using SampleScene.Textures;

namespace SampleScene;

/// <summary>The objects, materials and volume profiles of the sample scene.</summary>
sealed class SampleWorld
{
    public readonly Materials Materials = new();
    public readonly SceneBuilder Scene = new();

    /// <summary>The objects on the far shore of the lake, which are a separate scene.</summary>
    public readonly SceneBuilder FarShore = new();

    public readonly VolumeProfile Profile;
    public readonly VolumeProfile UnderwaterProfile = UnderwaterVolume.CreateProfile(0f);

    public SampleWorld()
    {
        new Nature(Scene, Materials).Build();
        new Village(Scene, Materials).Build();
        new FarShore(FarShore, Scene, Materials).Build();
        SurfaceTexels terrainColors = TerrainColorMap.Paint(Scene);
        Materials.SetTerrainMap(terrainColors);
        new Meadow(Scene, Materials, terrainColors).Build();
        Daylight light = new(Scene, Materials);
        Profile = light.Add(new(-35f, 4f, -22f));
        light.AddCamera(new(-22f, 5.2f, -36f), new(14f, 5f, 4f));
        AddUICamera();
        AddLakeMist();
        UnderwaterVolume.Add(Scene, new(Terrain.Lake.x, 0f, Terrain.Lake.y), 2f * LakeSurface.HalfSize, UnderwaterProfile);
    }

    /// <summary>
    /// Adds local fog above the lake. It is visible when the script for the time of day adds fog to the valley.
    /// </summary>
    void AddLakeMist()
    {
        LocalVolumetricFog mist = Scene.AddRoot("Mist").AddComponent<LocalVolumetricFog>();
        mist.transform.position = new(Terrain.Lake.x, 0f, Terrain.Lake.y);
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
    void AddUICamera()
    {
        SceneObject cameraObject = Scene.AddRoot("UICamera");
        cameraObject.tag = "UICamera";
        cameraObject.transform.position = new(0f, -1000f, 0f);
        Camera camera = cameraObject.AddComponent<Camera>();
        camera.cullingMask = LayerMask.GetMask("UI");
        camera.orthographic = true;
    }
}
