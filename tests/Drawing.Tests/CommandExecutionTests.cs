using Engine;
using Engine.Rendering;
using static EngineTests.Rendering.TestShaders;

namespace EngineTests.Rendering;

/// <summary>Tests the execution order of recorded commands, their memory use, and their measurement.</summary>
public class CommandExecutionTests : DrawingTest
{
    /// <summary>
    /// Flushing executes the commands that a pass has recorded so far, so that draw calls outside the buffer follow them. Later
    /// executions run only the remaining commands.
    /// </summary>
    [Fact]
    public void FlushedCommandsRunOnceInRecordedOrder()
    {
        int propertyID = Shader.PropertyToID("_Step");
        var context = new RenderContext { PassBuffer = new CommandBuffer() };
        context.PassBuffer.SetGlobalInt(propertyID, 1);
        context.FlushPassBuffer();
        Assert.Equal(1, Globals.Values.Get<int>(propertyID));
        Shader.SetGlobalInt(propertyID, 7);
        context.FlushPassBuffer();
        Assert.Equal(7, Globals.Values.Get<int>(propertyID));

        context.PassBuffer.SetGlobalInt(Shader.PropertyToID("_Other"), 2);
        context.Execute(context.PassBuffer);
        Assert.Equal((7, 2), (Globals.Values.Get<int>(propertyID), Globals.Values.Get<int>(Shader.PropertyToID("_Other"))));
        // After an execution, the next one runs the complete buffer again.
        context.Execute(context.PassBuffer);
        Assert.Equal(1, Globals.Values.Get<int>(propertyID));
    }

    [Fact]
    public void RepeatedFrameAllocatesNoManagedMemory()
    {
        Material[] materials = new[] { CreateMaterial(Textured), CreateMaterial(WithDirectives("@blend One One")) };
        var block = new MaterialPropertyBlock();
        RenderTexture canvas = CreateCanvas();
        RenderTexture copy = CreateCanvas();
        var commands = new CommandBuffer();
        var matrices = new Matrix4x4[20];
        Array.Fill(matrices, Matrix4x4.identity);
        var sampler = Sampler.Create("Frame", measuresGpuTime: true);
        long bytes = 0;
        for (int frame = 0; frame < 12; frame++)
        {
            long initialBytes = GC.GetAllocatedBytesForCurrentThread();
            commands.BeginSample(sampler);
            commands.SetRenderTarget(canvas, LoadAction.Clear, StoreAction.Store);
            commands.SetViewProjection(Matrix4x4.Translate(new(0f, 0f, frame * 0.01f)), Matrix4x4.identity);
            for (int i = 0; i < 100; i++)
            {
                materials[i & 1].SetFloat("_Value", frame + i);
                block.SetVector("_BaseColor", new(i * 0.01f, 0f, 0f, 1f));
                commands.DrawMesh(
                    Shapes.Quad,
                    Matrix4x4.Scale(Vector3.one * 0.01f * i),
                    materials[i & 1],
                    0,
                    0,
                    i % 3 == 0 ? block : null
                );
            }
            commands.DrawMeshInstanced(Shapes.Quad, 0, materials[0], 0, matrices, 20);
            commands.SetGlobalTexture(Shader.PropertyToID("_Source"), canvas);
            commands.SetKeyword("SOME", frame % 2 == 0);
            commands.Blit(canvas, copy, materials[1]);
            commands.CopyTexture(canvas, copy);
            commands.EndSample(sampler);
            Graphics.ExecuteCommandBuffer(commands);
            commands.Clear();
            Device.EndFrame();
            bytes = GC.GetAllocatedBytesForCurrentThread() - initialBytes;
        }
        Assert.Equal(0, bytes);
    }

    [Fact]
    public void RecorderMeasuresCpuAndGpuTime()
    {
        var sampler = Sampler.Create("Clear", measuresGpuTime: true);
        Recorder recorder = sampler.GetRecorder();
        RenderTexture canvas = CreateCanvas(256);
        recorder.enabled = true;
        for (int frame = 0; frame < 5; frame++)
        {
            Run(commands =>
            {
                commands.BeginSample(sampler);
                commands.SetRenderTarget(canvas, LoadAction.Clear, StoreAction.Store);
                commands.BeginSample("inner, never ended");
                commands.EndSample(sampler);
            });
            Device.Gl.Finish();
            Device.EndFrame();
        }
        Assert.Equal((1, 1), (recorder.sampleBlockCount, recorder.gpuSampleBlockCount));
        Assert.True(recorder.elapsedNanoseconds > 0 && recorder.gpuElapsedNanoseconds > 0);
        recorder.enabled = false;
        Assert.Equal(0, recorder.elapsedNanoseconds);
    }

    [Fact]
    public void NativeRenderPassWorksWithOrdinaryTextures()
    {
        Material gradientMaterial = CreateMaterial(Full("void main() { color = vec4(uv, 0, 1); }"));
        Material swizzleMaterial = CreateMaterial(
            Full("#include \"SubPass.glsl\"\nvoid main() { color = SubPassInput(0).grba; }")
        );
        RenderTexture canvas = CreateCanvas(32);
        var context = new RenderContext { PassBuffer = new CommandBuffer() };
        var colorAttachment = new AttachmentDescription(canvas.graphicsFormat);
        colorAttachment.ConfigureTarget(canvas, loadsContent: false, storesContent: true);
        colorAttachment.ConfigureClear(Color.blue);
        context.BeginRenderPass(
            32,
            32,
            1,
            [colorAttachment, new(GraphicsFormat.R16G16B16A16_SFloat), new(RenderTextureFormat.Depth)],
            2
        );
        context.BeginSubPass([1], []);
        context.PassBuffer.DrawProcedural(Matrix4x4.identity, gradientMaterial, 0, MeshTopology.Triangles, 3);
        context.EndSubPass();
        context.BeginSubPass([0], [1]);
        context.PassBuffer.EnableScissorRect(new(0f, 0f, 24f, 24f));
        context.PassBuffer.DrawProcedural(Matrix4x4.identity, swizzleMaterial, 0, MeshTopology.Triangles, 3);
        context.EndSubPass();
        context.EndRenderPass();
        Reference.Check(canvas, "SubPasses");
    }

#if DEBUG
    [Fact]
    public void OpenGLErrorIsLoggedWithItsCaller()
    {
        Device.Gl.BindTextureUnit(0, 123456);
        string problem = TakeProblem();
        Assert.Contains("GL_INVALID", problem);
        Assert.Contains(nameof(OpenGLErrorIsLoggedWithItsCaller), problem);
    }
#endif
}
