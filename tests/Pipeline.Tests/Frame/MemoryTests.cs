/*
 * Renders a scene with two cameras, shadows, haze and tonemapping ten times and requires that the
 * last frame allocates no managed memory on the rendering thread.
 */
using Engine;
using Engine.Rendering;
using NimbraRenderer;

namespace PipelineTests.Frame;

public class MemoryTests : PipelineTest
{
    [Fact]
    public void RepeatedFrameAllocatesNoManagedMemory()
    {
        AddSun(35f, -60f);
        AddBox(default, Vector3.one, Color.white);
        AddCamera(new(0f, 1f, -5f), default).sceneObject.AddComponent<NimbraAdditionalCameraData>();
        Camera second = AddCamera(default, Vector3.forward);
        (second.clearFlags, second.depth) = (CameraClearFlags.Depth, 1f);
        AddVolume<Haze>().density.value = 0.01f;
        AddVolume<Tonemapping>().mode.value = TonemappingMode.ACES;
        SceneObject lightObject = new("Light");
        lightObject.AddComponent<Light>().shadows = LightShadows.Hard;
        long bytes = 0;
        // Each pass overwrites the byte count, so only the tenth frame is checked and the earlier
        // ones may still fill caches.
        for (int i = 0; i < 10; i++)
        {
            Engine.Frame.Run(0.0);
            // Only RenderFrame is measured; Frame.Run and Present stay outside.
            long initialBytes = GC.GetAllocatedBytesForCurrentThread();
            CameraRendering.RenderFrame();
            bytes = GC.GetAllocatedBytesForCurrentThread() - initialBytes;
            Device.Present();
        }
        Assert.Equal(0, bytes);
    }
}
