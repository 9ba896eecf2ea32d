using Engine;
using Modules.Walking;

namespace Modules.TileMesh.Movements;

/// <summary>
/// The base class for movements along a path that a script specifies. A blocked tile ends the movement, unless
/// <see cref="MovementConfig.IsSimulation"/> is set.
/// </summary>
abstract class ScriptedMovement(TileMesh mesh, Unit unit, MovementConfig config, Polyline path) : Movement(mesh, unit)
{
    // Copy the values, because the script may use the configuration object again.
    readonly float moveTime = config.MoveTime;
    readonly float endDelay = config.BeforeEnd;
    readonly float height = config.Height;
    readonly float peak = config.HeightRatio is > 0f and < 1f ? config.HeightRatio : 0.5f;
    readonly bool isSimulation = config.IsSimulation;
    AcceleratedSpeed speed = new(
        Math.Abs(config.Speed) < MovementMath.PositionTolerance ? unit.SpeedPerSecond : config.Speed,
        config.SpeedAcc,
        config.SpeedMax
    );
    float delay = config.DelayStart;
    float elapsedTime;
    float traveledDistance;
    float timeAtEnd;

    protected Polyline Path { get; } = path;

    /// <summary>
    /// Creates a movement. Returns null if the type is unknown, the track does not exist or a position is invalid.
    /// </summary>
    public static ScriptedMovement? Create(TileMesh mesh, Unit unit, MovementConfig config)
    {
        Vector3 start = unit.LandingPosition;
        Vector3 end =
            config.MoveDistance > 0f
                ? start + config.Direction.normalized * config.MoveDistance
                : config.OptionalTargetPosition ?? start;
        if (!MovementMath.AreValidPositions(start, end))
            return null;
        var straightPath = new Polyline(start, end);
        return config.MovementType switch
        {
            1 => new StraightMovement(mesh, unit, config, straightPath),
            2 when mesh.Tracks.GetTrack(config.TrackPath) is { } points => new TrackMovement(
                mesh,
                unit,
                config,
                new Polyline([start, .. points])
            ),
            3 => new FlashMovement(mesh, unit, config, straightPath),
            4 => new KnockBackMovement(mesh, unit, config, straightPath),
            _ => null,
        };
    }

    /// <summary>
    /// Gets whether the unit has not reached the end of its path. A movement with a given duration may have a path without
    /// length, for example to jump in place.
    /// </summary>
    bool IsMoving => moveTime > 0f ? elapsedTime < moveTime : traveledDistance < Path.Length;

    public override MoveType? Advance(float milliseconds)
    {
        float activeTime = Math.Max(milliseconds - delay, 0f);
        delay = Math.Max(delay - milliseconds, 0f);
        if (delay > 0f)
            return null;
        if (IsMoving)
        {
            elapsedTime += activeTime;
            float from = traveledDistance;
            traveledDistance =
                moveTime > 0f ? Path.Length * (elapsedTime / moveTime) : traveledDistance + speed.Advance(activeTime);
            traveledDistance = Math.Min(traveledDistance, Path.Length);
            if (!MoveAlongPath(from, traveledDistance))
                return MoveType.Stopped;
            // A unit that slows down may stop before the end.
            if (IsMoving && moveTime <= 0f && speed.HasStopped)
                return MoveType.Stopped;
            if (IsMoving || endDelay > 0f)
                return null;
        }
        timeAtEnd += activeTime;
        return timeAtEnd >= endDelay ? MoveType.Arrived : null;
    }

    /// <summary>
    /// Moves the unit along the path, between two distances from the start of the path. Returns false if the unit is blocked.
    /// </summary>
    protected virtual bool MoveAlongPath(float from, float to)
    {
        // Limit the steps, so that no blocked tile is skipped.
        float maxStep = isSimulation ? to : Grid.Size / 2f;
        do
        {
            // If the distance is large, a step can be too small to change it.
            from = from + maxStep > from ? Math.Min(from + maxStep, to) : to;
            if (!MoveTo(from))
                return false;
        } while (from < to);
        return true;
    }

    /// <summary>Moves the unit to the point at a distance along the path. Returns false if a tile there is blocked.</summary>
    protected bool MoveTo(float distance)
    {
        Vector3 position = Path.GetPosition(distance);
        GridArea tiles = Grid.GetTiles(position, Unit.Width, Unit.Depth);
        if (tiles != Unit.Tiles)
        {
            if (!isSimulation && !Grid.IsFree(tiles, Unit))
                return false;
            Grid.Occupy(Unit, tiles);
        }
        float fraction = Path.Length > 0f ? distance / Path.Length : Math.Min(elapsedTime / moveTime, 1f);
        HeightAbovePath = height == 0f ? 0f : Polyline.GetArcHeight(height, fraction, peak);
        Unit.Position = position + Vector3.up * HeightAbovePath;
        return true;
    }
}

/// <summary>A straight movement. The unit faces its target.</summary>
sealed class StraightMovement(TileMesh mesh, Unit unit, MovementConfig config, Polyline path)
    : ScriptedMovement(mesh, unit, config, path)
{
    public override UnitState State => UnitState.MovingStraight;

    protected override bool MoveAlongPath(float from, float to)
    {
        Unit.Direction = MovementMath.GetDirection(Path.Start, Path.End);
        return base.MoveAlongPath(from, to);
    }
}

/// <summary>
/// A movement to the first point of a track and then along the track. The unit faces the direction in which it moves.
/// </summary>
sealed class TrackMovement(TileMesh mesh, Unit unit, MovementConfig config, Polyline path)
    : ScriptedMovement(mesh, unit, config, path)
{
    int reachedPoints;

    public override UnitState State => UnitState.MovingOnTrack;

    protected override bool MoveAlongPath(float from, float to)
    {
        Vector3 previousPosition = Unit.Position;
        bool isFree = base.MoveAlongPath(from, to);
        if (MovementMath.Distance(previousPosition, Unit.Position) > MovementMath.PositionTolerance)
            Unit.Direction = MovementMath.GetDirection(previousPosition, Unit.Position);
        if (isFree)
            for (int pointCount = Path.CountPoints(to); reachedPoints < pointCount; reachedPoints++)
                Mesh.AddEvent(Unit, MoveType.ReachedTrackPoint, reachedPoints);
        return isFree;
    }
}

/// <summary>
/// A movement that skips the path: the unit stays at the start until the end of the movement and then appears at the target.
/// </summary>
sealed class FlashMovement(TileMesh mesh, Unit unit, MovementConfig config, Polyline path)
    : ScriptedMovement(mesh, unit, config, path)
{
    public override UnitState State => UnitState.Flashing;

    protected override bool MoveAlongPath(float from, float to) => to < Path.Length || MoveTo(to);
}

/// <summary>A knock-back. The unit does not change the direction that it faces.</summary>
sealed class KnockBackMovement(TileMesh mesh, Unit unit, MovementConfig config, Polyline path)
    : ScriptedMovement(mesh, unit, config, path)
{
    public override UnitState State => UnitState.KnockedBack;
}
