/*
 * Drives the native board module vosk_tile_mesh with Python scripts whose asserts are the checks.
 * Each test passes its script to RunScript, which puts the shared Setup text in front, so a script
 * starts with a new empty board and short helpers for adding units, moving them, firing bullets
 * and reading the results. Commands only start an action; time passes when tick calls Update, so
 * the expected positions depend on speed, tick length and tick count. Pending events also stay on
 * the board until a script reads them, so a test that compares a whole event list must first empty
 * it with events().
 */
using Tests.Scripts;

namespace Modules.Tests.TileMesh;

/// <summary>Tests the battle board with scripts.</summary>
public class TileMeshTests
{
    /// <summary>
    /// The board has 10 columns and 8 rows of size 1, with its corner at the world origin and no
    /// rotation. In fill, a pair becomes a vector with y = 0, and the hasattr check makes a
    /// misspelt option fail instead of silently adding an attribute. Values given by a test
    /// override the defaults, because the right side of | wins. With the default speed of 10, a
    /// tick of 100 ms moves a unit by 1, or one tile. The constants are the move_type values of
    /// events; the movement types passed to move and the results of state are separate numberings.
    /// </summary>
    const string Setup = """
        import math, struct
        from vosk_tile_mesh import *
        from vosk_math import Vector3 as V
        MOVED, STOPPED, PLACED, POINT, ARRIVED = 1, 2, 3, 4, 5
        def fill(config, values):
            for name, value in values.items():
                assert hasattr(config, name)
                setattr(config, name, V(value[0], 0, value[1]) if isinstance(value, tuple) else value)
            return config
        board = TileMesh(10, 8, 1, V(), 0)
        def add(id, x, z, **values): return AddUnit(board, fill(UnitConfig(), dict(id=id, position=(x, z), speed=10) | values))
        def move(id, type, **values): return MoveToByType(board, id, fill(MovementConfig(), dict(movement_type=type) | values))
        def fire(id, type, x, z, **values):
            return AddBullet(board, fill(BulletConfig(), dict(id=id, bullet_type=type, position=(x, z), speed=10) | values))
        def tick(times=1, ms=100):
            for _ in range(times): board.Update(ms)
        def events(): return [(i['id'], i['move_type']) for i in GetAllMoveInfo(board)]
        def at(id): return next((round(i['x'], 3), round(i['z'], 3)) for i in GetAllUnitInfo(board) if i['id'] == id)
        def state(id): return next(i['state'] for i in GetAllUnitInfo(board) if i['id'] == id)
        def near(a, b): return math.dist(a, b) < 1e-3
        """;

    /// <summary>
    /// The line break is needed because a raw string ends without one, and the script would
    /// otherwise continue the last line of near. Both texts share one namespace, and the helpers
    /// look up board when they are called, so a script that assigns another TileMesh to board
    /// redirects them to it.
    /// </summary>
    static void RunScript(string script) => Python.RunScript(Setup + "\n" + script);

    /// <summary>
    /// Boundaries are first column, first row, last column, last row. With tiles of size 2,
    /// position (3, 5) is column 1, row 2, and a unit of 2 by 3 tiles centered at (4, 5) covers x 2
    /// to 6 and z 2 to 8, hence (1, 1, 2, 3). GetGridData is indexed by row, then column. On the
    /// rotated board, (11, 15) is 1 and -5 away from the origin (10, 20); the -5 along z becomes 5
    /// along the tiles' x axis, so the unit is in column 2, row 0.
    /// </summary>
    [Fact]
    public void TilesAreConvertedToWorldPositions() =>
        RunScript(
            """
            board = TileMesh(4, 5, 2, V(), 0)
            add(1, 3, 5); assert GetUnitGridBoundary(board, 1) == (1, 2, 1, 2) and IsGridOwner(board, 1, 2, 1)
            SetUnitPosition(board, 1, V(-1, 0, 5)); assert GetGridUnits(board, 0, 2) == [1] and GetGridUnits(board, 1, 2) == []
            (place,) = GetNearestPositionInDistance(board, V(3.2, 0, 5.9), 0, 9)
            assert near((place.x, place.z), (3, 5))
            # A unit with several tiles is at their center.
            add(2, 4, 5, grid_width=2, grid_height=3); assert GetUnitGridBoundary(board, 2) == (1, 1, 2, 3)
            assert GetUnitTargetGridDistance(board, 1, 2) == 1 and GetUnitTargetGridDistance(board, 1, 9) == 0
            SetGridDisable(board, 3, 4, True); SetGridDisable(board, 9, 9, True)
            data = GetGridData(board)
            assert len(data) == 5 and data[4][3] == [True, []] and data[2][:2] == [[False, [1]], [False, [2]]]
            DeleteUnit(board, 2); assert GetGridUnits(board, 1, 1) == []
            # With a rotation of 90 degrees, the x axis of the tiles is the -z axis of the world.
            board = TileMesh(4, 5, 2, V(10, 7, 20), math.pi / 2)
            add(1, 11, 15); assert GetUnitGridBoundary(board, 1) == (2, 0, 2, 0)
            place = GetNearestPositionToUnit(board, V(99, 0, 15), 1, 0, False); assert near((place.x, place.y, place.z), (11, 7, 15))
            """
        );

