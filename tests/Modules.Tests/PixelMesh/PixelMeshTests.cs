/*
 * Drives the mesh through its Python functions and checks the results with assertions inside the
 * scripts. Each test hands a script to RunScript, which puts the helpers of Setup in front: make
 * builds a mesh from a text map, add and block place units and gadgets, and show turns the
 * obstacle map back into text. Orders take effect when a script calls Update with a time in
 * milliseconds; events then reads and empties the queue of move events, so a script that needs an
 * event twice must keep the list.
 */
using Tests.Scripts;

namespace Modules.Tests.PixelMesh;

/// <summary>Tests the mesh with scripts.</summary>
public class PixelMeshTests
{
    /// <summary>Maps are defined as text: "." is a free cell, the first row has z = 0, and x increases to the right.</summary>
    const string Setup = """
        import math, struct, uuid
        from vosk_pixel_mesh import *
        from vosk_math import Vector3 as V
        def data(rows, origin=(0, 0), pixel=1, height=None, base=10):
            rows = rows.split()
            heights = b'' if height is None else bytes([height] * (len(rows) * len(rows[0])))
            sizes = len(rows[0]), len(rows)
            return struct.pack('<fffiiqqqq', *origin, base, pixel, pixel, *sizes, *(sizes if heights else (0, 0))) \
                + bytes(row[x] != '.' for x in range(sizes[0]) for row in rows) + heights
        def make(rows, **options):
            m = PixelMesh()
            assert m.InitByData(str(uuid.uuid4()), data(rows, **options))
            return m
        def add(m, id, x, z, speed=10, valid=False):
            c = UnitConfig()
            c.id, c.position, c.speed = id, V(x, 0, z), speed
            return AddUnit(m, c, is_check_valid=valid)
        def block(m, id, x, z, radius=0, width=0, length=0, facing=(0, 1)):
            c = GadgetConfig()
            c.id, c.gadget_type, c.position, c.radius = id, 1 if radius else 2, V(x, 0, z), radius
            c.width, c.length, c.direction = width, length, V(facing[0], 0, facing[1])
            return AddGadget(m, c)
        def show(m):
            cells, depth = GetObstacleMap(m), GetZSize(m)
            return ' '.join(''.join('.#'[cells[x * depth + z] != 0] for x in range(GetXSize(m))) for z in range(depth))
        def events(m): return [(i['id'], i['move_type'], i['sub_type'], i['move_version']) for i in GetAllMoveInfo(m) or ()]
        def at(m, id): p = GetUnitPosition(m, id); return round(p.x, 3), round(p.z, 3)
        MOVED, STOPPED, PLACED, POINT, ARRIVED = 1, 2, 3, 4, 5
        """;

    /// <summary>
    /// The line break is needed because a raw string literal has none at its end, so the last line
    /// of Setup would otherwise run into the script. Setup packs the cells column by column, with
    /// index x * depth + z, and show reads them back in the same order. Its make function gives
    /// each mesh a new UUID as map name, so two meshes made from the same rows do not share a name.
    /// </summary>
    static void RunScript(string script) => Python.RunScript(Setup + "\n" + script);

