using Engine;
using Modules.Walking;

namespace Modules.TileMesh.Movements;

/// <summary>A movement over a course that a script prescribes. Tiles that are not free end it, unless it is a simulation.</summary>
abstract class ScriptedMovement(TileMesh mesh, Unit unit, MovementConfig config, Course course) : Movement(mesh, unit)
{
    // Copied, since the script may use the same object again.
    readonly float moveTime = config.MoveTime;
    readonly float beforeEnd = config.BeforeEnd;
    readonly float height = config.Height;
    readonly float top = config.HeightRatio is > 0f and < 1f ? config.HeightRatio : 0.5f;
    readonly bool isSimulation = config.IsSimulation;
    Pace pace = new(Math.Abs(config.Speed) < Ground.Near ? unit.GivenSpeed : config.Speed, config.SpeedAcc, config.SpeedMax);
    float delay = config.DelayStart;
    float elapsed;
    float travelled;
    float waited;

    protected Course Course { get; } = course;

    /// <summary>Null when the type is unknown, or there is no such track or place.</summary>
    public static ScriptedMovement? Make(TileMesh mesh, Unit unit, MovementConfig config)
    {
        Vector3 start = unit.LandingPlace;
        Vector3 end =
            config.MoveDistance > 0f ? start + config.Direction.normalized * config.MoveDistance : config.Target ?? start;
        if (!Ground.ArePlaces(start, end))
            return null;
        var straight = new Course(start, end);
        return config.MovementType switch
        {
            1 => new StraightMovement(mesh, unit, config, straight),
            2 when mesh.Tracks.GetTrack(config.TrackPath) is { } points => new TrackMovement(
                mesh,
                unit,
                config,
                new Course([start, .. points])
            ),
            3 => new FlashMovement(mesh, unit, config, straight),
            4 => new KnockBackMovement(mesh, unit, config, straight),
            _ => null,
        };
    }

    /// <summary>Who has a time for it may also go up and down in one place.</summary>
    bool IsUnderWay => moveTime > 0f ? elapsed < moveTime : travelled < Course.Length;

    public override MoveType? Advance(float milliseconds)
    {
        float started = Math.Max(milliseconds - delay, 0f);
        delay = Math.Max(delay - milliseconds, 0f);
        if (delay > 0f)
            return null;
        if (IsUnderWay)
        {
            elapsed += started;
            float from = travelled;
            travelled = moveTime > 0f ? Course.Length * (elapsed / moveTime) : travelled + pace.Go(started);
            travelled = Math.Min(travelled, Course.Length);
            if (!Travel(from, travelled))
                return MoveType.Stopped;
            // Who slows down may come to rest before the end.
            if (IsUnderWay && moveTime <= 0f && pace.IsOver)
                return MoveType.Stopped;
            if (IsUnderWay || beforeEnd > 0f)
                return null;
        }
        waited += started;
        return waited >= beforeEnd ? MoveType.Arrived : null;
    }

    /// <summary>Takes the unit along a part of the course; false when something is in the way.</summary>
    protected virtual bool Travel(float from, float to)
    {
        // No tile that could be in the way is stepped over.
        float most = isSimulation ? to : Grid.Size / 2f;
        do
        {
            // Far out on a long course a step can be too short to count.
            from = from + most > from ? Math.Min(from + most, to) : to;
            if (!Put(from))
                return false;
        } while (from < to);
        return true;
    }

    /// <summary>Puts the unit where the course is at some distance; false when it cannot be there.</summary>
    protected bool Put(float distance)
    {
        Vector3 place = Course.At(distance);
        GridArea tiles = Grid.GetTiles(place, Unit.Width, Unit.Depth);
        if (tiles != Unit.Tiles)
        {
            if (!isSimulation && !Grid.IsFree(tiles, Unit))
                return false;
            Grid.Occupy(Unit, tiles);
        }
        float share = Course.Length > 0f ? distance / Course.Length : Math.Min(elapsed / moveTime, 1f);
        Lift = height == 0f ? 0f : Course.Arc(height, share, top);
        Unit.Position = place + Vector3.up * Lift;
        return true;
    }
}

/// <summary>Straight ahead, looking there.</summary>
sealed class StraightMovement(TileMesh mesh, Unit unit, MovementConfig config, Course course)
    : ScriptedMovement(mesh, unit, config, course)
{
    public override UnitState State => UnitState.MovingStraight;

    protected override bool Travel(float from, float to)
    {
        Unit.Direction = Ground.Towards(Course.Start, Course.End);
        return base.Travel(from, to);
    }
}

/// <summary>From where the unit is to the first point of a track and on along it, looking ahead.</summary>
sealed class TrackMovement(TileMesh mesh, Unit unit, MovementConfig config, Course course)
    : ScriptedMovement(mesh, unit, config, course)
{
    int reached;

    public override UnitState State => UnitState.MovingOnTrack;

    protected override bool Travel(float from, float to)
    {
        Vector3 before = Unit.Position;
        bool isFree = base.Travel(from, to);
        if (Ground.Distance(before, Unit.Position) > Ground.Near)
            Unit.Direction = Ground.Towards(before, Unit.Position);
        if (isFree)
            for (int now = Course.CountPoints(to); reached < now; reached++)
                Mesh.Tell(Unit, MoveType.ReachedTrackPoint, reached);
        return isFree;
    }
}

/// <summary>Not there while it lasts, and then at the end at once, whatever lies between.</summary>
sealed class FlashMovement(TileMesh mesh, Unit unit, MovementConfig config, Course course)
    : ScriptedMovement(mesh, unit, config, course)
{
    public override UnitState State => UnitState.Flashing;

    protected override bool Travel(float from, float to) => to < Course.Length || Put(to);
}

/// <summary>Thrown back: the unit goes on looking where it did.</summary>
sealed class KnockBackMovement(TileMesh mesh, Unit unit, MovementConfig config, Course course)
    : ScriptedMovement(mesh, unit, config, course)
{
    public override UnitState State => UnitState.KnockedBack;
}
