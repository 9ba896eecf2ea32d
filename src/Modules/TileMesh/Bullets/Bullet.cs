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
    readonly long? targetId = config.Target;
    readonly float halfWidth = config.CheckWidth / 2f;

    /// <summary>The target unit. It is stored because another unit may get its ID after it has been deleted.</summary>
    Unit? targetUnit = config.Target is { } id ? mesh.Find(id) : null;
    Pace pace = new(config.Speed, config.SpeedAcc, config.SpeedMax);
    float delay = config.LaunchDelay;

    protected Vector3 Start { get; } = config.Position;
    protected float TargetHeight { get; } = config.TargetHeight;
    protected float FlyTime { get; } = config.FlyTime;

    /// <summary>Gets the time in milliseconds since the start of the flight.</summary>
    protected float Elapsed { get; private set; }

    /// <summary>Gets the distance flown so far.</summary>
    protected float Flown { get; private set; }

    /// <summary>Gets the maximum flight distance. 0 means that there is no limit.</summary>
    protected virtual float Range { get; } = config.FlyDistance;

    /// <summary>Gets whether the bullet hits units before the end of its flight.</summary>
    protected virtual bool MeetsOnTheWay => true;

    /// <summary>Gets the height above the target at which the bullet aims.</summary>
    protected virtual float AimHeight => TargetHeight;

    /// <summary>
    /// Gets the position at which the bullet aims. If the target unit has been deleted, this is its last position.
    /// </summary>
    protected Vector3 Target
    {
        get
        {
            if (targetId is { } id && mesh.Find(id) is { } unit && (targetUnit ??= unit) == unit)
                field = unit.Position + Vector3.up * AimHeight;
            return field;
        }
    } = config.TargetPlace ?? config.Position + config.Direction.normalized * config.FlyDistance;

    public Vector3 Position { get; protected set; } = config.Position;
    public BulletState State { get; private set; } = BulletState.Waiting;
    public bool IsPaused { get; set; }

    /// <summary>Gets the IDs of the units that the bullet has hit. Each ID occurs only once.</summary>
    public List<long> Crashed { get; } = [];

    /// <summary>Creates a bullet. Returns null if the type is unknown or the track does not exist.</summary>
    public static Bullet? Make(TileMesh mesh, BulletConfig config) =>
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
        float started = Math.Max(milliseconds - delay, 0f);
        delay = Math.Max(delay - milliseconds, 0f);
        if (delay > 0f)
            return;
        State = BulletState.Flying;
        Elapsed += started;
        float distance = pace.Go(started);
        if (Range > 0f)
            distance = Math.Min(distance, Range - Flown);
        Flown += distance;
        Vector3 before = Position;
        bool isThere = Fly(distance);
        if (MeetsOnTheWay || isThere)
            Meet(MeetsOnTheWay ? before : Position);
        if (isThere || (FlyTime > 0f && Elapsed >= FlyTime) || (Range > 0f && Flown >= Range))
            State = BulletState.Ended;
    }

    /// <summary>Moves the bullet by a distance. Returns whether it has reached the end of its flight.</summary>
    protected abstract bool Fly(float distance);

    /// <summary>Records the units between an earlier position of the bullet and its current position.</summary>
    void Meet(Vector3 before)
    {
        foreach (Unit unit in mesh.Units)
            if (Shapes.IsNear(before, Position, unit, halfWidth) && !Crashed.Contains(unit.Id))
                Crashed.Add(unit.Id);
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

/// <summary>A bullet that follows its target until it reaches it.</summary>
sealed class GuideBullet(TileMesh mesh, BulletConfig config) : Bullet(mesh, config)
{
    protected override bool Fly(float distance)
    {
        Position = Vector3.MoveTowards(Position, Target, distance);
        return Vector3.Distance(Position, Target) <= Ground.Near;
    }
}

/// <summary>A bullet that flies along a track. The track is rotated and scaled so that it always leads to the target.</summary>
sealed class TrackBullet(TileMesh mesh, BulletConfig config, Vector3[] points) : Bullet(mesh, config)
{
    readonly Course track = new(points);
    float share = Math.Clamp(config.TrackPercent, 0f, 1f);

    protected override bool Fly(float distance)
    {
        Vector3 way = Target - Start,
            span = track.End - track.Start;
        float square = span.x * span.x + span.z * span.z,
            scale = square > 0f ? MathF.Sqrt((way.x * way.x + way.z * way.z) / square) : 1f,
            length = track.Length * scale;
        share = length > 0f ? Math.Min(share + distance / length, 1f) : 1f;
        Vector3 place = track.At(share * track.Length) - track.Start;
        if (square > 0f)
        {
            // The rotation and scale that map the track to the line between start and target.
            float along = (way.x * span.x + way.z * span.z) / square,
                across = (way.x * span.z - way.z * span.x) / square;
            place = new(
                place.x * along + place.z * across,
                place.y * scale + (way.y - span.y * scale) * share,
                place.z * along - place.x * across
            );
        }
        Position = Start + place;
        return share == 1f;
    }
}

/// <summary>A bullet that flies to its target in an arc, over all units on the way.</summary>
sealed class JumpBullet(TileMesh mesh, BulletConfig config) : Bullet(mesh, config)
{
    /// <summary>Gets 0, because the bullet always lands at its target.</summary>
    protected override float Range => 0f;
    protected override float AimHeight => 0f;
    protected override bool MeetsOnTheWay => false;

    protected override bool Fly(float distance)
    {
        float length = Vector3.Distance(Start, Target);
        float share =
            FlyTime > 0f ? Elapsed / FlyTime
            : length > 0f ? Flown / length
            : 1f;
        share = Math.Min(share, 1f);
        Position = Vector3.Lerp(Start, Target, share) + Vector3.up * Course.Arc(TargetHeight, share);
        return share == 1f;
    }
}
