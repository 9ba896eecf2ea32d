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

    [Py]
    public Vector3 Position { get; set; }

    [Py(Doc = "What the unit is, as bits.")]
    public ulong Mask { get; set; }

    [Py(Doc = "What the unit wants to see: any unit whose mask shares a bit with this.")]
    public ulong InterestMask { get; set; }

    [Py(Doc = "Kept for scripts; how far a unit sees depends on the cells alone.")]
    public float Radius { get; set; }

    [Py(Doc = "Whether the unit sees the whole map and is seen from everywhere. It cannot be moved.")]
    public bool IsGlobal { get; set; }
}
