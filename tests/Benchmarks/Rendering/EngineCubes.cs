/*
 * Builds the engine's version of the cube scene and times its frames, for any drawing action that
 * a caller supplies. Measure opens an offscreen window, creates the camera and cubes, and only
 * then asks createAction for the action, so a caller can still add to the scene there. It hands
 * two callbacks to MovingCubes.Measure, which times the first and leaves the second out.
 * CreateObjectAction supplies the simplest action, and its objects are reused by each frame.
 */
using Engine;
using Engine.Platform;
using Engine.Rendering;
using EngineTests.Rendering;

namespace Benchmarks.Rendering;

/// <summary>Draws the cubes as scene objects, which a camera culls and sorts.</summary>
static class EngineCubes
{
    /// <summary>Returns the time of a frame and the number of bytes that it allocates.</summary>
    /// <param name="hiddenCount">The number of additional static cubes outside the camera's view.</param>
    /// <param name="createAction">A function that returns the action that draws a frame with the camera.</param>
    public static (double microseconds, double bytes) Measure(int cubeCount, int hiddenCount, Func<Camera, Action> createAction)
    {
        MainThread.Claim();
        using var window = new Window("cubes", 64, 64, offscreen: true);
        Screen.Attach(window);
        Device.Start(window);
        Camera camera = CreateCamera();
        Transform[] movingCubes = CreateCubes(cubeCount, hiddenCount);
        Action draw = createAction(camera);
        // Each frame overwrites this value, so the result is the allocation of the last frame,
        // long after the warm-up. Only allocations of the calling thread are counted.
        long bytes = 0;
        double time = MovingCubes.Measure(
            frame =>
            {
                long initialBytes = GC.GetAllocatedBytesForCurrentThread();
                for (int i = 0; i < movingCubes.Length; i++)
                {
                    // Only the height changes. The hidden cubes are not in this array, so they
                    // stay where they were created.
                    Vector3 position = movingCubes[i].localPosition;
                    movingCubes[i].localPosition = position with { y = MovingCubes.GetHeight(i, frame) };
                }
                draw();
                bytes = GC.GetAllocatedBytesForCurrentThread() - initialBytes;
            },
            () =>
            {
                // Presenting and advancing the engine by 16 ms happen outside the timed callback.
                Device.Present();
                Frame.Run(0.016);
            }
        );
        return (time, bytes);
    }

    /// <summary>Returns an action that draws only the objects, without shadows and sky.</summary>
    public static Action CreateObjectAction(Camera camera)
    {
        var context = new RenderContext();
        var commands = new CommandBuffer();
        var drawing = new DrawingSettings(new("UniversalForward"), new(camera, SortingCriteria.CommonOpaque));
        var filtering = new FilteringSettings(RenderQueueRange.opaque);
        return () =>
        {
            context.SetupCameraProperties(camera);
            commands.SetRenderTarget(RenderTargetId.CameraTarget);
            commands.ClearTargets(depth: true, color: true, new(0.1f, 0.1f, 0.15f));
            // The clear must be executed before the renderers are drawn, or it would erase them.
            // The buffer is then emptied so that the next frame does not record on top of it.
            context.Execute(commands);
            commands.Clear();
            camera.TryGetCullingParameters(out CullingParameters parameters);
            context.DrawSceneRenderers(context.Cull(ref parameters), drawing, filtering);
        };
    }

    /// <summary>
    /// The position and target have the opposite z of the camera in RaylibCubes, with the same
    /// height and field of view, so both see the grid from a like distance and angle. The position
    /// must be set before LookAt, which derives the rotation from it.
    /// </summary>
    static Camera CreateCamera()
    {
        Camera camera = new SceneObject("Camera").AddComponent<Camera>();
        camera.transform.position = new(0f, 45f, -75f);
        camera.transform.LookAt(new(0f, 0f, -5f));
        camera.fieldOfView = 45f;
        return camera;
    }

    static Transform[] CreateCubes(int cubeCount, int hiddenCount)
    {
        Mesh mesh = Shapes.Box;
        var materials = new Material[MovingCubes.Materials];
        for (int i = 0; i < materials.Length; i++)
        {
            var (r, g, b) = MovingCubes.GetColor(i);
            materials[i] = new(Shader.Find("Objects/Lit")!) { color = new(r / 255f, g / 255f, b / 255f) };
        }
        var movingCubes = new Transform[cubeCount];
        // Indices below cubeCount are the moving cubes and the rest are hidden at a height of 500.
        // The camera is at a height of 45 and looks down, so these lie above its view. GetPosition
        // repeats after 5,000 cubes, so larger scenes stack cubes at the same x and z with other
        // angles.
        for (int i = 0; i < cubeCount + hiddenCount; i++)
        {
            var o = new SceneObject("Cube");
            var (x, z, angle) = MovingCubes.GetPosition(i);
            o.transform.SetPositionAndRotation(
                new(x, i < cubeCount ? 0f : 500f, z),
                Quaternion.Euler(0f, angle * Mathf.Rad2Deg, 0f)
            );
            o.AddComponent<MeshFilter>().sharedMesh = mesh;
            // Equal materials get consecutive indices: 5,000 cubes in total give 500 per material,
            // and 50,000 give 5,000. The product is a long so that large counts do not overflow
            // before the division.
            o.AddComponent<MeshRenderer>().sharedMaterial = materials[
                (int)((long)i * materials.Length / (cubeCount + hiddenCount))
            ];
            if (i < cubeCount)
                movingCubes[i] = o.transform;
        }
        return movingCubes;
    }
}