    /// <summary>
    /// Covers both ways of moving: unit 1 goes straight in a simulation, unit 2 follows a path and
    /// gets its negative speed only after the move was accepted. The acceleration must not lift
    /// unit 1 out of its negative speed either. The tick of -1000 ms matters because a negative
    /// speed times a negative time would be a step forward.
    /// </summary>
    [Fact]
    public void NegativeSpeedDoesNotMoveUnits() =>
        RunScript(
            """
            add(1, 2.5, 2.5, speed=-5); add(2, 2.5, 4.5)
            assert move(1, 1, target_position=(9, 2.5), speed_acc=100.0, is_simulation=True) and MoveToPosition(board, 2, V(9, 0, 4), 0, True)
            SetUnitSpeed(board, 2, -5)
            tick(50); tick(ms=-1000)
            assert (at(1), at(2)) == ((2.5, 2.5), (2.5, 4.5))
            """
        );

    /// <summary>
    /// A repeated ID, a move to the unit's own tile and an unknown unit are refused. The units 10
    /// to 16 fill rows 0 to 6 of column 3, so the only gap is row 7 and the trail must contain (3,
    /// 7). During the move, the next tile must already belong to unit 1 alone. Once the gap is
    /// disabled, the last argument of MoveToPosition decides between refusal and going as near as
    /// possible, which ends in column 4 with STOPPED, not ARRIVED. The race for the middle tile may
    /// have either winner, so both results are accepted.
    /// </summary>
    [Fact]
    public void UnitsAvoidOtherUnits() =>
        RunScript(
            """
            add(1, .5, .5)
            assert not add(1, 5, 5) and not MoveToPosition(board, 1, V(.5, 0, .5), 0, False) and not MoveToPosition(board, 9, V(), 0, True)
            for z in range(7): add(10 + z, 3.5, z + .5)
            assert MoveToPosition(board, 1, V(6.5, 0, .5), 0, False) and state(1) == 2
            trail = []
            while state(1) == 2:
                tick(ms=50)
                info = GetAllMoveInfo(board)[-1]
                trail.append((info['grid_x'], info['grid_y']))
                assert GetGridUnits(board, info['next_grid_x'], info['next_grid_y']) == [1]
            assert trail[-1] == (6, 0) and (3, 7) in trail and info['move_type'] == ARRIVED and at(1) == (6.5, .5)

            # A wall without a gap: as near as possible, or not at all.
            SetGridDisable(board, 3, 7, True)
            assert not MoveToPosition(board, 1, V(.5, 0, .5), 0, False) and MoveToPosition(board, 1, V(.5, 0, .5), 0, True)
            tick(9); assert events()[-1] == (1, STOPPED) and at(1) == (4.5, .5)
            assert not CheckPathToPosition(board, 1, V(.5, 0, .5), 0) and CheckPathToPosition(board, 1, V(9.5, 0, .5), 0)
            # A ghost unit and other units do not block each other.
            SetUnitFlag(board, 1, 1, True); assert MoveToPosition(board, 1, V(.5, 0, .5), 0, False)
            SetUnitFlag(board, 1, 1, False); SetUnitFlag(board, 10, 1, True); assert MoveToPosition(board, 1, V(.5, 0, .5), 0, False)

            # If two units move to the same tile, one of them gets it.
            board = TileMesh(3, 1, 1, V(), 0)
            add(1, .5, .5); add(2, 2.5, .5)
            assert MoveToPosition(board, 1, V(1.5, 0, .5), 0, True) and MoveToPosition(board, 2, V(1.5, 0, .5), 0, True)
            tick(5); assert sorted([at(1), at(2)]) in ([(.5, .5), (1.5, .5)], [(1.5, .5), (2.5, .5)])
            """
        );

