using Engine;
using Modules.Walking;

namespace Modules.TileMesh.Movements;

/// <summary>
/// The base class for movements along a path that a script specifies. A blocked tile ends the movement, unless it is a
/// simulation.
/// </summary>
abstract class ScriptedMovement(TileMesh mesh, Unit unit, MovementConfig config, Course course) : Movement(mesh, unit)
{
    // Copy the values, because the script may use the configuration object again.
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

    /// <summary>
    /// Creates a movement. Returns null if the type is unknown, the track does not exist or a position is invalid.
    /// </summary>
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

    /// <summary>
    /// Gets whether the unit has not reached the end of its path. A movement with a given duration may have a path without
    /// length, for example to jump in place.
    /// </summary>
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
            // A unit that slows down may stop before the end.
            if (IsUnderWay && moveTime <= 0f && pace.IsOver)
                return MoveType.Stopped;
            if (IsUnderWay || beforeEnd > 0f)
                return null;
        }
        waited += started;
        return waited >= beforeEnd ? MoveType.Arrived : null;
    }

    /// <summary>Moves the unit along a part of the path. Returns false if the unit is blocked.</summary>
    protected virtual bool Travel(float from, float to)
    {
        // Limit the steps, so that no blocked tile is skipped.
        float most = isSimulation ? to : Grid.Size / 2f;
        do
        {
            // If the distance is large, a step can be too small to change it.
            from = from + most > from ? Math.Min(from + most, to) : to;
            if (!Put(from))
                return false;
        } while (from < to);
        return true;
    }

    /// <summary>Moves the unit to the position at a distance on the path. Returns false if the unit cannot be there.</summary>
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

/// <summary>A straight movement. The unit faces its target.</summary>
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

/// <summary>
/// A movement to the first point of a track and then along the track. The unit faces the direction in which it moves.
/// </summary>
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

/// <summary>
/// A movement that skips the path: the unit stays at the start until the end of the movement and then appears at the target.
/// </summary>
sealed class FlashMovement(TileMesh mesh, Unit unit, MovementConfig config, Course course)
    : ScriptedMovement(mesh, unit, config, course)
{
    public override UnitState State => UnitState.Flashing;

    protected override bool Travel(float from, float to) => to < Course.Length || Put(to);
}

/// <summary>A knock-back. The unit does not change the direction that it faces.</summary>
sealed class KnockBackMovement(TileMesh mesh, Unit unit, MovementConfig config, Course course)
    : ScriptedMovement(mesh, unit, config, course)
{
    public override UnitState State => UnitState.KnockedBack;
}
