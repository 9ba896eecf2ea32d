using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>What a render function works with; good for that one call.</summary>
[ScriptApi(WithoutMembers = true)]
public sealed class PassRenderContext : ObjectAlloc
{
    public RenderContext context { get; internal set; } = null!;

    /// <summary>Takes the commands of the pass. What the context draws comes after the commands recorded before it.</summary>
    public CommandBuffer cmd { get; internal set; } = null!;
    public NBRPRenderPass pass { get; internal set; } = null!;

    public NBRPRenderGraph graph => pass.Graph;

    /// <summary>
    /// Runs what has been recorded. Materials are read when their draws run, so this belongs between two draws that need
    /// different values of one material.
    /// </summary>
    public void Execute()
    {
        context.Execute(cmd);
        cmd.Clear();
    }

    public void SetGlobalTexture(ResourceProxy handle, string name) => SetGlobalTexture(handle, Shader.PropertyToID(name));

    public void SetGlobalTexture(ResourceProxy handle, int nameID) =>
        cmd.SetGlobalTexture(nameID, pass.GetGraphicIdentier(handle));

    /// <summary>Draws the material over the whole destination.</summary>
    public void Blit(ResourceProxy destination, Material material, int passIndex) => Blit(null, destination, material, passIndex);

    /// <summary>Draws the material over the whole destination, with the source as "_MainTex".</summary>
    public void Blit(ResourceProxy? source, ResourceProxy destination, Material material, int passIndex)
    {
        bool isAttached = pass.ColorBuffers.Count == 1 && pass.ColorBuffers[0].handle == pass.ReplaceProxy(destination);
        graph.RenderTargetManager.TrySetRenderTargetForBlit(this, destination, needLoadRT: isAttached);
        cmd.Blit(
            source is null ? RenderTargetId.None : pass.GetGraphicIdentier(source),
            RenderTargetId.Current,
            material,
            passIndex
        );
    }

    /// <summary>Sees as the camera does again, after a pass has looked from elsewhere.</summary>
    public void RestoreView()
    {
        CameraData camera = graph.FrameData.cameraData;
        cmd.SetViewProjection(camera.ViewMatrix, camera.ProjectionMatrix);
    }

    public void Reset() => (cmd, pass) = (null!, null!);
}
