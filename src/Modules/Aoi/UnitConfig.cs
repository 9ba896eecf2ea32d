/*
 * Carries the values for a new unit from a script to AOI.Add, which copies the ID, masks and
 * global flag into a Unit and reads the position once, so later changes here do not reach the
 * unit.
 */
using Engine;
using Interpreter.Binding;

namespace Modules.Aoi;

/// <summary>The settings with which a script adds a unit.</summary>
[PyType("vosk_aoi.UnitConfig")]
public sealed partial class UnitConfig
{
    [Py]
    public UnitConfig() { }

    [Py]
    public long Id { get; set; }

    /// <summary>
    /// Not used for a global unit. With a position outside the map, the unit is still added, but
    /// has no cell until a move places it.
    /// </summary>
    [Py]
    public Vector3 Position { get; set; }

    [Py(Doc = "The properties of the unit as bits. Other units see it if their interest mask contains one of them.")]
    public ulong Mask { get; set; }

    [Py(Doc = "The bits of the units to see. The unit sees all units whose mask has at least one of them.")]
    public ulong InterestMask { get; set; }

    [Py(Doc = "Has no effect, because the visibility of a unit depends only on the cells.")]
    public float Radius { get; set; }

    [Py(Doc = "Whether the unit sees the entire map and is visible from everywhere. Such a unit cannot be moved.")]
    public bool IsGlobal { get; set; }
}
