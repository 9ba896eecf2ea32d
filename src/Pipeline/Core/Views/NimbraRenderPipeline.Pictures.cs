using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

// Shared frames: cameras that draw over the output of an earlier camera.
public sealed partial class NimbraRenderPipeline
{
    readonly List<SharedPicture> unfinished = [];

    // The cameras of the current call to Render, and the index of the next one.
    List<Camera> row = [];
    int next;

    /// <summary>Renders the next cameras, up to an index in their list.</summary>
    internal void RenderUpTo(RenderContext context, int end)
    {
        while (next < end)
        {
            Camera camera = row[next++];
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

    void RenderPicture(RenderContext context, Camera camera, int frame, NimbraRenderView view)
    {
        SharedPicture picture = view.OwnPicture;
        int end = AddsToOthers(camera) ? 0 : EndOfAdded(TargetOf(camera));
        picture.Begin(this, TargetOf(camera), end);
        unfinished.Add(picture);
        try
        {
            view.Render(context, camera, frame, picture);
            // These cameras have usually been rendered during the frame, but not if this camera could not render.
            RenderUpTo(context, end);
        }
        finally
        {
            unfinished.Remove(picture);
        }
    }

    static RenderTexture? TargetOf(Camera camera) => camera.targetTexture.Exists() ? camera.targetTexture : null;

    SharedPicture? FindPicture(RenderTexture? target)
    {
        for (int i = unfinished.Count - 1; i >= 0; i--)
            if (unfinished[i].Target == target)
                return unfinished[i];
        return null;
    }

    /// <summary>
    /// Returns the index after the last camera that draws over the frame that starts now, or 0. Other cameras before this index
    /// are rendered during the frame, too, because their output may be visible in it. The search stops at a camera that would
    /// restart an unfinished frame.
    /// </summary>
    int EndOfAdded(RenderTexture? target)
    {
        int end = 0;
        for (int i = next; i < row.Count; i++)
        {
            RenderTexture? other = TargetOf(row[i]);
            if (row[i].sceneObject.CompareTag(UICameraTag))
                continue;
            if (!AddsToOthers(row[i]) && (other == target || FindPicture(other) is not null))
                break;
            if (AddsToOthers(row[i]) && other == target)
                end = i + 1;
        }
        return end;
    }

    /// <summary>Returns whether a camera keeps the output of earlier cameras for its target and draws over it.</summary>
    internal static bool AddsToOthers(Camera camera) => camera.clearFlags is CameraClearFlags.Depth or CameraClearFlags.Nothing;
}