    /// <summary>
    /// Speed 10 covers one unit in 100 ms, so arriving in the fifth update means that the way
    /// around the wall is at most 5 units long, against 4 straight through it. The height 13 is the
    /// base 10 plus the height byte 3. A speed of 0 in an order keeps the unit's own speed, while
    /// 1000 covers one unit per millisecond. With a stop distance of 1.5 before x = 0.5, the unit
    /// must halt at x = 2 or a little closer.
    /// </summary>
    [Fact]
    public void UnitsAvoidObstaclesAndArrive() =>
        RunScript(
            """
            m = make('..... .###. .....', height=3)
            assert add(m, 1, .5, 1.5) and not add(m, 1, 0, 0)
            assert MoveToPosition(m, 1, V(4.5, 0, 1.5), 0, 0, move_version=7)
            way = []
            while not way or way[-1][1] == MOVED:
                m.Update(100)
                way += events(m)
                assert not IsObstacle(m, GetUnitPosition(m, 1))
            assert len(way) == 5 and way[-1] == (1, ARRIVED, 0, 7) and way[0] == (1, MOVED, 0, 7), way
            assert at(m, 1) == (4.5, 1.5) and GetUnitPosition(m, 1).y == 13
            assert GetAllMoveInfo(m) is None
            # Already there, blocked, outside.
            for x, z in (4.5, 1.5), (2.5, 1.5), (9, 9):
                assert not MoveToPosition(m, 1, V(x, 13, z), 0, 0)

            # An order with a stop distance and a separate speed.
            assert MoveToPosition(m, 1, V(.5, 0, 2.5), 1.5, 1000)
            m.Update(1); assert events(m) == [(1, MOVED, 0, 0)]
            m.Update(1); m.Update(1); assert events(m)[-1] == (1, ARRIVED, 0, 0) and 1 < at(m, 1)[0] <= 2
            """
        );

    /// <summary>
    /// Each call of order puts the unit back at (0.5, 0.5), gives the orders and runs two updates,
    /// which is 2 units of way. The end position therefore tells which order won: (2.5, 0.5) for
    /// go, (0.5, 2.5) for walk and track, and no change for stop. The direction of walk has length
    /// 5 but must not make the unit faster. An update of 0 ms starts an order without moving the
    /// unit, so the later cases replace an order that is already running.
    /// </summary>
    [Fact]
    public void LatestMoveOrderIsExecuted() =>
        RunScript(
            """
            m = make('.....|.....|.....'.replace('|', ' '))
            add(m, 1, .5, .5)
            def order(*orders):
                SetUnitPositionAndDirection(m, 1, V(.5, 0, .5), V(0, 0, 1))
                for o in orders: o()
                events(m)
                m.Update(100); m.Update(100)
                return at(m, 1)
            AddTrack(m, 'up', struct.pack('<I3f', 1, .5, 0, 2.5))
            go = lambda: MoveToPosition(m, 1, V(4.5, 0, .5), 0, 0)
            walk = lambda: MoveToByDir(m, 1, V(0, 0, 5))
            track = lambda: MoveToByTrack(m, 1, 'up', 0, 0, 0, 0, -1, False)
            stop = lambda: StopMove(m, 1)
            assert order(go, walk) == order(track) == order(go, track) == (.5, 2.5)
            assert order(walk, go) == order(track, go) == order(stop, go) == (2.5, .5)
            assert order(go, stop) == order(walk, track, stop) == (.5, .5)
            # The same after the first order has started.
            tick = lambda: m.Update(0)
            assert order(walk, tick, go, walk) == order(track, tick, go, track) == order(walk, tick, go, tick, walk) == (.5, 2.5)
            assert order(walk, tick, go) == order(track, tick, go) == (2.5, .5)
            """
        );

