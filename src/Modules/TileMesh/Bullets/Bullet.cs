using Engine;
using Modules.Walking;

namespace Modules.TileMesh.Bullets;

/// <summary>The current activity of a bullet. Scripts compare the numbers.</summary>
enum BulletState
{
    Waiting = 1,
    Flying = 2,

    /// <summary>The bullet stays at its position until a script deletes it.</summary>
    Ended = 3,
}

/// <summary>The base class for projectiles. A bullet flies over everything and records the units that it hits.</summary>
abstract class Bullet(TileMesh mesh, BulletConfig config)
{
    // Copy the values, because the script may use the configuration object again.
    readonly long? targetId = config.OptionalTargetId;
    readonly float halfWidth = config.CheckWidth / 2f;

    /// <summary>
    /// The target unit, or null if it does not exist yet. After the target unit was deleted, a new unit with the same ID is not
    /// a target.
    /// </summary>
    Unit? targetUnit = config.OptionalTargetId is { } id ? mesh.FindUnit(id) : null;
    AcceleratedSpeed speed = new(config.Speed, config.SpeedAcc, config.SpeedMax);
    float delay = config.LaunchDelay;

    protected Vector3 Start { get; } = config.Position;
    protected float TargetHeight { get; } = config.TargetHeight;
    protected float FlyTime { get; } = config.FlyTime;

    /// <summary>Gets the time in milliseconds since the start of the flight.</summary>
    protected float ElapsedTime { get; private set; }

    /// <summary>Gets the distance flown so far.</summary>
    protected float FlownDistance { get; private set; }

    /// <summary>Gets the maximum flight distance. 0 means that there is no limit.</summary>
    protected virtual float Range { get; } = config.FlyDistance;

    /// <summary>Gets whether the bullet hits units before the end of its flight.</summary>
    protected virtual bool HitsDuringFlight => true;

    /// <summary>Gets the height above the target at which the bullet aims.</summary>
    protected virtual float AimHeight => TargetHeight;

    /// <summary>
    /// Gets the position at which the bullet aims. If the target unit has been deleted, this is its last position.
    /// </summary>
    protected Vector3 Target
    {
        get
        {
            if (targetId is { } id && mesh.FindUnit(id) is { } unit && (targetUnit ??= unit) == unit)
                field = unit.Position + Vector3.up * AimHeight;
            return field;
        }
    } = config.OptionalTargetPosition ?? config.Position + config.Direction.normalized * config.FlyDistance;

    public Vector3 Position { get; protected set; } = config.Position;
    public BulletState State { get; private set; } = BulletState.Waiting;
    public bool IsPaused { get; set; }

    /// <summary>Gets the IDs of the units that the bullet has hit. Each ID occurs only once.</summary>
    public List<long> HitUnitIds { get; } = [];

    /// <summary>
    /// Creates a bullet. Returns null if the type is unknown, or if the track does not exist or has no points.
    /// </summary>
    public static Bullet? Create(TileMesh mesh, BulletConfig config) =>
        config.BulletType switch
        {
            1 => new StraightBullet(mesh, config),
            2 => new GuideBullet(mesh, config),
            3 when mesh.Tracks.GetTrack(config.TrackPath) is { Length: > 0 } points => new TrackBullet(mesh, config, points),
            4 => new JumpBullet(mesh, config),
            _ => null,
        };

    public void Advance(float milliseconds)
    {
        if (IsPaused || State == BulletState.Ended)
            return;
        float activeTime = Math.Max(milliseconds - delay, 0f);
        delay = Math.Max(delay - milliseconds, 0f);
        if (delay > 0f)
            return;
        State = BulletState.Flying;
        ElapsedTime += activeTime;
        float distance = speed.Advance(activeTime);
        if (Range > 0f)
            distance = Math.Min(distance, Range - FlownDistance);
        FlownDistance += distance;
        Vector3 previousPosition = Position;
        bool hasArrived = Fly(distance);
        if (HitsDuringFlight || hasArrived)
            RecordHits(HitsDuringFlight ? previousPosition : Position);
        if (hasArrived || (FlyTime > 0f && ElapsedTime >= FlyTime) || (Range > 0f && FlownDistance >= Range))
            State = BulletState.Ended;
    }

