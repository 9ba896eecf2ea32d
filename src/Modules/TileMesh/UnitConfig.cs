/*
 * Carries the starting values from a script to TileMesh.Add, where the constructor of Unit reads
 * them once. Later changes to the config do not affect a unit that was already added.
 */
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

    [Py(Doc = "The radius with which selections and bullets find the unit.")]
    public float Radius { get; set; }

    /// <summary>
    /// Values below 1 are raised to 1 when the unit is created, as for GridHeight.
    /// </summary>
    [Py(Doc = "The number of tiles that the unit occupies along x.")]
    public int GridWidth { get; set; } = 1;

    [Py(Doc = "The number of tiles that the unit occupies along z.")]
    public int GridHeight { get; set; } = 1;

    [Py(Doc = "The speed per second.")]
    public float Speed { get; set; }

    /// <summary>
    /// SelectByType takes a negative faction as a wildcard, so a unit with a negative faction
    /// cannot be selected by it alone.
    /// </summary>
    [Py(Doc = "The faction of the unit, for selections.")]
    public long Faction { get; set; }

    [Py(Doc = "The flags. With bit 1, the unit neither blocks other units nor is blocked by them.")]
    public long Flag { get; set; }
}
