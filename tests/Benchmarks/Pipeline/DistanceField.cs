using Engine;
using Engine.Platform;
using Engine.Rendering;
using EngineTests.Rendering;
using NimbraRenderer;
using NimbraRenderer.GlobalSDF;

namespace Benchmarks.Pipeline;

/// <summary>
/// Measures the distance field around the camera with software rendering: filling it, copying the bricks of a mesh, and
/// updating it for 64 houses with a static and with a moving camera.
/// </summary>
sealed class DistanceField : Benchmark
{
    const int HousesAlongEdge = 8;
    const int Rounds = 12;

    static readonly Vector3 houseSize = new(10f, 8f, 10f);

    readonly GlobalSDFBrickAsset bricks = ExactBricks.Of(
        new() { bounds = new(default, houseSize) },
        static place => ExactBricks.Box(place, houseSize)
    );
    readonly ComputeBuffer waiting = new(1, sizeof(int));
    readonly int[] nothing = new int[1];

    public override void Run()
    {
        MainThread.Claim();
        using var window = new Window("field", 64, 64, offscreen: true);
        Screen.Attach(window);
        Device.Start(window);
        var pipeline = Resources.Load<NimbraRenderPipelineAsset>("pipeline/Pipeline.json")!;
        GraphicsSettings.renderPipelineAsset = pipeline;
        Camera camera = new SceneObject("Camera") { tag = "MainCamera" }.AddComponent<Camera>();
        camera.cullingMask = default;
        GlobalSDFGenerateVolume settings = new SceneObject("Look").AddComponent<Volume>().profile.Add<GlobalSDFGenerateVolume>();
        settings.UpdateFrequency.Override(1);
        foreach (INBRPRenderFeature? feature in pipeline.m_DefaultConfig!.m_RendererFeatures)
            if (feature is RenderFeatureGlobalSDFGenerate)
                feature.QualityEnable = true;
        double without = FrameTime(() => { });
        settings.Enable.Override(true);
        DrawToTheEnd();

        int clipMaps = 1;
        double filling = FrameTime(() => settings.ClipMaps.Override(clipMaps = 3 - clipMaps));
        Report("CPU time to fill the clip maps", filling - without, "ms");
        settings.ClipMaps.Override(4);
        DrawToTheEnd();
        AddHouses();
        for (int i = 0; i < 31; i++)
            Frame.Run(0.0);
        DrawToTheEnd();
        double still = FrameTime(() => { });
        Report("additional CPU time of a frame, static scene", still - without, "ms");
        GlobalSDFObject house = SceneObject.FindComponents<GlobalSDFObject>()[0];
        Report(
            "additional CPU time of a frame, one house moves",
            FrameTime(() => house.transform.position += Vector3.up * 0.2f) - without,
            "ms"
        );
        Report(
            "additional CPU time of a frame, the camera moves",
            FrameTime(() => camera.transform.position += Vector3.right * 0.2f) - without,
            "ms",
            700 * Environment.ProcessorCount
        );

        settings.UpdateFrequency.Override(64);
        GlobalSDFObject other = AddHouse(new(5f, 0f, 5f), new Mesh { bounds = new(default, houseSize) });
        GlobalSDFScene scene = GlobalSDFScene.SceneInstance;
        scene.AddSDFObject(other);
        double copying = FrameTime(() =>
        {
            scene.RemoveSDFObject(other);
            scene.AddSDFObject(other);
        });
        Report("CPU time to copy the bricks of a house", copying - still, "ms");
    }

    void AddHouses()
    {
        var mesh = new Mesh { bounds = new(default, houseSize) };
        for (int i = 0; i < HousesAlongEdge * HousesAlongEdge; i++)
            AddHouse(new((i % HousesAlongEdge - 3.5f) * 25f, 0f, (i / HousesAlongEdge - 3.5f) * 25f), mesh);
    }

    GlobalSDFObject AddHouse(Vector3 place, Mesh mesh)
    {
        SceneObject house = new("House");
        house.transform.position = place;
        house.transform.eulerAngles = new(0f, place.x, 0f);
        house.AddComponent<MeshFilter>().sharedMesh = mesh;
        house.AddComponent<MeshRenderer>();
        GlobalSDFObject inField = house.AddComponent<GlobalSDFObject>();
        inField.SDFBrickAsset = bricks;
        return inField;
    }

    /// <summary>
    /// Returns the median CPU time of a frame in milliseconds. It includes all threads, because all cores draw.
    /// </summary>
    double FrameTime(Action before)
    {
        double[] times = new double[Rounds];
        for (int i = 0; i < Rounds; i++)
        {
            before();
            DrawToTheEnd();
            TimeSpan start = Environment.CpuUsage.TotalTime;
            before();
            DrawToTheEnd();
            times[i] = (Environment.CpuUsage.TotalTime - start).TotalMilliseconds;
        }
        Array.Sort(times);
        return times[Rounds / 2];
    }

    /// <summary>Draws a frame and waits until the GPU has finished it.</summary>
    void DrawToTheEnd()
    {
        Frame.Run(0.0);
        CameraRendering.RenderFrame();
        Device.Present();
        waiting.GetData(nothing);
    }
}
