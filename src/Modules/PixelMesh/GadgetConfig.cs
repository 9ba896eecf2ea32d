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

    [Py(Doc = "1 for a circle, 2 for a rectangle.")]
    public long GadgetType { get; set; }

    [Py]
    public Vector3 Position { get; set; }

    [Py(Doc = "Where the length of a rectangle points.")]
    public Vector3 Direction { get; set; }

    [Py(Doc = "Of a circle.")]
    public float Radius { get; set; }

    [Py(Doc = "Of a rectangle, across its direction.")]
    public float Width { get; set; }

    [Py(Doc = "Of a rectangle, along its direction.")]
    public float Length { get; set; }
}
