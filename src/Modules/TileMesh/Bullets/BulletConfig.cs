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

    [Py(Doc = "1 flies straight on, 2 after its target, 3 along a track to the target, 4 in an arc on to it.")]
    public long BulletType { get; set; }

    [Py]
    public Vector3 Position { get; set; }

    [Py(Doc = "Where a straight one flies; towards the target when there is none.")]
    public Vector3 Direction { get; set; }

    [Py(Doc = "The target, unless it is a unit. Without one it is where the direction and the distance lead.")]
    public Vector3 TargetPosition
    {
        get => OptionalTargetPosition ?? default;
        set => OptionalTargetPosition = value;
    }

    /// <summary>Gets the target position, or null if the script has not specified one.</summary>
    internal Vector3? OptionalTargetPosition { get; private set; }

    [Py]
    public float Speed { get; set; }

    [Py(Doc = "What the speed grows by each second.")]
    public float SpeedAcc { get; set; }

    [Py(Doc = "What it grows to; 0 for no end.")]
    public float SpeedMax { get; set; }

    [Py(Doc = "How broad it is where it meets units.")]
    public float CheckWidth { get; set; }

    [Py(Doc = "The unit that it is meant for.")]
    public long TargetId
    {
        get => OptionalTargetId ?? 0;
        set => OptionalTargetId = value;
    }

    /// <summary>Gets the ID of the target unit, or null if the script has not specified one. 0 can be a valid ID.</summary>
    internal long? OptionalTargetId { get; private set; }

    [Py(Doc = "How high above the unit it aims; of an arc, how high it flies.")]
    public float TargetHeight { get; set; }

    [Py(Doc = "The name of the track. It is turned and stretched to lead to the target.")]
    public string TrackPath { get; set; } = "";

    [Py(Doc = "When it ends; 0 for never. An arc takes this time, unless it is 0.")]
    public float FlyTime { get; set; }

    [Py(Doc = "How far it flies; 0 for any distance.")]
    public float FlyDistance { get; set; }

    [Py(Doc = "How long it waits before it starts.")]
    public float LaunchDelay { get; set; }

    [Py(Doc = "How much of the track it has behind it at the start, from 0 to 1.")]
    public float TrackPercent { get; set; }
}