    /// <summary>
    /// An unknown target and the unit itself are refused as targets. State 5 lasts while unit 1
    /// follows, so the loop ends only when the follower has caught up with a target twice as fast.
    /// Unit 2 is two tiles wide, so its center lies on a tile corner: the target (6.5, 6.5) gives
    /// columns and rows 6 to 7 and the position (7, 7). Distances count from the nearest covered
    /// tile, so column 9 is 2 away from column 7. Deleting the target ends the move with STOPPED
    /// and state 1.
    /// </summary>
    [Fact]
    public void UnitsFollowOtherUnits() =>
        RunScript(
            """
            add(1, .5, .5); add(2, 6.5, .5, grid_width=2, grid_height=2, speed=20)
            assert not MoveToUnit(board, 1, 3, 1, True) and not MoveToUnit(board, 1, 1, 1, True) and MoveToUnit(board, 1, 2, 1, False)
            MoveToPosition(board, 2, V(6.5, 0, 6.5), 0, False)
            while state(1) == 5: tick()
            assert GetUnitTargetGridDistance(board, 1, 2) == 1 and (1, ARRIVED) in events() and at(2) == (7, 7), at(2)
            assert CheckToUnit(board, 1, 2, 0) and CheckToPosition(board, 2, V(9, 0, 7), 2) and not CheckToPosition(board, 2, V(9, 0, 7), 1)
            SetUnitPosition(board, 2, V(6.5, 0, 1)); assert CheckPathToUnit(board, 1, 2, 1) and MoveToUnit(board, 1, 2, 0, False)
            tick(); DeleteUnit(board, 2); tick(5)
            assert events()[-1] == (1, STOPPED) and state(1) == 1
            """
        );

    /// <summary>
    /// At speed 4, a tick moves the unit by 0.4. StopMoveAtNextPosition lets it finish the step to
    /// 1.5, whereas StopMove leaves it where it is, at 2.3, and frees column 1 behind it. The bare
    /// events() call after the pause discards earlier events, so the empty list proves that a
    /// paused unit reports nothing. In the last case, one tick from (.9, .5) towards (1.5, 1.5)
    /// ends near (1.11, .84), which is over unit 2's tile; the stopped unit must then own tile (1,
    /// 1), where it was heading.
    /// </summary>
    [Fact]
    public void UnitsStopAndPause() =>
        RunScript(
            """
            add(1, .5, .5, speed=4)
            go = lambda: MoveToPosition(board, 1, V(8.5, 0, .5), 0, False)
            assert not StopMove(board, 1) and not StopMove(board, 9) and not StopMoveAtNextPosition(board, 1)
            go(); tick(); assert StopMoveAtNextPosition(board, 1); tick(5)
            assert at(1) == (1.5, .5) and events()[-1] == (1, STOPPED)
            go(); tick(); SetUnitPause(board, 1, True); events(); tick(5); assert events() == [] and at(1) == (1.9, .5)
            SetUnitPause(board, 1, False); tick(); assert StopMove(board, 1) and at(1) == (2.3, .5)
            assert events() == [(1, MOVED), (1, STOPPED)] and GetGridUnits(board, 1, 0) == []
            # A unit between two tiles moves directly to the next one.
            SetUnitSpeed(board, 1, 12); go(); tick(); assert at(1) == (3.5, .5)
            SetUnitPosition(board, 1, V(5, 0, 5)); assert events()[-2:] == [(1, STOPPED), (1, PLACED)]
            # A unit that stops over the corner of an occupied tile does not take that tile.
            SetUnitPosition(board, 1, V(.9, 0, .5)); add(2, 1.5, .5); SetUnitSpeed(board, 1, 4)
            MoveToPosition(board, 1, V(1.5, 0, 1.5), 0, False); tick(); assert 1 < at(1)[0] and at(1)[1] < 1
            StopMove(board, 1); assert GetGridUnits(board, 1, 0) == [2] and GetUnitGridBoundary(board, 1) == (1, 1, 1, 1)
            """
        );

