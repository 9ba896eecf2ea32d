/*
 * Tests a scene that finds units by area and reports which units enter or leave its triggers. Most
 * tests run Python scripts that start with the helpers of Setup; the last one calls SceneMgr
 * directly to read its log output. The random tests keep their own model of the units in the
 * script, compute the expected ids from it and compare them with the scene, using fixed seeds so
 * that a failure can be repeated. Triggers compare each evaluation with the one before, so the
 * order of moves and calls of tick decides what is reported.
 */
using System.Text;
using Logging;
using Modules.SceneManager;
using Tests.Scripts;

namespace Modules.Tests.SceneManager;

/// <summary>Tests the queries and triggers for units in an area with scripts.</summary>
public class SceneManagerTests
{
    /// <summary>
    /// Scripts insert this text at their left margin, so its lines must not be indented as a whole.
    /// The functions add, watch, tick and move look up the global scene when they are called, so a
    /// script can assign another scene and go on using them. The capacity of 2 makes the quadtree
    /// split after very few units. A trigger reacts to mask 1, which is also the default of unit.
    /// Without triggers GetTriggerInfo returns None, which tick cannot iterate, so scripts call the
    /// function directly in that case.
    /// </summary>
    const string Setup = """
        import math, random
        from vosk_scene_mgr import *
        from vosk_math import Vector3
        def unit(id, x, z, radius=0, mask=1, facing=(0, 1)):
            c = UnitConfig()
            c.id, c.position, c.radius, c.collide_mask = id, Vector3(x, 0, z), radius, mask
            c.direction = Vector3(facing[0], 0, facing[1])
            return c
        def trigger(id, type, **values):
            c = TriggerConfig()
            c.id, c.trigger_type, c.collide_mask = id, type, 1
            for name, value in values.items():
                setattr(c, name, value)
            return c
        UNIT, CIRCLE, RECTANGLE = 1, 2, 3
        scene = SceneMgr(width=100, height=100, center_x=0, center_y=0, quad_tree_capacity=2, quad_tree_max_level=5)
        add = lambda *args, **named: AddUnit(scene, unit(*args, **named))
        watch = lambda *args, **named: AddTrigger(scene, trigger(*args, **named))
        tick = lambda ms=0: [(t['id'], t['enter'], t['leave']) for t in GetTriggerInfo(scene, ms)]
        def move(id, x, z, facing=(0, 1)):
            UpdateUnit(scene, id, Vector3(x, 0, z), Vector3(facing[0], 0, facing[1]))
        """;

    /// <summary>
    /// Compares queries and triggers after thousands of moves, inside and outside the scene, with a search through all units.
    /// Positions are multiples of a quarter, so that both compute without rounding.
    /// </summary>
    [Theory]
    [InlineData(1, 4, 6)]
    [InlineData(2, 1, 1000000)]
    [InlineData(3, 50, 0)]
    public void QueriesAndTriggersMatchSearchThroughAllUnits(int seed, int capacity, int maxLevel) =>
        Python.RunScript(
            $$"""
            {{Setup}}
            r = random.Random({{seed}})
            scene = SceneMgr(100, 60, 8, -4, {{capacity}}, {{maxLevel}})
            quarter = lambda low, high: r.randrange(low * 4, high * 4) / 4
            place = lambda: (quarter(-60, 80), quarter(-45, 40)) if r.random() < .95 else (8, -4)
            units, areas = {}, {}
            for id in range(6):
                x, z, radius, length, width = *place(), quarter(1, 30), quarter(1, 50), quarter(1, 50)
                if id % 2:
                    areas[id] = lambda u, x=x, z=z, r=radius: (u[0] - x) ** 2 + (u[1] - z) ** 2 <= (u[2] + r) ** 2
                    assert watch(id, CIRCLE, position=Vector3(x, 0, z), radius=radius)
                else:
                    areas[id] = lambda u, x=x, z=z, l=length, w=width: \
                        max(abs(u[0] - x) - w / 2, 0) ** 2 + max(abs(u[1] - z) - l / 2, 0) ** 2 <= u[2] ** 2
                    assert watch(id, RECTANGLE, position=Vector3(x, 0, z), length=length, width=width)
            inside = {id: [] for id in areas}

            for step in range(4000):
                id, (x, z) = r.randrange(150), place()
                if id not in units:
                    units[id] = x, z, quarter(0, 3) if r.random() < .9 else quarter(10, 20), r.choice([1, 1, 3])
                    assert add(id, *units[id])
                elif r.random() < .1:
                    DeleteUnit(scene, id)
                    del units[id]
                else:
                    units[id] = x, z, *units[id][2:]
                    move(id, x, z)
                if step % 5 == 0:
                    x, z, radius, mask = *place(), quarter(0, 30), r.choice([1, 2, 3])
                    expected = sorted(id for id, u in units.items()
                        if u[3] == mask and (u[0] - x) ** 2 + (u[1] - z) ** 2 <= (u[2] + radius) ** 2)
                    assert QueryUnit(scene, Vector3(x, 9, z), radius, mask) == expected, step
                if step % 20 == 0:
                    expected = []
                    for id, area in areas.items():
                        now = sorted(other for other, u in units.items() if u[3] == 1 and area(u))
                        enter, leave = [u for u in now if u not in inside[id]], [u for u in inside[id] if u not in now]
                        if enter or leave:
                            expected.append((id, enter, leave))
                        inside[id] = now
                    assert tick() == expected, step
            """
        );

