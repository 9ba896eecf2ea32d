using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>The argument of a pass's render function. It is only valid during the call.</summary>
[ScriptApi(WithoutMembers = true)]
public sealed class PassRenderContext : ObjectAlloc
{
    public RenderContext context { get; internal set; } = null!;

    /// <summary>
    /// Gets the command buffer of the pass. Draw calls on <see cref="context"/> run after the commands that were recorded before
    /// them.
    /// </summary>
    public CommandBuffer cmd { get; internal set; } = null!;
    public NBRPRenderPass pass { get; internal set; } = null!;

    public NBRPRenderGraph graph => pass.Graph;

    /// <summary>
    /// Executes the recorded commands. Material properties are read at execution, so call this method between two draws that need
    /// different values of the same material.
    /// </summary>
    public void Execute()
    {
        context.Execute(cmd);
        cmd.Clear();
    }

    public void SetGlobalTexture(ResourceProxy handle, string name) => SetGlobalTexture(handle, Shader.PropertyToID(name));

    public void SetGlobalTexture(ResourceProxy handle, int nameID) =>
        cmd.SetGlobalTexture(nameID, pass.GetGraphicIdentier(handle));

    /// <summary>Draws a material over the entire destination.</summary>
    public void Blit(ResourceProxy destination, Material material, int passIndex) => Blit(null, destination, material, passIndex);

    /// <summary>Draws a material over the entire destination. The material reads the source as "_MainTex".</summary>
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

    /// <summary>Restores the view and projection of the camera after a pass has changed them.</summary>
    public void RestoreView()
    {
        CameraData camera = graph.FrameData.cameraData;
        cmd.SetViewProjection(camera.ViewMatrix, camera.ProjectionMatrix);
    }

    public void Reset() => (cmd, pass) = (null!, null!);
}
