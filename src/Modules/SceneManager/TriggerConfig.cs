using Engine;
using Interpreter.Binding;

namespace Modules.SceneManager;

/// <summary>The settings with which a script adds a trigger. The type and the shape determine which values are used.</summary>
[PyType("vosk_scene_mgr.TriggerConfig")]
public sealed partial class TriggerConfig
{
    /// <summary>
    /// The type of triggers that follow a unit. With a radius and an angle the area is a sector, with a radius alone a circle,
    /// otherwise a rectangle.
    /// </summary>
    public const long Unit = 1;
    public const long Circle = 2;
    public const long Rectangle = 3;

    [Py]
    public TriggerConfig() { }

    [Py]
    public long Id { get; set; }

    [Py(Doc = "The type: 1 follows a unit, 2 is a circle, 3 is a rectangle.")]
    public long TriggerType { get; set; }

    [Py]
    public Vector3 Position { get; set; }

    [Py]
    public long UnitId { get; set; }

    [Py(Doc = "The group of units that the trigger reports.")]
    public long CollideMask { get; set; }

    [Py(Doc = "The minimum interval between two checks in milliseconds.")]
    public long TickInterval { get; set; }

    [Py]
    public float Radius { get; set; }

    [Py(Doc = "The length of a rectangle, along its direction.")]
    public float Length { get; set; }

    [Py(Doc = "The width of a rectangle, across its direction.")]
    public float Width { get; set; }

    [Py(Doc = "The rotation of a rectangle, or the angle between the direction and each edge of a sector, in radians.")]
    public float Radian { get; set; }
}
