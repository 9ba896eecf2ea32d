using Engine;
using Interpreter.Binding;
using Modules.Units;

namespace Modules.SceneManager;

/// <summary>The units of a scene, and the triggers that watch them.</summary>
[PyType("vosk_scene_mgr.SceneMgr")]
public sealed partial class SceneMgr
{
    readonly Dictionary<long, Unit> units = [];
    readonly Dictionary<long, Trigger> triggers = [];
    readonly QuadTree quadTree;
    readonly (float X, float Z, float Width, float Height) area;

    // Reused buffers for results.
    readonly List<Unit> nearbyUnits = [];
    readonly List<long> foundIds = [];
    readonly TriggerChanges changes = new();

    [Py]
    public SceneMgr(float width, float height, float centerX, float centerY, int quadTreeCapacity, int quadTreeMaxLevel)
    {
        quadTree = new(centerX, centerY, width, height, quadTreeCapacity, quadTreeMaxLevel);
        area = (centerX - width / 2, centerY - height / 2, width, height);
    }

    public bool Add(UnitConfig config)
    {
        var unit = new Unit(config);
        if (!units.TryAdd(unit.Id, unit))
            return false;
        quadTree.Add(unit);
        return true;
    }

    public void DeleteUnit(long id)
    {
        if (units.Remove(id, out Unit? unit))
            QuadTree.Remove(unit);
    }

    public void Update(long id, Vector3 position, Vector3 direction)
    {
        if (!units.TryGetValue(id, out Unit? unit))
            return;
        (unit.Position, unit.Direction) = (position, direction);
        QuadTree.Remove(unit);
        quadTree.Add(unit);
    }

    /// <summary>
    /// Returns the IDs of the units that touch a circle and have exactly the given collide mask, in ascending order.
    /// </summary>
    public PyValue Query(Vector3 position, float radius, long collideMask)
    {
        // Create the list first: this can run scripts, which may start another query. Adding numbers runs no scripts.
        var result = PyValue.List();
        nearbyUnits.Clear();
        foundIds.Clear();
        quadTree.Collect(position.x, position.z, radius, collideMask, nearbyUnits);
        foreach (Unit unit in nearbyUnits)
            foundIds.Add(unit.Id);
        foundIds.Sort();
        foreach (long id in foundIds)
            result.Add(id);
        return result;
    }

    public bool Add(TriggerConfig config)
    {
        Unit? followedUnit = null;
        bool isValid = config.TriggerType switch
        {
            TriggerConfig.Unit => units.TryGetValue(config.UnitId, out followedUnit),
            TriggerConfig.Circle or TriggerConfig.Rectangle => true,
            _ => false,
        };
        return isValid && triggers.TryAdd(config.Id, new(config, followedUnit));
    }

    public void DeleteTrigger(long id) => triggers.Remove(id);

    /// <summary>
    /// Advances the time and returns the changes of all triggers whose interval has passed, or None if there is no trigger.
    /// </summary>
    public PyValue UpdateTriggers(long milliseconds)
    {
        if (triggers.Count == 0)
            return PyValue.None;
        List<(long Id, long[] Enter, long[] Leave)> reports = [];
        foreach (var (id, trigger) in triggers)
            if (trigger.Update(milliseconds, quadTree, changes))
                reports.Add((id, [.. changes.EnteredIds], [.. changes.ExitedIds]));
        return Snapshot.Drain(
            reports,
            static report =>
                PyValue.Dict(("id", report.Id), ("enter", PyValue.Of(report.Enter)), ("leave", PyValue.Of(report.Leave)))
        );
    }

    public PyValue DescribeTriggers() =>
        Snapshot.DescribeAll(triggers.Values, static trigger => trigger, static trigger => trigger.Describe());

    public PyValue Describe() =>
        PyValue.Dict(("id", 0), ("origin_x", area.X), ("origin_y", area.Z), ("width", area.Width), ("height", area.Height));

    /// <summary>Writes the distribution of the units to the log.</summary>
    public void WriteToLog() => quadTree.WriteToLog();
}