    /// <summary>
    /// A gadget blocks each cell it touches, even in part: width 2 around x = 4.5 spans 3.5 to 5.5
    /// and blocks columns 3 to 5. Where gadgets overlap, deleting one must leave the cells of the
    /// other blocked, and the cell (3, 1) of the map itself stays blocked throughout. At (0.2, 0.2)
    /// the circle with radius 1 reaches x = 1.2 in the first row, but only 0.8 in the second, which
    /// gives two cells and one; its part outside the map is ignored.
    /// </summary>
    [Fact]
    public void GadgetsBlockUnitsAndRestoreMapWhenDeleted() =>
        RunScript(
            """
            rows = '........ ...#.... ........'
            m, other = make(rows), make(rows)
            add(m, 1, .5, 2.5)
            MoveToPosition(m, 1, V(7.5, 0, 2.5), 0, 0)
            m.Update(100)
            assert block(m, 9, 4.5, 1.5, width=2, length=3) and not block(m, 9, 0, 0, 1)
            assert show(m) == '...###.. ...###.. ...###..' and show(other) == rows
            m.Update(100); m.Update(100)
            assert events(m)[-1][1] == STOPPED and 2.9 < at(m, 1)[0] < 3 and at(m, 1)[1] == 2.5, at(m, 1)

            # Overlapping gadgets, and cells that were already blocked.
            assert block(m, 8, 5.5, 1.5, radius=1)
            assert show(m) == '...####. ...####. ...####.', show(m)
            DeleteGadget(m, 9); DeleteGadget(m, 77)
            assert show(m) == '....###. ...####. ....###.', show(m)
            SetGadgetPositionAndDirection(m, 8, V(.2, 0, .2), V(0, 0, 1))
            assert show(m) == '##...... #..#.... ........', show(m)
            DeleteGadget(m, 8)
            assert show(m) == rows

            # Rotated by 45 degrees, a narrow gadget covers the cells of the diagonal.
            diagonal = make('..... ..... ..... ..... .....')
            block(diagonal, 1, 2.5, 2.5, width=.1, length=4, facing=(1, 1))
            assert show(diagonal) == '..... .##.. .###. ..##. .....', show(diagonal)

            # A unit can leave an obstacle that is added at its position.
            m = make(rows)
            add(m, 1, 5.5, .5); block(m, 1, 5.5, .5, radius=.4)
            assert MoveToPosition(m, 1, V(7.5, 0, .5), 0, 0)
            for _ in range(5): m.Update(100)
            assert events(m)[-1][1] == ARRIVED
            """
        );

    /// <summary>
    /// The wall begins at z = 2 and the map ends at x = 5. The diagonal walk first meets the wall,
    /// loses its z part and goes on along x until the map edge holds it, just below both limits. A
    /// unit that cannot move at all adds no event, although its order is still active. Walking back
    /// by exactly 1 unit shows that the wall does not slow a movement along it. Stopping a unit
    /// that already stands adds no event either.
    /// </summary>
    [Fact]
    public void UnitsMovingInDirectionSlideAlongWalls() =>
        RunScript(
            """
            m = make('..... ..... ..### ..... .....')
            add(m, 1, 1.5, .5)
            assert MoveToByDir(m, 1, V(1, 0, 1), move_version=3) and not MoveToByDir(m, 2, V(1, 0, 1))
            for _ in range(9): m.Update(100)
            x, z = at(m, 1)
            assert 4.9 < x < 5 and 1.9 < z < 2, (x, z)
            events(m); m.Update(100); assert events(m) == []
            MoveToByDir(m, 1, V(-1, 0, 0), 4)
            m.Update(100); assert events(m) == [(1, MOVED, 0, 4)] and at(m, 1) == (round(x - 1, 3), z)
            StopMove(m, 1, move_version=5); StopMove(m, 1)
            assert events(m) == [(1, STOPPED, 0, 5)]
            """
        );

