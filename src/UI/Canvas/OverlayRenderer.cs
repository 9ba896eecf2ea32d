/*
 * Keeps the draw calls of the overlay canvases in one command buffer and replays it each frame.
 * Draw combines the screen size and the state of each overlay into a number, and calls Record only
 * if that number differs from the last one. Record collects the batches in the order of
 * CanvasUpdates.Canvases, sorts them and writes the commands anew.
 */
using Engine.Rendering;

namespace Engine.UI;

/// <summary>Draws the canvases that have no camera over the finished frame.</summary>
static class OverlayRenderer
{
    static readonly CommandBuffer commands = new() { name = "UI overlay" };
    static readonly List<(Batch Batch, Canvas Canvas, int Index)> batches = [];
    static readonly Comparison<(Batch Batch, Canvas Canvas, int Index)> drawingOrder = Compare;
    static long recordedState = -1;

    public static void Draw()
    {
        // A hash of the state for which the commands were recorded. Materials and meshes are read when the commands run, so their
        // changes require no new recording.
        long state = (long)Screen.width << 16 ^ Screen.height;
        bool isEmpty = true;
        foreach (Canvas canvas in CanvasUpdates.Canvases)
        {
            if (!canvas.IsOverlay)
                continue;
            isEmpty &= canvas.OwnContents.Batches.Count == 0;
            // The ID fills the upper 32 bits and the version the lower ones. Without the cast to
            // uint, a negative version would overwrite the ID. Multiplying by 31 makes the order
            // of the canvases count.
            state = state * 31 + ((long)canvas.GetInstanceID() << 32 | (uint)canvas.OwnContents.Version);
            state = state * 31 + BitConverter.SingleToInt32Bits(canvas.pixelsPerUnit);
        }
        if (state != recordedState)
        {
            recordedState = state;
            Record();
        }
        if (!isEmpty)
            CameraRendering.DrawWithoutCamera(commands);
    }

    static void Record()
    {
        batches.Clear();
        foreach (Canvas canvas in CanvasUpdates.Canvases)
            if (canvas.IsOverlay)
                foreach (Batch batch in canvas.OwnContents.Batches)
                    batches.Add((batch, canvas, batches.Count));
        batches.Sort(drawingOrder);
        commands.Clear();
        commands.SetRenderTarget(RenderTargetId.CameraTarget);
        commands.ClearTargets(depth: true, color: false, Color.clear);
        // One unit is one pixel, with the origin in the lower left corner. The depth range extends
        // by the screen width to both sides, so tilted elements are not cut off early.
        commands.SetViewProjection(
            Matrix4x4.identity,
            Matrix4x4.Ortho(0f, Screen.width, 0f, Screen.height, -Screen.width, Screen.width)
        );
        foreach (var (batch, canvas, _) in batches)
            if (batch.Key.Material is { } material)
                Draw(batch, canvas.transform.World, material);
    }

    /// <summary>Draws a batch with the same shader passes that cameras use.</summary>
    static void Draw(Batch batch, in Matrix4x4 matrix, Material material)
    {
        for (int pass = 0; pass < material.passCount; pass++)
            if (material.GetPassTag(pass, "LightMode") is "" or "SRPDefaultUnlit" or "UniversalForwardOnly" or "UniversalForward")
                commands.DrawMesh(batch.Mesh, matrix, material, 0, pass, batch.Renderer.properties);
    }

    static int Compare((Batch Batch, Canvas Canvas, int Index) a, (Batch Batch, Canvas Canvas, int Index) b)
    {
        // List.Sort is not stable, so batches with equal Sorting need the index to stay in the
        // order of collection.
        int order = a.Batch.Key.Sorting.CompareTo(b.Batch.Key.Sorting);
        return order != 0 ? order : a.Index.CompareTo(b.Index);
    }
}
