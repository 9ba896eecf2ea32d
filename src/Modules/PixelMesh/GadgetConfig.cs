/*
 * Carries the values from which Gadget.Create builds an obstacle, which reads them only while it
 * is constructed, so changing a config later does not move or resize an existing obstacle.
 */
using Engine;
using Interpreter.Binding;

namespace Modules.PixelMesh;

/// <summary>The settings with which a script adds an obstacle.</summary>
[PyType("vosk_pixel_mesh.GadgetConfig")]
public sealed partial class GadgetConfig
{
    [Py]
    public GadgetConfig() { }

    [Py]
    public long Id { get; set; }

    [Py(Doc = "The shape: 1 is a circle, 2 is a rectangle.")]
    public long GadgetType { get; set; }

    [Py]
    public Vector3 Position { get; set; }

    /// <summary>
    /// If its computed x and z are both zero, RectangleDynamicObstacle uses Vector3.forward
    /// instead.
    /// </summary>
    [Py(Doc = "The direction of the rectangle's length.")]
    public Vector3 Direction { get; set; }

    [Py(Doc = "The radius of a circle.")]
    public float Radius { get; set; }

    [Py(Doc = "The width of a rectangle, across its direction.")]
    public float Width { get; set; }

    [Py(Doc = "The length of a rectangle, along its direction.")]
    public float Length { get; set; }
}
