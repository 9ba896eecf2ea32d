/*
 * Carries a script's values into the constructor of Unit, which reads them once, so later changes
 * here do not reach an existing unit.
 */
using Engine;
using Interpreter.Binding;

namespace Modules.PixelMesh;

/// <summary>The settings with which a script adds a unit.</summary>
[PyType("vosk_pixel_mesh.UnitConfig")]
public sealed partial class UnitConfig
{
    [Py]
    public UnitConfig() { }

    [Py]
    public long Id { get; set; }

    [Py]
    public Vector3 Position { get; set; }

    [Py]
    public Vector3 Direction { get; set; }

    [Py(Doc = "Has no effect, because units are points on the mesh.")]
    public float Radius { get; set; }

    /// <summary>
    /// Unit stores this converted to distance per millisecond.
    /// </summary>
    [Py(Doc = "The speed per second.")]
    public float Speed { get; set; }
}