    /// <summary>
    /// The sub type of a POINT event is the index of the point reached. Stop type 0 ends at the
    /// last point, 1 turns around and 2 goes on to the first point again. At 3 units per update,
    /// the nine updates allow 27 units; the first six points need 11 units for type 1 and 13 for
    /// type 2. For type 0 the list has only three entries, so the comparison also shows that no
    /// further point follows. Once a track has ended, its name is reported as empty but the finish
    /// flag stays set.
    /// </summary>
    [Theory]
    [InlineData(0, "0 1 2")]
    [InlineData(1, "0 1 2 1 0 1")]
    [InlineData(2, "0 1 2 0 1 2")]
    public void TrackStopTypeSelectsBehaviorAtEnd(int stopType, string points) =>
        RunScript(
            $$"""
            m = make('..... .....')
            assert AddTrack(m, 't', struct.pack('<I9f', 3, .5, 0, .5, 2.5, 0, .5, 4.5, 0, .5))
            add(m, 1, .5, 1.5, speed=30)
            assert MoveToByTrack(m, 1, 't', {{stopType}}, 0, 0, 0, -1, False) and not MoveToByTrack(m, 1, 'x', 0, 0, 0, 0, 0, False)
            m.Update(100)
            assert IsMoveToByTrack(m, 1, 't') and not IsMoveToByTrack(m, 1, 'x')
            for _ in range(8): m.Update(100)
            told = events(m)
            assert [e[2] for e in told if e[1] == POINT][:6] == list(map(int, '{{points}}'.split())), told
            ended = {{stopType}} == 0
            assert [e[1] for e in told][-3:] == [POINT, MOVED, STOPPED] if ended else told[-1][1] == MOVED
            info = GetTrackMoveInfo(m, 1)
            assert list(info) == 'cur_track_index track_name track_stop_type is_track_reverse is_track_finish x y z'.split()
            assert info['is_track_finish'] is ended and info['track_name'] == ('' if ended else 't')
            # No event is lost, however late a script reads the events.
            for _ in range(300): m.Update(10)
            assert ended or len(GetAllMoveInfo(m)) >= 300
            # Follow the same track again, from its last point.
            StopMove(m, 1)
            assert MoveToByTrack(m, 1, 't', {{stopType}}, .5, 0, 1.5, 2, True)
            events(m); m.Update(0)
            assert GetTrackMoveInfo(m, 1)['cur_track_index'] == 2 and not GetTrackMoveInfo(m, 1)['is_track_finish']
            for _ in range(5): m.Update(100)
            assert next(e[2] for e in events(m) if e[1] == POINT) == 2
            """
        );

    /// <summary>
    /// Track data is a 32-bit count followed by three floats per point, so one point takes 16 bytes
    /// and two take 28. Without data the track name serves as file path, and text is accepted both
    /// as a path and as the data itself. A name in use is refused without data, but accepted again
    /// with new bytes. Missing files, a length that does not fit the count and infinite coordinates
    /// are refused. A track without points stops at once, even with the stop type that turns
    /// around.
    /// </summary>
    [Fact]
    public void TracksAreLoadedFromBytesTextAndFiles() =>
        RunScript(
            """
            import os, tempfile
            m = make('...')
            one, two = struct.pack('<I3f', 1, 1.5, 0, .5), struct.pack('<I6f', 2, .5, 0, .5, 2.5, 0, .5)
            with tempfile.TemporaryDirectory() as folder:
                path = os.path.join(folder, 'track')
                open(path, 'wb').write(one)
                assert AddTrack(m, path, None) and AddTrack(m, 'named', path) and AddTrack(m, 'text', '\0' * 4)
                assert not AddTrack(m, path, None) and AddTrack(m, path, bytearray(two))
            for wrong in None, two[:-1], b'abc', 'no file', two[:-4] + struct.pack('<f', math.inf):
                assert not AddTrack(m, 'wrong', wrong), wrong
            # A track without points, or with one, can be walked.
            add(m, 1, .5, .5)
            for name, end in ('text', STOPPED), ('named', MOVED):
                MoveToByTrack(m, 1, name, 1, 0, 0, 0, -1, False)
                for _ in range(3): m.Update(100)
                assert events(m)[-1][1] == end, name
            """
        );

