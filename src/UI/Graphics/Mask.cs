using System.Numerics;

namespace Engine.UI;

/// <summary>
/// Shows what stands below its object only where the element on the object itself has something to show: the shape is that of its
/// picture. For a plain rectangle <see cref="RectMask"/> is cheaper. Of more than eight masks within each other the inner ones cut only
/// along the edges of their rectangles.
/// </summary>
[ScriptApi]
public sealed class Mask : UIComponent
{
    const int MostLevels = 8;
    DrawnPart? begin;
    DrawnPart? end;

    /// <summary>The element that gives the shape is seen itself.</summary>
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

    /// <summary>The element that gives the shape. Without one the mask has no effect.</summary>
    public Graphic? graphic => GetComponent<Graphic>();

    internal override void OnMoved() => NoteOrder();

    internal override void Confine(CanvasPicture picture, ref ElementContext below)
    {
        if (graphic is not { isActiveAndEnabled: true } shape)
            return;
        // A picture that is missing or has been unloaded does not take along what stands below it.
        if (!shape.mainTexture.Exists())
        {
            below.Clip = below.Clip.With(rectTransform.rect, picture.PlaceOf(rectTransform));
            return;
        }
        if (begin?.Source != shape)
            (begin, end) = (new(shape), new(shape));
        byte bit = Bit(below);
        // What ignores a group that has faded away is still seen in the shape.
        picture.Add(begin, below with { Alpha = 1f }, shape.MaskMaterial, new(below.Stencil, Set: bit));
        below.Stencil |= bit;
        // What lies beside the shape need not be drawn at all, and no pointer hits it there.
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
