using Engine;
using Interpreter.Binding;

namespace Modules.TileMesh.Bullets;

/// <summary>The settings with which a script fires a bullet. Times are in milliseconds, speeds are per second.</summary>
[PyType("vosk_tile_mesh.BulletConfig")]
public sealed partial class BulletConfig
{
    [Py]
    public BulletConfig() { }

    [Py]
    public long Id { get; set; }

    [Py(
        Doc = "The type: 1 flies straight, 2 follows the target, 3 flies along a track to the target, 4 flies to the target in an arc."
    )]
    public long BulletType { get; set; }

    [Py]
    public Vector3 Position { get; set; }

    [Py(Doc = "The direction of a straight flight. If it is zero, the bullet flies toward the target.")]
    public Vector3 Direction { get; set; }

    [Py(Doc = "The target position if there is no target unit. The default depends on the direction and the flight distance.")]
    public Vector3 TargetPosition
    {
        get => OptionalTargetPosition ?? default;
        set => OptionalTargetPosition = value;
    }

    /// <summary>Gets the target position, or null if the script has not specified one.</summary>
    internal Vector3? OptionalTargetPosition { get; private set; }

    [Py]
    public float Speed { get; set; }

    [Py(Doc = "The change of the speed per second.")]
    public float SpeedAcc { get; set; }

    [Py(Doc = "The maximum speed. 0 means that there is no limit.")]
    public float SpeedMax { get; set; }

    [Py(Doc = "The width within which the bullet hits units.")]
    public float CheckWidth { get; set; }

    [Py(Doc = "The ID of the target unit.")]
    public long TargetId
    {
        get => OptionalTargetId ?? 0;
        set => OptionalTargetId = value;
    }

    /// <summary>Gets the ID of the target unit, or null if the script has not specified one. 0 can be a valid ID.</summary>
    internal long? OptionalTargetId { get; private set; }

    [Py(Doc = "The height above the target unit at which the bullet aims. For an arc, the height of the arc.")]
    public float TargetHeight { get; set; }

    [Py(Doc = "The name of the track. It is rotated and scaled so that it leads to the target.")]
    public string TrackPath { get; set; } = "";

    [Py(Doc = "The maximum duration of the flight; 0 means no limit. For an arc, the actual duration, unless it is 0.")]
    public float FlyTime { get; set; }

    [Py(Doc = "The maximum distance of the flight. 0 means that there is no limit.")]
    public float FlyDistance { get; set; }

    [Py(Doc = "The delay before the start.")]
    public float LaunchDelay { get; set; }

    [Py(Doc = "The fraction of the track, from 0 to 1, at which the bullet starts.")]
    public float TrackPercent { get; set; }
}
