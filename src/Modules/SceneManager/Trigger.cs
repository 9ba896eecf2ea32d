using Engine;
using Interpreter.Binding;
using Modules.Units;

namespace Modules.SceneManager;

/// <summary>
/// Watches an area of the scene and reports which units have entered and left it. The area is static or follows a unit. When that
/// unit is deleted, the area counts as empty.
/// </summary>
/// <param name="followed">The unit that the trigger follows, or null.</param>
sealed class Trigger(TriggerConfig config, Unit? followed)
{
    readonly long id = config.Id;
    readonly long collideMask = config.CollideMask;
    readonly long tickInterval = config.TickInterval;
    readonly Vector3 position = config.Position;
    readonly Vector3 direction = new(MathF.Sin(config.Radian), 0, MathF.Cos(config.Radian));
    readonly TriggerShape shape = ShapeOf(config);
    readonly Membership members = new();
    long elapsed;
    long lastLook;

    Vector3 Position => followed?.Position ?? position;

    Vector3 Direction => followed?.Direction ?? direction;

    static TriggerShape ShapeOf(TriggerConfig config) =>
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
    public bool Update(long milliseconds, QuadTree scene, Changes changes)
    {
        elapsed += milliseconds;
        if (elapsed - lastLook < tickInterval)
            return false;
        lastLook = elapsed;
        changes.Inside.Clear();
        if (followed is null or { Node: not null })
            Collect(scene, changes);
        members.Update(changes.Inside, changes.Enter, changes.Leave);
        return changes.Enter.Count > 0 || changes.Leave.Count > 0;
    }

    void Collect(QuadTree scene, Changes changes)
    {
        changes.Near.Clear();
        scene.Collect(Position.x, Position.z, shape.Reach, collideMask, changes.Near);
        Vector3 ahead = new Vector3(Direction.x, 0, Direction.z).normalized;
        if (ahead == Vector3.zero)
            ahead = Vector3.forward;
        foreach (Unit unit in changes.Near)
        {
            float x = unit.Position.x - Position.x,
                z = unit.Position.z - Position.z;
            if (unit != followed && shape.Touches(x * ahead.z - z * ahead.x, x * ahead.x + z * ahead.z, unit.Radius))
                changes.Inside.Add(unit.Id);
        }
    }

    public PyValue Describe() => shape.Describe(id, Position, Direction);
}

/// <summary>The results of a trigger's update. All triggers share the same buffers.</summary>
sealed class Changes
{
    public readonly List<Unit> Near = [];
    public readonly List<long> Inside = [];
    public readonly List<long> Enter = [];
    public readonly List<long> Leave = [];
}
