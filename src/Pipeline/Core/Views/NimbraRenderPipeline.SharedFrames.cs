using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

// Shared frames: cameras that draw over the output of an earlier camera.
public sealed partial class NimbraRenderPipeline
{
    readonly List<SharedFrame> unfinishedFrames = [];

    // The cameras of the current call to Render, and the index of the next one.
    List<Camera> currentCameras = [];
    int nextCamera;

    /// <summary>Renders the remaining cameras of the sorted list whose index is less than <paramref name="end"/>.</summary>
    internal void RenderUpTo(RenderContext context, int end)
    {
        while (nextCamera < end)
        {
            Camera camera = currentCameras[nextCamera++];
            if (!camera.Exists() || camera.sceneObject.CompareTag(UICameraTag))
                continue;
            try
            {
                Render(context, camera, Time.frameCount);
            }
            catch (Exception e)
            {
                log.Context = camera;
                log.Error($"{camera.name} cannot be rendered: {e}");
            }
        }
    }

    void RenderSharedFrame(RenderContext context, Camera camera, int frame, NimbraRenderView view)
    {
        SharedFrame sharedFrame = view.OwnFrame;
        int end = DrawsOverOthers(camera) ? 0 : FindEndOfSharedFrame(GetTarget(camera));
        sharedFrame.Begin(this, GetTarget(camera), end);
        unfinishedFrames.Add(sharedFrame);
        try
        {
            view.Render(context, camera, frame, sharedFrame);
            // These cameras have usually been rendered during the frame, but not if this camera could not render.
            RenderUpTo(context, end);
        }
        finally
        {
            unfinishedFrames.Remove(sharedFrame);
        }
    }

    static RenderTexture? GetTarget(Camera camera) => camera.targetTexture.Exists() ? camera.targetTexture : null;

    SharedFrame? FindSharedFrame(RenderTexture? target)
    {
        for (int i = unfinishedFrames.Count - 1; i >= 0; i--)
            if (unfinishedFrames[i].Target == target)
                return unfinishedFrames[i];
        return null;
    }

    /// <summary>
    /// Returns the index after the last camera that draws over the frame that is about to start, or 0 if there is none. Other
    /// cameras before this index are rendered during the frame, too, because their output may be visible in it. The search
    /// stops at a camera that would restart an unfinished frame.
    /// </summary>
    int FindEndOfSharedFrame(RenderTexture? target)
    {
        int end = 0;
        for (int i = nextCamera; i < currentCameras.Count; i++)
        {
            RenderTexture? otherTarget = GetTarget(currentCameras[i]);
            if (currentCameras[i].sceneObject.CompareTag(UICameraTag))
                continue;
            if (!DrawsOverOthers(currentCameras[i]) && (otherTarget == target || FindSharedFrame(otherTarget) is not null))
                break;
            if (DrawsOverOthers(currentCameras[i]) && otherTarget == target)
                end = i + 1;
        }
        return end;
    }

    /// <summary>Returns whether a camera keeps the output of earlier cameras for its target and draws over it.</summary>
    internal static bool DrawsOverOthers(Camera camera) =>
        camera.clearFlags is CameraClearFlags.Depth or CameraClearFlags.Nothing;
}