    /// <summary>
    /// Compares rotated sectors and rectangles with another method, which checks whether the unit's circle contains any of many
    /// points of the shape. Cases that are too close for this method are skipped, with a tolerance for the outer corners of
    /// sectors.
    /// </summary>
    [Fact]
    public void RotatedTriggersDetectUnitsInside() =>
        Python.RunScript(
            $$"""
            {{Setup}}
            r = random.Random(5)
            checked = 0
            for round in range(300):
                scene = SceneMgr(100, 100, 0, 0, 2, 5)
                angle, x, z = r.uniform(0, 7), r.uniform(-9, 9), r.uniform(-9, 9)
                ahead, right = (math.sin(angle), math.cos(angle)), (math.cos(angle), -math.sin(angle))
                length, width, radius, radian = (r.uniform(1, 9) for _ in range(4))
                radian /= 3
                steps = [i / 15 for i in range(16)]
                if round % 3 == 2:
                    arc = [radian * i / 30 for i in range(-30, 31)]
                    points = [(a * radius * math.cos(b), a * radius * math.sin(b)) for a in steps for b in arc]
                else:
                    points = [((a - .5) * length, (b - .5) * width) for a in steps for b in steps]
                add(0, x, z, facing=ahead)
                if round % 3 == 0:
                    watch(1, RECTANGLE, position=Vector3(x, 0, z), length=length, width=width, radian=angle)
                    DeleteUnit(scene, 0)
                elif round % 3 == 1:
                    watch(1, UNIT, unit_id=0, length=length, width=width)
                else:
                    watch(1, UNIT, unit_id=0, radius=radius, radian=radian)
                points = [(x + a * ahead[0] + b * right[0], z + a * ahead[1] + b * right[1]) for a, b in points]
                sure = {}
                for id in range(1, 40):
                    ux, uz, size = x + r.uniform(-9, 9), z + r.uniform(-9, 9), r.uniform(.8, 2)
                    add(id, ux, uz, size)
                    nearest = min(math.hypot(ux - px, uz - pz) for px, pz in points)
                    if not size < nearest < size * (1.42 if round % 3 == 2 else 1) + .5:
                        sure[id] = nearest < size
                        checked += 1
                entered = [id for _, enter, _ in tick() for id in enter]
                assert all((id in entered) == inside for id, inside in sure.items()), (round, sure, entered)
            assert checked > 5000
            """
        );

    /// <summary>
    /// With an interval of 100 ms, calls of 40 ms add up to 40, 80 and 120, so only the third one
    /// evaluates the trigger and the fourth returns nothing. Deleted units are still reported as
    /// leaving at the next evaluation. Ids of units and triggers are separate, so both may be 1,
    /// but a second trigger with the same id, an unknown type or a missing unit is refused. Adding
    /// a new unit 1 does not revive the trigger of the deleted one: unit 4 leaves although it is
    /// near again.
    /// </summary>
    [Fact]
    public void TriggersReportEnteringAndLeavingUnits() =>
        Python.RunScript(
            $$"""
            {{Setup}}
            assert GetTriggerInfo(scene, 10) is None and add(1, 0, 0) and add(2, 3, 0) and not add(2, 0, 0)
            assert watch(7, CIRCLE, radius=5, tick_interval=100) and not watch(7, CIRCLE) and not watch(8, 4)
            assert [tick(40) for _ in range(4)] == [[], [], [(7, [1, 2], [])], []]
            DeleteUnit(scene, 2)
            assert tick(100) == [(7, [], [2])]
            DeleteTrigger(scene, 7)
            assert GetTriggerInfo(scene, 0) is None

            # A trigger that is attached to unit 1 never reports that unit. All others leave when unit 1 is deleted.
            assert not watch(1, UNIT, unit_id=99) and watch(1, UNIT, unit_id=1, radius=2)
            add(3, 1, 0), add(4, 50, 50)
            assert tick() == [(1, [3], [])]
            move(1, 50, 49)
            assert tick() == [(1, [4], [3])]
            DeleteUnit(scene, 1)
            add(1, 50, 49)
            assert tick() == [(1, [], [4])] and tick() == []
            """
        );

