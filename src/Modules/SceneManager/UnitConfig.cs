using Engine;
using Interpreter.Binding;

namespace Modules.SceneManager;

/// <summary>The settings with which a script adds a unit, which is a circle on the ground.</summary>
[PyType("vosk_scene_mgr.UnitConfig")]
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

    [Py(Doc = "The group of the unit. Each query or trigger finds the units of one group.")]
    public long CollideMask { get; set; }

    [Py]
    public float Radius { get; set; }
}
