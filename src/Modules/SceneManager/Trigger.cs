using Engine;
using Interpreter.Binding;
using Modules.Units;

namespace Modules.SceneManager;

/// <summary>
/// Watches an area of the scene and reports which units have entered and left it. The area is static or follows a unit. When that
/// unit is deleted, the area counts as empty.
/// </summary>
/// <param name="followedUnit">The unit that the trigger follows, or null.</param>
sealed class Trigger(TriggerConfig config, Unit? followedUnit)
{
    readonly long id = config.Id;
    readonly long collideMask = config.CollideMask;
    readonly long tickInterval = config.TickInterval;
    readonly Vector3 position = config.Position;
    readonly Vector3 direction = new(MathF.Sin(config.Radian), 0, MathF.Cos(config.Radian));
    readonly TriggerShape shape = CreateShape(config);
    readonly Membership members = new();
    long elapsed;
    long lastUpdate;

    Vector3 Position => followedUnit?.Position ?? position;

    Vector3 Direction => followedUnit?.Direction ?? direction;

    static TriggerShape CreateShape(TriggerConfig config) =>
        config switch
        {
            { TriggerType: TriggerConfig.Circle } => new TriggerCircle(config.Radius),
            { TriggerType: TriggerConfig.Rectangle } or { Radius: <= 0 } => new TriggerRectangle(config.Length, config.Width),
            { Radian: > 0 } => new TriggerSector(config.Radian, config.Radius),
            _ => new TriggerCircle(config.Radius),
        };

    /// <summary>
    /// Advances the time. When the interval has passed, finds the units in the area. Returns whether there are changes.
    /// </summary>
    public bool Update(long milliseconds, QuadTree scene, TriggerChanges changes)
    {
        elapsed += milliseconds;
        if (elapsed - lastUpdate < tickInterval)
            return false;
        lastUpdate = elapsed;
        changes.InsideIds.Clear();
        if (followedUnit is null or { Node: not null })
            CollectUnits(scene, changes);
        members.Update(changes.InsideIds, changes.EnteredIds, changes.ExitedIds);
        return changes.EnteredIds.Count > 0 || changes.ExitedIds.Count > 0;
    }

    void CollectUnits(QuadTree scene, TriggerChanges changes)
    {
        changes.NearbyUnits.Clear();
        scene.Collect(Position.x, Position.z, shape.BoundingRadius, collideMask, changes.NearbyUnits);
        Vector3 forward = new Vector3(Direction.x, 0, Direction.z).normalized;
        if (forward == Vector3.zero)
            forward = Vector3.forward;
        foreach (Unit unit in changes.NearbyUnits)
        {
            float x = unit.Position.x - Position.x,
                z = unit.Position.z - Position.z;
            if (unit != followedUnit && shape.Touches(x * forward.z - z * forward.x, x * forward.x + z * forward.z, unit.Radius))
                changes.InsideIds.Add(unit.Id);
        }
    }

    public PyValue Describe() => shape.Describe(id, Position, Direction);
}

/// <summary>The results of a trigger's update. All triggers share the same buffers.</summary>
sealed class TriggerChanges
{
    public readonly List<Unit> NearbyUnits = [];
    public readonly List<long> InsideIds = [];
    public readonly List<long> EnteredIds = [];
    public readonly List<long> ExitedIds = [];
}