    /// <summary>
    /// The leader goes around the left end of the wall, which is nearer than the right one, so at
    /// the end the follower must stand to the left of it, at most 1 unit away. Thirty updates give
    /// the leader 24 units of way, far more than it needs. Reaching the distance adds a STOPPED
    /// event, but the state stays 5 because the follow order remains; it changes to 1 only after
    /// the leader is deleted. An unknown id on either side makes the order fail.
    /// </summary>
    [Fact]
    public void FollowersKeepTheirDistance() =>
        RunScript(
            """
            m = make('.......... .########. ..........')
            add(m, 1, .5, .5, speed=10); add(m, 2, 4.5, .5, speed=8)
            assert MoveToByFollow(m, 1, 2, 1) and not MoveToByFollow(m, 1, 3, 1) and not MoveToByFollow(m, 3, 1, 1)
            MoveToPosition(m, 2, V(4.5, 0, 2.5), 0, 0)
            for _ in range(30):
                m.Update(100)
                (x, z), (to_x, to_z) = at(m, 1), at(m, 2)
            assert (to_x, to_z) == (4.5, 2.5) and 0 < to_x - x <= 1 and 2.4 < z < 2.6, (x, z)
            told = [e for e in events(m) if e[0] == 1]
            assert told[-1][1] == STOPPED and GetAllUnitInfo(m)[0]['state'] == 5
            DeleteUnit(m, 2); m.Update(100)
            assert [e[:2] for e in events(m)] == [(1, STOPPED)] and GetAllUnitInfo(m)[0]['state'] == 1
            """
        );

    /// <summary>
    /// A successful check does not promise that the target itself can be reached: the closed room
    /// yields True because the search falls back to the nearest reachable cell. For the target cell
    /// (3, 2) that is (3, 0), two cells away, so the unit ends at (3.5, 0.5) with STOPPED instead
    /// of ARRIVED. With a limit of 0 iterations, a target in a clear line is still accepted, as
    /// (5.5, 0.5) is from there, while one behind the walls needs a search and is refused.
    /// </summary>
    [Fact]
    public void PathSearchStopsAtIterationLimit() =>
        RunScript(
            """
            m = make('...... .####. .#..#. .#..#. .####. ......')
            add(m, 1, .5, .5)
            inside = V(3.5, 0, 2.5)
            assert CheckPathToPosition(m, 1, inside) and not CheckPathToPosition(m, 2, inside)
            assert not CheckPathToPosition(m, 1, V(9, 0, 9))
            # The unit moves to the nearest reachable cell, not to the target.
            MoveToPosition(m, 1, inside, 0, 0)
            for _ in range(9): m.Update(100)
            assert events(m)[-1][1] == STOPPED and at(m, 1) == (3.5, .5), at(m, 1)
            # No other reachable cell is nearer, so the unit only turns.
            MoveToPosition(m, 1, inside, 0, 0, 8); m.Update(100)
            told = GetAllMoveInfo(m)
            assert [(i['move_type'], i['move_version'], i['dir_x'], i['dir_z']) for i in told] == [(STOPPED, 8, 0, 1)], told
            SetFindPathIterateThreshold(m, 0)
            assert not CheckPathToPosition(m, 1, V(2.5, 0, 5.5)) and CheckPathToPosition(m, 1, V(5.5, 0, .5))
            """
        );

