using System.Numerics;

namespace Engine.UI;

/// <summary>
/// Displays the elements below its object only where the element on the object itself is visible, for example within the shape of
/// an image. For a rectangle, <see cref="RectMask"/> is faster. If more than eight masks are nested, the inner ones clip only to
/// their rectangles.
/// </summary>
[ScriptApi]
public sealed class Mask : UIComponent
{
    const int MaxLevels = 8;
    DrawnPart? setPart;
    DrawnPart? clearPart;

    /// <summary>Gets or sets whether the element that defines the shape is visible itself.</summary>
    [Stored]
    public bool showMaskGraphic
    {
        get;
        set
        {
            field = value;
            Contents?.MarkOrderChanged();
        }
    } = true;

    /// <summary>Gets the element that defines the shape. Without one, the mask has no effect.</summary>
    public Graphic? graphic => GetComponent<Graphic>();

    internal override void OnMoved() => MarkOrderChanged();

    internal override void LimitChildren(CanvasContents contents, ref ElementContext childContext)
    {
        if (graphic is not { isActiveAndEnabled: true } shape)
            return;
        // If the texture is missing or was unloaded, clip to the rectangle, so that the elements below remain visible.
        if (!shape.mainTexture.Exists())
        {
            childContext.Clip = childContext.Clip.Intersect(rectTransform.rect, contents.GetLocalToCanvas(rectTransform));
            return;
        }
        if (setPart?.Source != shape)
            (setPart, clearPart) = (new(shape), new(shape));
        byte bit = GetStencilBit(childContext);
        // Elements that ignore a transparent parent group are still visible within the shape.
        contents.Add(setPart, childContext with { Alpha = 1f }, shape.MaskMaterial, new(childContext.Stencil, SetBit: bit));
        childContext.Stencil |= bit;
        // Elements outside the shape need not be drawn, and pointers must not hit them there.
        Box bounds = shape.MeshBounds.Union(Box.FromRect(rectTransform.rect));
        childContext.Clip = childContext.Clip.Intersect(
            Rect.MinMaxRect(bounds.Left, bounds.Bottom, bounds.Right, bounds.Top),
            setPart.LocalToCanvas
        );
    }

    internal override void AddClosingParts(CanvasContents contents, in ElementContext context)
    {
        if (clearPart?.Source is { isActiveAndEnabled: true } shape)
            contents.Add(
                clearPart,
                context with
                {
                    Alpha = 1f,
                },
                shape.MaskMaterial,
                new(context.Stencil, ClearedBit: GetStencilBit(context))
            );
    }

    static byte GetStencilBit(in ElementContext context)
    {
        int level = BitOperations.PopCount(context.Stencil);
        return level < MaxLevels ? (byte)(1 << level) : (byte)0;
    }
}
