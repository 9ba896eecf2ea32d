using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

// Which cameras draw on one picture.
public sealed partial class NimbraRenderPipeline
{
    readonly List<SharedPicture> unfinished = [];

    // The cameras that are being rendered, and which of them comes next.
    List<Camera> row = [];
    int next;

    /// <summary>Renders the cameras whose turn it is, up to a place in their row.</summary>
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
                log.Error($"{camera.name} is not rendered: {e}");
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
            // They have had their turn by now, unless the camera could not show anything.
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
    /// Behind the last camera that adds to a picture which begins now. Until then others draw in their turn as well: what they draw may
    /// be shown in the picture. None of them begins a picture anew that is still being made.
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

    /// <summary>The camera leaves what others have drawn for its target, and adds to it.</summary>
    internal static bool AddsToOthers(Camera camera) => camera.clearFlags is CameraClearFlags.Depth or CameraClearFlags.Nothing;
}
