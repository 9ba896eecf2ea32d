/*
 * Measures the CPU time that the global distance field adds to a frame in an offscreen window. Run
 * takes a frame time before the field is enabled and subtracts it from the later ones, so the
 * order of the steps matters: fill the clip maps, add the houses, then move a house and the
 * camera. The last step instead subtracts the time of the static scene, which leaves the copying
 * of bricks. MeasureFrame applies a change and times the frame that DrawAndWait draws to its end.
 */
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

    /// <summary>
    /// One set of bricks, made from the exact distance to a box, is shared by the houses. It has to
    /// match the bounds of their meshes, so both use houseSize.
    /// </summary>
    readonly GlobalSDFBrickAsset bricks = ExactBricks.Create(
        new() { bounds = new(default, houseSize) },
        static position => ExactBricks.DistanceToBox(position, houseSize)
    );
    /// <summary>
    /// Its content does not matter. Reading it back makes the CPU wait for the GPU.
    /// </summary>
    readonly ComputeBuffer readbackBuffer = new(1, sizeof(int));
    readonly int[] readback = new int[1];

    public override void Run()
    {
        MainThread.Claim();
        using var window = new Window("field", 64, 64, offscreen: true);
        Screen.Attach(window);
        Device.Start(window);
        var pipeline = Resources.Load<NimbraRenderPipelineAsset>("pipeline/Pipeline.json")!;
        GraphicsSettings.renderPipelineAsset = pipeline;
        Camera camera = new SceneObject("Camera") { tag = "MainCamera" }.AddComponent<Camera>();
        // An empty mask keeps the houses themselves out of the camera's image, so their drawing
        // does not hide the cost of the field.
        camera.cullingMask = default;
        GlobalSDFGenerateVolume settings = new SceneObject("Look").AddComponent<Volume>().profile.Add<GlobalSDFGenerateVolume>();
        settings.UpdateFrequency.Override(1);
        foreach (INBRPRenderFeature? feature in pipeline.m_DefaultConfig!.m_RendererFeatures)
            if (feature is RenderFeatureGlobalSDFGenerate)
                feature.QualityEnable = true;
        double initialTime = MeasureFrame(() => { });
        settings.Enable.Override(true);
        DrawAndWait();

        // Switches between 2 and 1, so the setting changes with each call. MeasureFrame calls the
        // change twice per round, so the timed call is the one from 2 back to 1.
        int clipMaps = 1;
        double fillTime = MeasureFrame(() => settings.ClipMaps.Override(clipMaps = 3 - clipMaps));
        Report("CPU time to fill the clip maps", fillTime - initialTime, "ms");
        settings.ClipMaps.Override(4);
        DrawAndWait();
        AddHouses();
        for (int i = 0; i < 31; i++)
            Frame.Run(0.0);
        DrawAndWait();
        double staticTime = MeasureFrame(() => { });
        Report("additional CPU time of a frame, static scene", staticTime - initialTime, "ms");
        // The house moves by 0.2 twice in each of the 12 rounds, so it ends 4.8 higher and stays
        // there for the later measurements.
        GlobalSDFObject house = SceneObject.FindComponents<GlobalSDFObject>()[0];
        Report(
            "additional CPU time of a frame, one house moves",
            MeasureFrame(() => house.transform.position += Vector3.up * 0.2f) - initialTime,
            "ms"
        );
        // The goal grows with the number of cores, because the measured CPU time is the sum over
        // all threads.
        Report(
            "additional CPU time of a frame, the camera moves",
            MeasureFrame(() => camera.transform.position += Vector3.right * 0.2f) - initialTime,
            "ms",
            700 * Environment.ProcessorCount
        );

        settings.UpdateFrequency.Override(64);
        GlobalSDFObject addedHouse = AddHouse(new(5f, 0f, 5f), new Mesh { bounds = new(default, houseSize) });
        GlobalSDFScene scene = GlobalSDFScene.SceneInstance;
        scene.AddSDFObject(addedHouse);
        // The house has to be in the scene before the first call, because the action removes it
        // and adds it again to have its bricks copied anew.
        double copyTime = MeasureFrame(() =>
        {
            scene.RemoveSDFObject(addedHouse);
            scene.AddSDFObject(addedHouse);
        });
        Report("CPU time to copy the bricks of a house", copyTime - staticTime, "ms");
    }

    void AddHouses()
    {
        var mesh = new Mesh { bounds = new(default, houseSize) };
        // Places the houses in rows of 8, 25 apart and centered on the origin, from -87.5 to 87.5.
        // The 3.5 is half of 8 - 1 and has to change with HousesAlongEdge.
        for (int i = 0; i < HousesAlongEdge * HousesAlongEdge; i++)
            AddHouse(new((i % HousesAlongEdge - 3.5f) * 25f, 0f, (i / HousesAlongEdge - 3.5f) * 25f), mesh);
    }

    GlobalSDFObject AddHouse(Vector3 position, Mesh mesh)
    {
        SceneObject house = new("House");
        house.transform.position = position;
        // Uses the x position as an angle in degrees, so the columns of houses are rotated
        // differently.
        house.transform.eulerAngles = new(0f, position.x, 0f);
        house.AddComponent<MeshFilter>().sharedMesh = mesh;
        house.AddComponent<MeshRenderer>();
        GlobalSDFObject fieldObject = house.AddComponent<GlobalSDFObject>();
        fieldObject.SDFBrickAsset = bricks;
        return fieldObject;
    }

    /// <summary>
    /// Returns the median CPU time of a frame in milliseconds. It includes all threads, because all cores draw.
    /// </summary>
    double MeasureFrame(Action change)
    {
        double[] times = new double[Rounds];
        for (int i = 0; i < Rounds; i++)
        {
            // Applies the change once without timing, so that one-time work of its first frame
            // stays out of the result.
            change();
            DrawAndWait();
            TimeSpan start = Environment.CpuUsage.TotalTime;
            change();
            DrawAndWait();
            times[i] = (Environment.CpuUsage.TotalTime - start).TotalMilliseconds;
        }
        Array.Sort(times);
        // With 12 sorted times this is the seventh, the upper one of the two in the middle.
        return times[Rounds / 2];
    }

    /// <summary>Draws a frame and waits until the GPU has finished it.</summary>
    void DrawAndWait()
    {
        Frame.Run(0.0);
        CameraRendering.RenderFrame();
        Device.Present();
        readbackBuffer.GetData(readback);
    }
}