    /// <summary>
    /// The map spans x from -4 to 4 and z from 6 to 12, so x = 1 lies in column (1 + 4) / 2 = 2,
    /// which is blocked. Positions outside count as obstacles and have height 0. GetValidPosition
    /// returns a free position unchanged, with its own y, and otherwise the center of a free cell
    /// with the map's height 15; if the radius reaches none, the input comes back. Raycast also
    /// writes to its direction argument: y is dropped and the rest scaled to length 1.
    /// </summary>
    [Fact]
    public void QueriesReturnMapData() =>
        RunScript(
            """
            m = make('..#. ...# ....', origin=(-4, 6), pixel=2, height=5)
            assert (GetOriginX(m), GetOriginZ(m), GetXSize(m), GetZSize(m), GetPixelSize(m)) == (-4, 6, 4, 3, 2)
            assert GetHeight(m, -3, 7) == 15 and GetHeight(m, -5, 7) == 0
            assert IsObstacle(m, V(1, 0, 7)) and IsObstacle(m, V(-4.1, 0, 7)) and not IsObstacle(m, V(-4, 0, 6))
            # The search checks rings, from the minimum x and z on. A radius below one cell has no effect.
            near = lambda x, z, radius: (lambda p: (p.x, p.y, p.z))(GetValidPosition(m, V(x, 1, z), radius))
            assert near(1, 7, 2) == (3, 15, 7) and near(1, 7, 1.9) == (1, 1, 7) and near(-3, 7, 9) == (-3, 1, 7)
            assert near(-30, 7, 99) == (-3, 15, 7) and near(-30, 7, 20) == (-30, 1, 7)
            direction = V(9, 9, 0)
            hit = Raycast(m, V(-3, 0, 7), direction, 50)
            assert -.1 < hit.x < 0 and (hit.y, hit.z) == (15, 7) and direction == V(1, 0, 0)
            free = Raycast(m, V(-3, 0, 11), direction, 5)
            assert (free.x, free.y, free.z) == (2, 15, 11)
            add(m, 1, 1, 7, valid=True); add(m, 2, 1, 7)
            assert at(m, 1) == (3, 7) and at(m, 2) == (1, 7)
            SetUnitPositionAndDirection(m, 2, V(1, 0, 7), V(1, 0, 0), is_check_valid=True, move_version=4)
            assert at(m, 2) == (3, 7) and events(m) == [(2, PLACED, 0, 4)]
            """
        );

    /// <summary>
    /// The second Init with the same path runs after the folder is gone, so it succeeds only if the
    /// first one kept the map. The header has 52 bytes, with the four 64-bit sizes from byte 20 on.
    /// Sizes of -2 and -2 multiply to the right cell count 4, and 2**62 times 4 exceeds 64 bits, so
    /// checking the product alone is not enough. The pixel size at byte 12 must not be 0, and the
    /// height sizes must match the map unless both are 0.
    /// </summary>
    [Fact]
    public void MapFilesAreValidatedAndLoadedOnce() =>
        RunScript(
            """
            import os, tempfile
            good = data('.. .#')
            with tempfile.TemporaryDirectory() as folder:
                path = os.path.join(folder, 'map')
                open(path, 'wb').write(good)
                assert PixelMesh().Init(path) and not PixelMesh().Init(path + 'x')
            m = PixelMesh(); assert m.Init(path) and show(m) == '.. .#'
            sizes = lambda *s: good[:20] + struct.pack('<qqqq', *s) + good[52:]
            for wrong in b'', good[:51], good[:-1], sizes(-2, -2, 0, 0), sizes(2**62, 4, 0, 0), sizes(0, 0, 0, 0), \
                    sizes(2, 2, 1, 1), good[:12] + bytes(4) + good[16:], struct.pack('<f', math.nan) + good[4:]:
                assert not PixelMesh().InitByData('wrong map', wrong)
            """
        );

    /// <summary>A mesh without a map behaves like one with an empty map.</summary>
    [Fact]
    public void MeshWithoutMapIgnoresCalls() =>
        RunScript(
            """
            m = PixelMesh()
            m.Update(100)
            assert not add(m, 1, 0, 0) and not block(m, 1, 0, 0, 1) and not AddTrack(m, 't', bytes(4))
            assert GetAllMoveInfo(m) is None and GetAllUnitInfo(m) == [] and GetTrackMoveInfo(m, 1) is None
            assert GetUnitPosition(m, 1) == V() and GetValidPosition(m, V(1, 2, 3), 5) == V(1, 2, 3)
            assert not IsObstacle(m, V()) and GetObstacleMap(m) == b'' and GetXSize(m) == 0 == GetHeight(m, 1, 1)
            StopMove(m, 1); DeleteUnit(m, 1); DeleteGadget(m, 1); SetUnitSpeed(m, 1, 5); SetFindPathIterateThreshold(m, 5)
            assert not MoveToPosition(m, 1, V(), 0, 0) and not CheckPathToPosition(m, 1, V()) and Raycast(m, V(), V(), 1) == V()
            """
        );
}
