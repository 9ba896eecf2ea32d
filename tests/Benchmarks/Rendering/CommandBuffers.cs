/*
 * Compares the cost per draw of four ways to fill a command buffer: grouped materials, alternating
 * materials, a property block and instancing. Run prepares the mesh, materials and matrices once
 * and passes a recording delegate for each case to MeasureFrame. That method times whole frames,
 * from setting the target to presenting, and divides by the number of draws. The cases use the
 * same Count, so their results can be compared directly.
 */
using System.Runtime.InteropServices;
using Engine;
using Engine.Platform;
using Engine.Rendering;

namespace Benchmarks.Rendering;

/// <summary>
/// Measures the recording and execution of command buffers without the driver's work: Mesa's no-op driver ignores all calls.
/// </summary>
sealed partial class CommandBuffers : Benchmark
{
    const int Count = 5000;

    public override void Run()
    {
        // The native variable has to be set before Device.Start loads the driver.
        setenv("GALLIUM_NOOP", "true", 1);
        MainThread.Claim();
        using var window = new Window("commands", 64, 64, offscreen: true);
        Device.Start(window);
        var mesh = new Mesh { vertices = [default, Vector3.up, Vector3.right], triangles = [0, 1, 2] };
        var materials = new Material[10];
        for (int i = 0; i < materials.Length; i++)
            materials[i] = new(Shader.Find("Copy")!) { mainTexture = new Texture2D(4, 4) };
        var matrices = new Matrix4x4[Count];
        // The matrices are computed in advance, so that their calculation is not part of the
        // measured time.
        for (int i = 0; i < Count; i++)
            matrices[i] = Matrix4x4.Translate(new(i, 0f, 0f));
        int tint = Shader.PropertyToID("_Tint");
        var block = new MaterialPropertyBlock();

        MeasureFrame(
            "mesh",
            commands =>
            {
                // Integer division gives runs of equal materials: draws 0 to 499 use material 0,
                // and draws 4,500 to 4,999 use material 9. The material changes only nine times in
                // a frame.
                for (int i = 0; i < Count; i++)
                    commands.DrawMesh(mesh, matrices[i], materials[i * materials.Length / Count], 0, 0);
            }
        );
        MeasureFrame(
            "mesh with a different material than the previous one",
            commands =>
            {
                // The remainder changes the material at each draw: 0, 1, up to 9, then 0 again.
                for (int i = 0; i < Count; i++)
                    commands.DrawMesh(mesh, matrices[i], materials[i % materials.Length], 0, 0);
            }
        );
        MeasureFrame(
            "mesh with a property block",
            commands =>
            {
                for (int i = 0; i < Count; i++)
                {
                    // One block is reused with a new value before each call, so the benchmark
                    // itself allocates no blocks while recording.
                    block.SetFloat(tint, i);
                    commands.DrawMesh(mesh, matrices[i], materials[0], 0, 0, block);
                }
            }
        );
        MeasureFrame("instance", commands => commands.DrawMeshInstanced(mesh, 0, materials[0], 0, matrices, Count));
    }

    static void MeasureFrame(string description, Action<CommandBuffer> record)
    {
        var commands = new CommandBuffer();
        var (time, bytes) = Measure(
            () =>
            {
                commands.SetRenderTarget(RenderTargetId.CameraTarget, LoadAction.Clear, StoreAction.Store);
                record(commands);
                Graphics.ExecuteCommandBuffer(commands);
                // The buffer outlives the frame, so without clearing, the next execution would
                // repeat the draws recorded before.
                commands.Clear();
                Device.Present();
            },
            callsPerRound: 20
        );
        // The time of a frame includes the clear and the present, spread over 5,000 draws: a frame
        // of 1,000,000 ns is reported as 200 ns.
        Report($"time per {description}", time / Count, "ns");
        Report("    managed memory", bytes, "bytes per frame", 0);
    }

    [LibraryImport("libc", StringMarshalling = StringMarshalling.Utf8)]
    private static partial int setenv(string name, string value, int overwrite);
}