    /// <summary>
    /// A rotation by an angle around the y axis has the quaternion (0, sin(angle / 2), 0, cos(angle
    /// / 2)), which is about 0.707 twice for 90 degrees. The free rectangle gets this angle from
    /// its radian value, the carried one from the unit's direction (1, 0). Attached triggers report
    /// the unit's position instead of their own. The scene origin is the center minus half the
    /// size, here 0 - 100 / 2 = -50. Quaternions are compared with a tolerance because they are
    /// rounded.
    /// </summary>
    [Fact]
    public void DebugInfoDescribesTriggerShapes() =>
        Python.RunScript(
            $$"""
            {{Setup}}
            add(1, 2, 3, facing=(1, 0))
            half = math.sqrt(.5)
            near = lambda a, b: all(abs(x - y) < 1e-5 for x, y in zip(a, b))
            watch(1, CIRCLE, radius=5, position=Vector3(1, 2, 3))
            watch(2, RECTANGLE, length=4, width=2, radian=math.pi / 2)
            watch(3, UNIT, unit_id=1, radius=5, radian=.5)
            watch(4, UNIT, unit_id=1, length=4, width=2)
            circle, rectangle, sector, carried = GetTriggerDebugInfo(scene)
            assert circle == {'id': 1, 'radius': 5, 'position': [1, 2, 3]}
            assert sector == {'id': 3, 'radian': .5, 'radius': 5, 'position': [2, 0, 3], 'direction': [1, 0, 0]}
            assert near(rectangle['quaternion'], [0, half, 0, half]) and near(carried['quaternion'], [0, half, 0, half])
            assert (rectangle['length'], rectangle['width'], carried['position']) == (4, 2, [2, 0, 3])
            assert GetSceneDebugInfo(scene) == {'id': 0, 'origin_x': -50, 'origin_y': -50, 'width': 100, 'height': 100}
            """
        );

    /// <summary>
    /// Checks the text, the order and the line ends of the log output, so a change of the format
    /// has to be repeated in the expected lines.
    /// </summary>
    [Fact]
    public void QuadTreeIsWrittenToLog() =>
        Python.Run(() =>
        {
            var scene = new SceneMgr(100, 100, 0, 0, quadTreeCapacity: 2, quadTreeMaxLevel: 5);
            scene.Add(
                new UnitConfig
                {
                    Id = 7,
                    Position = new(10, 1, 10),
                    CollideMask = 3,
                }
            );
            // This unit keeps the default position and mask, so it lies at the center of the
            // scene, on both lines that divide it.
            scene.Add(new UnitConfig { Id = 8 });
            var sink = new QuadTreeLogSink();
            // The default logger is static and thus shared with other tests, so it has to be put
            // back once the tree is written.
            Logger? originalLogger = LogRegistry.Default;
            LogRegistry.Default = new Logger("scene", sink);
            scene.WriteToLog();
            // The logger is restored before the comparison, so a failed assertion cannot leave the
            // test's sink in place.
            LogRegistry.Default = originalLogger;
            // The four quadrants have their centers at 25 and -25, a quarter of the scene size
            // from the middle. Unit 7 at (10, 10) belongs to the one around (25, 25), while unit 8
            // on the dividing lines stays in the root. Units are listed below a line with their
            // mask, and empty quadrants are written too.
            string[] expected =
            [
                "0 ",
                "0:0 0 0 ",
                "mask:0 ",
                "unit:8 0 0 0 ",
                "1 ",
                "1:1 -25 25 ",
                "2:1 25 25 ",
                "mask:3 ",
                "unit:7 10 1 10 ",
                "3:1 -25 -25 ",
                "4:1 25 -25 ",
            ];
            // Each line arrives as a message of its own that ends with a line break.
            Assert.Equal(expected.Select(line => line + "\n"), sink.Messages);
        });

    /// <summary>Collects the messages of the quadtree. Other tests may log at the same time.</summary>
    sealed class QuadTreeLogSink : Sink
    {
        public readonly List<string> Messages = [];

        public override void Write(in LogRecord record)
        {
            // Records are chosen by the source file that wrote them, compared as UTF-8 bytes. If
            // the logging code moves to a file with another name, nothing is collected and the
            // test fails.
            if (record.Location.File.EndsWith("QuadTree.Log.cs"u8))
                Messages.Add(Encoding.UTF8.GetString(record.Text));
        }
    }
}