    /// <summary>
    /// The heights follow 4 * height * p * (1 - p), where p is the elapsed part of the flight:
    /// after the delay of 200 ms, the third tick has p = 100 / 500 and gives 4 * 2 * .2 * .8 =
    /// 1.28. A flash of 150 ms happens in the second tick. The track data is a point count followed
    /// by x, y, z for each point; at 2 per tick, the first tick passes the first point and goes on,
    /// hence POINT and MOVED. Speed changes after the step: 2.5 + .5 = 3 at speed 5, then 1 per
    /// tick at the maximum of 10.
    /// </summary>
    [Fact]
    public void MovementTypesControlUnits() =>
        RunScript(
            """
            add(1, .5, .5); add(2, 8.5, .5)
            assert MoveToPositionStraight(board, 1, V(3.2, 0, 3.2)) and state(1) == 3
            tick(4); assert at(1) == (3.2, 3.2) and events()[-1] == (1, ARRIVED)
            # An obstacle stops the unit, but not in a simulation.
            SetUnitPosition(board, 1, V(5.5, 0, .5)); MoveToPositionStraight(board, 1, V(9.5, 0, .5))
            tick(9); assert 7 <= at(1)[0] < 8 and events()[-1] == (1, STOPPED)
            move(1, 1, target_position=(9.5, .5), is_simulation=True); tick(9); assert at(1) == (9.5, .5)

            # A throw in an arc: a delay of 200 ms, a flight of 500 ms, and 100 ms on the ground.
            SetUnitPosition(board, 1, V(1.5, 0, 4.5)); events()
            assert move(1, 4, direction=(1, 0), move_distance=4, move_time=500, height=2, delay_start=200, before_end=100)
            heights = []
            for _ in range(8):
                tick(); heights.append(round(GetAllUnitInfo(board)[0]['y'], 2))
            assert heights == [0, 0, 1.28, 1.92, 1.92, 1.28, 0, 0], heights
            assert at(1) == (5.5, 4.5) and events()[-1] == (1, ARRIVED)
            # A unit that is stopped during a throw lands, even if a second throw has replaced the first.
            for _ in range(2): move(1, 4, direction=(0, 1), move_distance=1, move_time=500, height=2); tick(2)
            assert GetAllUnitInfo(board)[0]['y'] > 1 and StopMove(board, 1) and GetAllUnitInfo(board)[0]['y'] == 0
            SetUnitPosition(board, 1, V(5.5, 0, 4.5))
            # Without a target, the unit moves up and down in place.
            assert move(1, 4, height=2, move_time=200); tick(); assert GetAllUnitInfo(board)[0]['y'] == 2
            tick(); assert GetAllUnitInfo(board)[0]['y'] == 0 and at(1) == (5.5, 4.5) and events()[-1] == (1, ARRIVED)

            # A flash passes over other units, but its target must be free.
            for x in range(10): add(20 + x, x + .5, 2.5)
            assert move(1, 3, target_position=(5.5, 1.5), move_time=150)
            tick(); assert at(1) == (5.5, 4.5) and state(1) == 6
            tick(); assert at(1) == (5.5, 1.5)
            move(1, 3, target_position=(5.5, 2.5), move_time=50); tick(); assert at(1) == (5.5, 1.5) and events()[-1] == (1, STOPPED)

            assert not move(1, 2, track_path='t') and not move(1, 9) and not move(9, 1)
            assert AddTrack(board, 't', struct.pack('<I6f', 2, 5.5, 0, .5, 2.5, 0, .5)); events()
            assert move(1, 2, track_path='t', speed=20); tick(3)
            assert events() == [(1, POINT), (1, MOVED), (1, POINT), (1, ARRIVED)] and at(1) == (2.5, .5)
            # Acceleration up to a maximum speed.
            move(1, 1, target_position=(7.5, .5), speed=5, speed_acc=50, speed_max=10); way = []
            for _ in range(3): tick(); way.append(at(1)[0])
            assert way == [3, 4, 5], way
            # A deceleration that stops the unit before its target.
            SetUnitPosition(board, 1, V(.5, 0, .5))
            move(1, 4, target_position=(7.5, .5), speed=10, speed_acc=-50); tick(9); assert at(1) == (2, .5) and events()[-1] == (1, STOPPED)
            """
        );

