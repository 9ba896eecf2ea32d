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
    const int MostLevels = 8;
    DrawnPart? begin;
    DrawnPart? end;

    /// <summary>Gets or sets whether the element that defines the shape is visible itself.</summary>
    [Stored]
    public bool showMaskGraphic
    {
        get;
        set
        {
            field = value;
            Picture?.NoteOrder();
        }
    } = true;

    /// <summary>Gets the element that defines the shape. Without one, the mask has no effect.</summary>
    public Graphic? graphic => GetComponent<Graphic>();

    internal override void OnMoved() => NoteOrder();

    internal override void Confine(CanvasPicture picture, ref ElementContext below)
    {
        if (graphic is not { isActiveAndEnabled: true } shape)
            return;
        // If the texture is missing or was unloaded, clip to the rectangle, so that the elements below remain visible.
        if (!shape.mainTexture.Exists())
        {
            below.Clip = below.Clip.With(rectTransform.rect, picture.PlaceOf(rectTransform));
            return;
        }
        if (begin?.Source != shape)
            (begin, end) = (new(shape), new(shape));
        byte bit = Bit(below);
        // Elements that ignore a transparent parent group are still visible within the shape.
        picture.Add(begin, below with { Alpha = 1f }, shape.MaskMaterial, new(below.Stencil, Set: bit));
        below.Stencil |= bit;
        // Elements outside the shape need not be drawn, and pointers must not hit them there.
        Box around = shape.MeshBox.With(Box.Of(rectTransform.rect));
        below.Clip = below.Clip.With(Rect.MinMaxRect(around.Left, around.Bottom, around.Right, around.Top), begin.Place);
    }

    internal override void Finish(CanvasPicture picture, in ElementContext context)
    {
        if (end?.Source is { isActiveAndEnabled: true } shape)
            picture.Add(end, context with { Alpha = 1f }, shape.MaskMaterial, new(context.Stencil, Cleared: Bit(context)));
    }

    static byte Bit(in ElementContext above)
    {
        int level = BitOperations.PopCount(above.Stencil);
        return level < MostLevels ? (byte)(1 << level) : (byte)0;
    }
}