    /// <summary>Moves the bullet by a distance. Returns whether it has reached the end of its flight.</summary>
    protected abstract bool Fly(float distance);

    /// <summary>Records the units that the bullet has touched between an earlier position and its current position.</summary>
    void RecordHits(Vector3 previousPosition)
    {
        foreach (Unit unit in mesh.Units)
            if (ShapeTests.IsNearSegment(previousPosition, Position, unit, halfWidth) && !HitUnitIds.Contains(unit.Id))
                HitUnitIds.Add(unit.Id);
    }
}

/// <summary>A bullet that flies in one direction.</summary>
sealed class StraightBullet(TileMesh mesh, BulletConfig config) : Bullet(mesh, config)
{
    Vector3 direction = config.Direction.normalized;

    protected override bool Fly(float distance)
    {
        if (direction == default)
            direction = (Target - Position).normalized;
        Position += direction * distance;
        return false;
    }
}

/// <summary>A bullet that follows a moving target until the bullet arrives there.</summary>
sealed class GuideBullet(TileMesh mesh, BulletConfig config) : Bullet(mesh, config)
{
    protected override bool Fly(float distance)
    {
        Position = Vector3.MoveTowards(Position, Target, distance);
        return Vector3.Distance(Position, Target) <= MovementMath.PositionTolerance;
    }
}

/// <summary>A bullet that flies along a track. The track is rotated and scaled so that it always leads to the target.</summary>
sealed class TrackBullet(TileMesh mesh, BulletConfig config, Vector3[] points) : Bullet(mesh, config)
{
    readonly Polyline track = new(points);
    float progress = Math.Clamp(config.TrackPercent, 0f, 1f);

    protected override bool Fly(float distance)
    {
        Vector3 targetOffset = Target - Start,
            trackOffset = track.End - track.Start;
        float squaredLength = trackOffset.x * trackOffset.x + trackOffset.z * trackOffset.z,
            scale = squaredLength > 0f
                ? MathF.Sqrt((targetOffset.x * targetOffset.x + targetOffset.z * targetOffset.z) / squaredLength)
                : 1f,
            length = track.Length * scale;
        progress = length > 0f ? Math.Min(progress + distance / length, 1f) : 1f;
        Vector3 offset = track.GetPosition(progress * track.Length) - track.Start;
        if (squaredLength > 0f)
        {
            // The rotation and scale that map the track to the line between start and target.
            float scaledCos = (targetOffset.x * trackOffset.x + targetOffset.z * trackOffset.z) / squaredLength,
                scaledSin = (targetOffset.x * trackOffset.z - targetOffset.z * trackOffset.x) / squaredLength;
            offset = new(
                offset.x * scaledCos + offset.z * scaledSin,
                offset.y * scale + (targetOffset.y - trackOffset.y * scale) * progress,
                offset.z * scaledCos - offset.x * scaledSin
            );
        }
        Position = Start + offset;
        return progress == 1f;
    }
}

/// <summary>A bullet that flies to its target in an arc, over all units on the way.</summary>
sealed class JumpBullet(TileMesh mesh, BulletConfig config) : Bullet(mesh, config)
{
    /// <summary>Gets 0, because the bullet always lands at its target.</summary>
    protected override float Range => 0f;
    protected override float AimHeight => 0f;
    protected override bool HitsDuringFlight => false;

    protected override bool Fly(float distance)
    {
        float length = Vector3.Distance(Start, Target);
        float progress =
            FlyTime > 0f ? ElapsedTime / FlyTime
            : length > 0f ? FlownDistance / length
            : 1f;
        progress = Math.Min(progress, 1f);
        Position = Vector3.Lerp(Start, Target, progress) + Vector3.up * Polyline.GetArcHeight(TargetHeight, progress);
        return progress == 1f;
    }
}