    /// <summary>
    /// In shoot, the old bullet is deleted first because a used ID is refused, which the second
    /// fire checks. State 1 is waiting for launch, 2 flying and 3 finished. At z = 1.2 the bullet
    /// passes unit 1 at a distance of .7, more than its radius of .4, so it hits only with a
    /// check_width. The hook track is 2 long and its target 4 away, so it is doubled and turned,
    /// which puts its middle point at (-1.5, 2.5). That is 2.83 from the start, so three ticks end
    /// .17 further, at (-1.38, 2.62).
    /// </summary>
    [Fact]
    public void BulletsHitUnits() =>
        RunScript(
            """
            for id, x, z in (0, 9.5, 3.5), (1, 3.5, .5), (2, 6.5, .5), (3, 6.5, 4.5): add(id, x, z, radius=.4)
            def bullet(id): return next(i for i in GetAllBulletInfo(board) if i['id'] == id)
            def shoot(type, ticks, x=.5, z=.5, **values):
                DeleteBullet(board, 1)
                assert fire(1, type, x, z, **values) and not fire(1, type, 0, 0, **values)
                tick(ticks)
                b = bullet(1)
                return b['crash_list'], b['state'], (round(b['x'], 2), round(b['y'], 2), round(b['z'], 2))
            # In a straight line, for a distance or a time, after a delay.
            assert shoot(1, 9, direction=(1, 0), fly_distance=5) == ([1], 3, (5.5, 0, .5))
            assert shoot(1, 9, direction=(1, 0), fly_time=300, launch_delay=250) == ([1], 3, (4, 0, .5))
            assert shoot(1, 2, direction=(1, 0), launch_delay=500) == ([], 1, (.5, 0, .5))
            assert shoot(1, 4, z=1.2, direction=(1, 0)) == ([], 2, (4.5, 0, 1.2))
            assert shoot(1, 4, z=1.2, direction=(1, 0), check_width=.8)[0] == [1]
            ClearBulletCrashed(board, 1); assert bullet(1)['crash_list'] == []
            SetBulletPause(board, 1, True); tick(); assert bullet(1)['x'] == 4.5
            ResetBulletConfig(board, 1, fill(BulletConfig(), dict(bullet_type=1, position=(9.5, .5), speed=10, direction=(-1, 0))))
            tick(4); assert bullet(1)['crash_list'] == [2]

            # Towards a moving target, or to its last position after it was deleted, even if its ID is reused.
            MoveToPosition(board, 3, V(9.5, 0, 7.5), 0, False)
            assert shoot(2, 20, target_id=3, target_height=1) == ([3], 3, (9.5, 1, 7.5))
            DeleteBullet(board, 1); fire(1, 2, 9.5, .5, target_id=3); tick(); DeleteUnit(board, 3); add(3, .5, .5); tick(9)
            assert bullet(1)['state'] == 3 and bullet(1)['z'] == 7.5; DeleteUnit(board, 3)

            # Along a track that is rotated and stretched towards the target.
            AddTrack(board, 'hook', struct.pack('<I9f', 3, 0, 0, 0, 1, 0, 1, 2, 0, 0))
            hook = dict(target_position=(.5, 4.5), track_path='hook')
            assert shoot(3, 3, **hook)[2] == (-1.38, 0, 2.62) and shoot(3, 9, **hook)[1:] == (3, (.5, 0, 4.5))
            assert shoot(3, 0, track_percent=.5, **hook)[2] == (.5, 0, .5) and not fire(5, 3, 0, 0, track_path='none') and not fire(5, 7, 0, 0)
            # Later changes of the configuration have no effect.
            config = fill(BulletConfig(), dict(id=6, bullet_type=2, position=(.5, 7.5), target_position=(.5, 6.5), speed=100))
            AddBullet(board, config); config.target_position = V(9, 0, 9); tick(); assert bullet(6)['z'] == 6.5; DeleteBullet(board, 6)
            # In an arc, which only hits units where the bullet lands.
            assert shoot(4, 3, target_id=2, target_height=2, fly_time=600) == ([], 2, (3.5, 2, .5))
            assert shoot(4, 6, target_id=2, target_height=2, fly_time=600) == ([2], 3, (6.5, 0, .5))
            # In an arc, for a distance in a direction.
            assert shoot(4, 6, direction=(1, 0), fly_distance=3, target_height=2, fly_time=600) == ([1], 3, (3.5, 0, .5))
            DeleteBullet(board, 1); assert GetAllBulletInfo(board) == []
            """
        );

