/*
 * Determines what it costs to write new vertices and indices in each frame. Run times frames that
 * only draw, then frames that call SparkRenderer.Write first, and reports the difference as the
 * writing time. MeasureFrames wraps either action with allocation counting and passes it to
 * MovingCubes.Measure. SparkRenderer owns the StreamMesh and exposes it through DrawnMesh, so the
 * camera's normal culling and drawing reach it.
 */
using System.Runtime.InteropServices;
using Engine;
using Engine.Platform;
using Engine.Rendering;

namespace Benchmarks.Rendering;

/// <summary>
/// Measures a custom renderer that rewrites its mesh in each frame, as particle systems do. Mesa's no-op driver ignores all
/// calls, so only the work of the program itself is measured.
/// </summary>
sealed partial class StreamedMeshes : Benchmark
{
    const int Sparks = 1000;

    public override void Run()
    {
        setenv("GALLIUM_NOOP", "true", 1);
        MainThread.Claim();
        using var window = new Window("sparks", 64, 64, offscreen: true);
        Screen.Attach(window);
        Device.Start(window);
        Camera camera = new SceneObject("Camera").AddComponent<Camera>();
        camera.transform.position = new(0f, 0f, -10f);
        SparkRenderer sparks = new SceneObject("Sparks").AddComponent<SparkRenderer>();
        sparks.sharedMaterial = new(Shader.Find("Objects/Lit")!);
        Action draw = EngineCubes.CreateObjectAction(camera);

        double unchangedTime = MeasureFrames("frame time, unchanged mesh", _ => draw());
        double rewrittenTime = MeasureFrames(
            $"frame time, {Sparks * 4:N0} new vertices",
            frame =>
            {
                sparks.Write(frame);
                draw();
            }
        );
        // Both times include the same draw action, so subtracting them leaves the cost of the new
        // mesh data: 150 µs and 90 µs give 60 µs, within the goal of 100.
        Report("    time to write the vertices", rewrittenTime - unchangedTime, "µs", 100);
    }

    static double MeasureFrames(string description, Action<int> draw)
    {
        // Each round overwrites both values, so the report uses the median time of the fourth
        // round and the allocation of its last frame.
        long bytes = 0;
        double time = 0;
        // The frames are short, so the runtime needs pauses to optimize the code.
        for (int round = 0; round < 4; round++)
        {
            Thread.Sleep(250);
            time = MovingCubes.Measure(
                frame =>
                {
                    long initialBytes = GC.GetAllocatedBytesForCurrentThread();
                    draw(frame);
                    bytes = GC.GetAllocatedBytesForCurrentThread() - initialBytes;
                },
                () =>
                {
                    Device.Present();
                    Frame.Run(0.016);
                }
            );
        }
        Report(description, time, "µs");
        Report("    managed memory", bytes, "bytes per frame", 0);
        return time;
    }

    [LibraryImport("libc", StringMarshalling = StringMarshalling.Utf8)]
    private static partial int setenv(string name, string value, int overwrite);

    sealed class SparkRenderer : Renderer
    {
        /// <summary>
        /// The order and formats must match the fields of Vertex, which is written as raw memory:
        /// 12 bytes of position, 4 of color and 8 of texture coordinates, 24 in total.
        /// </summary>
        static readonly VertexLayout layout = new(
            (VertexChannel.Position, GraphicsFormat.R32G32B32_SFloat),
            (VertexChannel.Color, GraphicsFormat.R8G8B8A8_UNorm),
            (VertexChannel.UV0, GraphicsFormat.R32G32_SFloat)
        );

        readonly StreamMesh mesh = new(layout);

        protected override MeshBase? DrawnMesh => mesh;

        public void Write(int frame)
        {
            // Four vertices and six indices form one quad. The highest index is 3,999, and 16-bit
            // indices allow at most 16,384 sparks.
            Span<Vertex> vertices = mesh.WriteVertices<Vertex>(Sparks * 4);
            Span<ushort> indices = mesh.WriteIndices<ushort>(Sparks * 6);
            for (int i = 0; i < Sparks; i++)
            {
                // The sparks form a grid of 40 columns and 25 rows: spark 85 is in column 5 and
                // row 2, at x 0.5 and y 0.2. Addition binds more tightly than &, so the depth is
                // (frame + i) & 63, which cycles from 0 to 0.63 and differs between neighbors.
                Vector3 position = new(i % 40 * 0.1f, i / 40 * 0.1f, (frame + i & 63) * 0.01f);
                // The alpha byte is the highest and is opaque. The index fills the lower bytes,
                // starting with red: spark 300 is 0x12C, so red is 44 and green is 1.
                uint color = 0xFF000000 | (uint)i;
                vertices[i * 4] = new(position, color, new(0f, 0f));
                vertices[i * 4 + 1] = new(position + new Vector3(0f, 0.1f, 0f), color, new(0f, 1f));
                vertices[i * 4 + 2] = new(position + new Vector3(0.1f, 0.1f, 0f), color, new(1f, 1f));
                vertices[i * 4 + 3] = new(position + new Vector3(0.1f, 0f, 0f), color, new(1f, 0f));
                int first = i * 4;
                // The triangles 0, 1, 2 and 0, 2, 3 share the diagonal of the quad and have the
                // same winding.
                indices[i * 6] = (ushort)first;
                indices[i * 6 + 1] = (ushort)(first + 1);
                indices[i * 6 + 2] = (ushort)(first + 2);
                indices[i * 6 + 3] = (ushort)first;
                indices[i * 6 + 4] = (ushort)(first + 2);
                indices[i * 6 + 5] = (ushort)(first + 3);
            }
            // The box is centered on the grid, which spans 4 by 2.5 units. Its depth alternates
            // between 0.7 and 0.8, so the bounds change in each frame, as those of a moving effect
            // would.
            mesh.bounds = new(new(2f, 1.3f, 0.3f), new(4f, 2.6f, 0.7f + frame % 2 * 0.1f));
        }

        readonly record struct Vertex(Vector3 Position, uint Color, Vector2 UV);
    }
}
