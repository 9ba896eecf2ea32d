using Engine;
using Interpreter.Binding;

namespace Modules.TileMesh.Movements;

/// <summary>
/// The settings of a movement that a script controls, such as a charge or a knock-back. Times are in milliseconds, speeds are per
/// second.
/// </summary>
[PyType("vosk_tile_mesh.MovementConfig")]
public sealed partial class MovementConfig
{
    [Py]
    public MovementConfig() { }

    [Py(Doc = "1 straight, 2 along a track, 3 flash, 4 knock-back.")]
    public long MovementType { get; set; }

    [Py(Doc = "At the start; 0 for the unit's own.")]
    public float Speed { get; set; }

    [Py(Doc = "What the speed grows by each second.")]
    public float SpeedAcc { get; set; }

    [Py(Doc = "What it grows to; 0 for no end.")]
    public float SpeedMax { get; set; }

    [Py(Doc = "Where to, unless a distance is given. Without both the unit stays in its place.")]
    public Vector3 TargetPosition
    {
        get => OptionalTargetPosition ?? default;
        set => OptionalTargetPosition = value;
    }

    /// <summary>Gets the target position, or null if the script has not specified one.</summary>
    internal Vector3? OptionalTargetPosition { get; private set; }

    [Py(Doc = "The name of the track.")]
    public string TrackPath { get; set; } = "";

    [Py(Doc = "How long the way takes, whatever the speed; 0 to go by the speed.")]
    public float MoveTime { get; set; }

    [Py(Doc = "How far to go in the direction.")]
    public float MoveDistance { get; set; }

    [Py]
    public Vector3 Direction { get; set; }

    [Py(Doc = "How high the unit flies at the highest point of its way.")]
    public float Height { get; set; }

    [Py(Doc = "Where on the way that point is, from 0 to 1; 0 for the middle.")]
    public float HeightRatio { get; set; }

    [Py(Doc = "How long it waits before it starts.")]
    public float DelayStart { get; set; }

    [Py(Doc = "How long it waits at the end of the way before it has arrived.")]
    public float BeforeEnd { get; set; }

    [Py(Doc = "Whether the movement was decided elsewhere: then nothing on the board stops it.")]
    public bool IsSimulation { get; set; }
}
