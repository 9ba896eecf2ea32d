/*
 * Carries a script's settings to ScriptedMovement.Create, which picks the movement and its path
 * from them; the movement copies the values it needs, so later changes here do not affect it.
 */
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

    [Py(Doc = "The type: 1 is straight, 2 along a track, 3 a flash, 4 a knock-back.")]
    public long MovementType { get; set; }

    [Py(Doc = "The initial speed. 0 selects the speed of the unit.")]
    public float Speed { get; set; }

    [Py(Doc = "The change of the speed per second.")]
    public float SpeedAcc { get; set; }

    [Py(Doc = "The maximum speed. 0 means that there is no limit.")]
    public float SpeedMax { get; set; }

    [Py(Doc = "The target position. It is only used if there is no distance. Without both, the unit moves in place.")]
    public Vector3 TargetPosition
    {
        // Reads as the zero vector when unset; only OptionalTargetPosition tells that apart from a
        // zero that the script has set.
        get => OptionalTargetPosition ?? default;
        set => OptionalTargetPosition = value;
    }

    /// <summary>Gets the target position, or null if the script has not specified one.</summary>
    internal Vector3? OptionalTargetPosition { get; private set; }

    [Py(Doc = "The name of the track.")]
    public string TrackPath { get; set; } = "";

    /// <summary>
    /// If positive, progress is the elapsed time divided by this value, and the speed settings have
    /// no effect.
    /// </summary>
    [Py(Doc = "The duration of the movement. 0 means that the speed determines it.")]
    public float MoveTime { get; set; }

    /// <summary>
    /// If positive, it takes precedence over TargetPosition. Direction is normalized first, so its
    /// length does not matter.
    /// </summary>
    [Py(Doc = "The distance to move in the direction.")]
    public float MoveDistance { get; set; }

    [Py]
    public Vector3 Direction { get; set; }

    [Py(Doc = "The maximum height of the unit above its path.")]
    public float Height { get; set; }

    /// <summary>
    /// Values not strictly between 0 and 1 select 0.5. With Height 2 and ratio 0.25, the height at
    /// 0.625 of the path is 2 * (1 - 0.5 * 0.5) = 1.5.
    /// </summary>
    [Py(Doc = "The fraction of the path, from 0 to 1, at which the unit is highest. 0 selects the middle.")]
    public float HeightRatio { get; set; }

    /// <summary>
    /// A delay of 30 within an advance of 50 leaves 20 for moving.
    /// </summary>
    [Py(Doc = "The delay before the start.")]
    public float DelayStart { get; set; }

    /// <summary>
    /// The wait starts with the advance after the one that reaches the end.
    /// </summary>
    [Py(Doc = "The time to wait at the end of the path until the unit counts as arrived.")]
    public float BeforeEnd { get; set; }

    /// <summary>
    /// The unit still occupies the tiles that it enters.
    /// </summary>
    [Py(Doc = "Whether the movement was decided elsewhere, for example by the server. Blocked tiles then do not stop it.")]
    public bool IsSimulation { get; set; }
}
