using Engine;
using Interpreter.Binding;

namespace Modules.TileMesh;

/// <summary>The settings with which a script adds a unit.</summary>
[PyType("vosk_tile_mesh.UnitConfig")]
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

    [Py(Doc = "How near selections and bullets have to come.")]
    public float Radius { get; set; }

    [Py(Doc = "How many tiles it takes along x.")]
    public int GridWidth { get; set; } = 1;

    [Py(Doc = "How many tiles it takes along z.")]
    public int GridHeight { get; set; } = 1;

    [Py(Doc = "Per second.")]
    public float Speed { get; set; }

    [Py(Doc = "The side that it is on, for selections.")]
    public long Faction { get; set; }

    [Py(Doc = "Bits: with 1 it is in nobody's way, and nobody is in its.")]
    public long Flag { get; set; }
}