    /// <summary>
    /// The shape text is pasted into the call as source, so Python evaluates math.pi / 2. The last
    /// two numbers are the shape type and the faction, where -1 accepts all factions; each unit's
    /// faction equals its ID, so 2 leaves only unit 2. A unit's radius counts: unit 3 is 2 away
    /// with radius .5, so a circle of 1.5 just reaches it. Angle 0 points along x and math.pi / 2
    /// along z. Unit 1 stands at the center and is found even by a sector that points away from the
    /// others. An unknown type finds nothing.
    /// </summary>
    [Theory]
    [InlineData("1, 0, 0, 1, -1", "1 2")]
    [InlineData("1.5, 0, 0, 1, -1", "1 2 3")]
    [InlineData("1.5, 0, 0, 1, 2", "2")]
    [InlineData("1, 6, 0, 2, -1", "1 2 4")]
    [InlineData("1, 6, math.pi / 2, 2, -1", "1 3")]
    [InlineData("9, math.pi / 2, 0, 3, -1", "1 2 4")]
    [InlineData("9, math.pi / 2, math.pi, 3, -1", "1")]
    [InlineData("9, math.pi / 2, math.pi / 2, 3, -1", "1 3")]
    [InlineData("1.5, 9, 0, 4, -1", "3 4")]
    [InlineData("3, 1, 0, 5, -1", "1 2")]
    [InlineData("9, 9, 9, 6, -1", "")]
    public void ShapesSelectUnits(string shape, string ids) =>
        RunScript(
            $$"""
            for id, x, z in (1, 4.5, 4.5), (2, 5.5, 4.5), (3, 4.5, 6.5), (4, 7.5, 4.5): add(id, x, z, radius=.2 if id != 3 else .5, faction=id)
            found = SelectByType(board, V(4.5, 0, 4.5), {{shape}})
            assert found == [int(id) for id in '{{ids}}'.split()], found
            """
        );

    /// <summary>
    /// Of the 9 tiles within distance 1, one is occupied and one disabled, which leaves 7; the
    /// whole board has 80 - 2 = 78. The distance 2 ** 31 - 1 checks that adding it to a tile index
    /// does not overflow. The point is slightly off the tile center, so that (4, 3) is the single
    /// nearest tile, and (4, 3) and (4, 5) count as ahead in direction -x. With False,
    /// GetNearestPositionToUnit may return the disabled tile (5, 4). Unit 7 does not exist, so the
    /// given point's own tile is returned.
    /// </summary>
    [Fact]
    public void FreePositionsAreFound() =>
        RunScript(
            """
            add(1, 4.5, 4.5); SetGridDisable(board, 5, 4, True)
            here = V(4.6, 0, 4.4)
            tiles = lambda places: [(int(p.x), int(p.z)) for p in places]
            assert len(GetNearestPositionInDistance(board, here, 1, 99)) == 7 == len(GetRandomPositionInDistance(board, here, 1, 99))
            assert tiles(GetNearestPositionInDistance(board, here, 1, 1)) == [(4, 3)]
            assert tiles(GetNearestPositionOutDistance(board, here, 1, 1)) == [(4, 2)]
            assert len(GetNearestPositionInDistance(board, here, 2 ** 31 - 1, 99)) == 78
            ahead = tiles(GetNearestPositionInDistanceByDir(board, here, V(-1, 0, 0), 1, 9)); assert sorted(ahead) == [(3, 3), (3, 4), (3, 5), (4, 3), (4, 5)]
            assert all(abs(x - 4) <= 2 and abs(z - 4) <= 2 for x, z in tiles(GetRandomPositionInDistance(board, here, 2, 5)))
            to = lambda *args: tiles([GetNearestPositionToUnit(board, V(9, 0, 4.5), *args)])
            assert to(1, 1, False) == [(5, 4)] and to(1, 1, True) != [(5, 4)] and to(7, 1, True) == [(9, 4)]
            """
        );
}
