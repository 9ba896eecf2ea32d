/*
 * Drives the Python module vosk_nav_mesh with scripts, as a game would: a script creates a mesh
 * from a course file, adds units, gives orders, calls Update with milliseconds and checks
 * positions and events. RunScript puts the shared helpers in front of a script, and a failed
 * Python assert is what reports an error. UnitsFollowPathsOfDetour takes its expected corners from
 * the course's JSON file; the other tests use fixed coordinates, mostly on the course 'floors'.
 * Orders only move a unit during Update, so the number and length of the updates decide how far it
 * gets.
 */
using Tests.Scripts;

namespace Modules.Tests.NavMesh;

/// <summary>Tests the navigation mesh on the obstacle courses with scripts.</summary>
public class NavMeshTests
{
    /// <summary>
    /// The doubled dollar sign keeps single braces as Python dictionaries, and only double braces
    /// insert C# values. The constants are the values of move_type in the events. Reading the
    /// events removes them from the mesh, so a call of events returns just what happened since the
    /// previous call; an extra call in a test would swallow events that a later assert expects. at
    /// raises StopIteration for an unknown unit, and flat ignores the height, because paths and
    /// units can differ in y.
    /// </summary>
    static readonly string setup = $$"""
        import json, math, os, struct
        from vosk_nav_mesh import NavMesh
        folder = r'{{Course.DirectoryPath}}'
        MOVED, STOPPED, PLACED, POINT, ARRIVED = 1, 2, 3, 4, 5
        def make(course):
            mesh = NavMesh()
            assert mesh.Init(os.path.join(folder, course + '.tiles'), 0)
            return mesh
        def add(mesh, id, x, y, z, speed=5):
            return mesh.AddUnit({'id': id, 'x': x, 'y': y, 'z': z, 'speed': speed, 'radius': 1, 'team': 'blue'})
        def events(mesh): return [(i['id'], i['move_type'], i['sub_type']) for i in mesh.GetAllMoveInfo()]
        def at(mesh, id=1): return next((i['x'], i['y'], i['z']) for i in mesh.GetAllUnitInfo() if i['id'] == id)
        def flat(a, b): return math.hypot(a[0] - b[0], a[2] - b[2])
        """;

    /// <summary>
    /// The line break is required: a raw string has none at its end, so the first statement of the
    /// script would otherwise continue the definition of flat. The literals drop their common
    /// indentation, which lets the statements start in column zero as Python demands.
    /// </summary>
    static void RunScript(string script) => Python.RunScript(setup + "\n" + script);

    /// <summary>A unit passes every corner of the path that Detour has found, and only arrives if Detour does.</summary>
    [Theory]
    [InlineData("blocks")]
    [InlineData("hills")]
    [InlineData("floors")]
    public void UnitsFollowPathsOfDetour(string course) =>
        RunScript(
            $$"""
            mesh = make('{{course}}')
            walks = arrivals = 0
            for id, answer in enumerate(json.load(open(os.path.join(folder, '{{course}}.json')))):
                # By default, units walk and jump, but do not swim.
                if answer['include'] != 9 or flat(answer['start'], answer['end']) < 1 or len(answer['way']) < 2:
                    continue
                add(mesh, id, *answer['from'])
                place = mesh.SetPositionAndDirection(id, *answer['start'], 0, 0, 1)
                assert flat((place['x'], 0, place['z']), answer['start']) < 1e-3
                assert mesh.MoveToPosition(id, *answer['to'], 0)
                target = mesh.GetTargetPosition(id)
                assert math.dist((target['x'], target['y'], target['z']), answer['end']) < 1e-3
                trail, told = [at(mesh, id)], []
                while not told or told[-1][1] == MOVED:
                    mesh.Update(10)
                    told += events(mesh)
                    trail.append(at(mesh, id))
                    assert len(told) < 10000, answer
                for corner in answer['way']:
                    assert min(flat(corner, place) for place in trail) < 0.05, (id, corner, answer['way'])
                reached = flat(answer['way'][-1], answer['end']) < 1e-3
                assert [e[1] for e in told[-3:]] == ([MOVED, ARRIVED, STOPPED] if reached else [MOVED, MOVED, STOPPED]), answer
                walks += 1
                arrivals += reached
            assert walks > 15 and arrivals > 5, (walks, arrivals)
            """
        );

    /// <summary>
    /// With speed 5, an update of 100 ms moves a unit by 0.5. Stopping 2 short of z = 8 takes 3
    /// units from z = 3, so nine updates suffice, and the unit may overshoot the range by one step,
    /// hence the lower limit of 1.4. Repeating a direction with another length adds no event, and
    /// neither does stopping an idle or unknown unit. A position far from the mesh leaves the unit
    /// where it was and returns that place.
    /// </summary>
    [Fact]
    public void MoveOrdersStartAndEnd() =>
        RunScript(
            """
            mesh = make('floors')
            assert abs(add(mesh, 1, 3, 0, 3)['y'] - .2) < .01 and add(mesh, 1, 0, 0, 0) is None
            assert mesh.GetAllUnitInfo()[0]['state'] == 1
            # Already close enough, too far from the mesh, unknown unit.
            assert not mesh.MoveToPosition(1, 3, 0, 4, 2) and not mesh.MoveToPosition(1, 300, 0, 3, 0) and not mesh.MoveToPosition(2, 3, 0, 3, 0)
            assert mesh.MoveToPosition(1, 3, 0, 8, 2)
            for _ in range(9): mesh.Update(100)
            assert events(mesh)[-2:] == [(1, ARRIVED, 0), (1, STOPPED, 0)] and 1.4 < 8 - at(mesh)[2] <= 2

            # A unit keeps its direction until the edge of the mesh, then moves along the edge.
            assert mesh.MoveToByDir(1, 0, 0, -2) and mesh.MoveToByDir(1, 0, 0, -1) and not mesh.MoveToByDir(2, 0, 0, 1)
            mesh.Update(100); assert events(mesh) == [(1, MOVED, 0)] and mesh.GetAllUnitInfo()[0]['state'] == 6
            mesh.MoveToByDir(1, -1, 0, -1)
            for _ in range(50): mesh.Update(100)
            assert at(mesh)[0] < 1 and at(mesh)[2] < 1 and all(e[1] == MOVED for e in events(mesh))
            mesh.StopMove(1); mesh.StopMove(1); mesh.StopMove(2)
            assert events(mesh) == [(1, STOPPED, 0)]

            place = mesh.SetPositionAndDirection(1, 5, 0, 5, 1, 0, 0)
            assert place['x'] == 5 and events(mesh) == [(1, PLACED, 0)] and mesh.GetAllUnitInfo()[0]['dir_x'] == 1
            assert mesh.SetPositionAndDirection(1, 500, 0, 5, 0, 0, 1) == place and events(mesh) == []
            mesh.SetUnitSpeed(1, 0); mesh.MoveToByDir(1, 1, 0, 0); mesh.Update(100); assert at(mesh)[0] == 5
            mesh.DeleteUnit(1); mesh.Update(100); assert mesh.GetAllUnitInfo() == []
            """
        );

    /// <summary>Units avoid the river, unless a script lets them swim. Jumps can be forbidden.</summary>
    [Fact]
    public void UnitsUseOnlyAllowedAreas() =>
        RunScript(
            """
            mesh = make('floors')
            add(mesh, 1, 13, 0, 30)
            assert mesh.GetUnitAreaInclude(1) == 9 and mesh.GetUnitAreaExclude(1) == 0 == mesh.GetUnitAreaInclude(2)
            def go(x, z):
                mesh.SetPositionAndDirection(1, 13, 0, 30, 0, 0, 1)
                assert mesh.MoveToPosition(1, x, 0, z, 0)
                for _ in range(400): mesh.Update(50)
                return events(mesh)[-2][1] == ARRIVED
            assert go(23, 30)
            # A unit that is stopped during a jump over the river is placed on the other side.
            mesh.SetPositionAndDirection(1, 13, 0, 30, 0, 0, 1); mesh.MoveToPosition(1, 23, 0, 30, 0)
            while at(mesh)[0] < 17: mesh.Update(50)
            mesh.StopMove(1); assert flat(at(mesh), (21, 0, 30)) < .1 and mesh.GetAllMoveInfo()[-1]['x'] == at(mesh)[0]
            mesh.SetUnitAreaExclude(1, 8, True); mesh.SetUnitAreaExclude(1, 6, True); mesh.SetUnitAreaExclude(1, 2, False)
            assert mesh.GetUnitAreaExclude(1) == 12 and not go(23, 30)
            """
        );

    /// <summary>
    /// A track is a little-endian count followed by three floats per point, so three points take 40
    /// bytes. An accepted order starts with the next Update: until then IsMoveToByTrack is false,
    /// and a failed call for an unknown track does not cancel it. Sixty updates of 50 ms cover 15
    /// units. The points lie 2 apart, so the first six, 0 1 2 1 0 1, are reached after 12 units,
    /// which shows the unit turning around at the end. The 300 short updates check that unread
    /// events pile up.
    /// </summary>
    [Fact]
    public void UnitsFollowTracks() =>
        RunScript(
            """
            mesh = make('floors')
            add(mesh, 1, 3, 0, 3)
            track = lambda *points: struct.pack(f'<I{3 * len(points)}f', len(points), *(v for p in points for v in p))
            assert mesh.AddTrack('t', track((3, 0, 5), (5, 0, 5), (5, 0, 3))) and not mesh.AddTrack('t') and not mesh.GetTrackPoint('none')
            assert mesh.MoveToByTrack(1, 't', 1, 0, 0, 0, -1, False) and mesh.MoveToByTrack(1, 't', 1, 0, 0, 0, -1, False)
            assert not mesh.MoveToByTrack(1, 'none', 1, 0, 0, 0, -1, False) and not mesh.IsMoveToByTrack(1)
            for _ in range(60): mesh.Update(50)
            assert [e[2] for e in events(mesh) if e[1] == POINT][:6] == [0, 1, 2, 1, 0, 1]
            assert mesh.IsMoveToByTrack(1) and mesh.IsMoveToByTrack(1, 't') and not mesh.IsMoveToByTrack(1, 'x')
            for _ in range(300): mesh.Update(5)
            mesh.StopMove(1); assert len(events(mesh)) > 300
            # Follow the track again, once, from its last point, after a walk to another position.
            assert mesh.MoveToByTrack(1, 't', 0, 3, 0, 7, 2, False)
            for _ in range(60): mesh.Update(50)
            told = events(mesh)
            assert [e for e in told if e[1] != MOVED] == [(1, POINT, 2), (1, STOPPED, 0)] and flat(at(mesh), (5, 0, 3)) < 1e-3
            info = mesh.GetTrackMoveInfo(1)
            assert info['is_track_finish'] and info['track_name'] == '' and mesh.GetTrackMoveInfo(2) is None
            """
        );

    /// <summary>
    /// Without a map, GetHeight picks the floor near the given y; a selected map replaces that y
    /// with its own height. A cell's height is the base plus its byte, and a row lies along x. For
    /// the map 'row', the world position x = -1002.5, z = 1001.5 is column 2 of row 1, so byte 6
    /// gives 10 + 6 = 16. There is no floor there, so the map's height is returned as it is.
    /// Columns or rows outside 0 to 3 fall back to the given y, here 0.
    /// </summary>
    [Fact]
    public void HeightMapSelectsFloor() =>
        RunScript(
            """
            mesh = make('floors')
            # Under the bridge and on it.
            assert abs(mesh.GetHeight(12, 0, 12) - .2) < .1 and abs(mesh.GetHeight(12, 5, 12) - 4.2) < .2
            assert mesh.GetHeight(900, 7, 900) == 7
            # The x axes of the map and the world have opposite directions.
            assert mesh.AddHeightMap('deck', 1.5, 20, 20, -20, 0, bytes([3]) * 400) and not mesh.SetHeightMap('none')
            assert mesh.SetHeightMap('deck') and abs(mesh.GetHeight(12, 0, 12) - 4.2) < .2
            assert add(mesh, 1, 12, 0, 12)['y'] > 4
            row = NavMesh(); assert row.Init(os.path.join(folder, 'floors.tiles'), 0)
            row.AddHeightMap('row', 10, 4, 4, 1000, 1000, bytes(range(16))); row.SetHeightMap('row')
            heights = [row.GetHeight(-x, 0, z) for x, z in ((1002.5, 1001.5), (1004.5, 1001.5), (1002.5, 1004.5), (990, 1001))]
            assert heights == [16, 0, 0, 0], heights
            assert not mesh.AddHeightMap('no file', 0, 1, 1, 0, 0)
            """
        );

    /// <summary>
    /// Loaded data is remembered by name: the second 'good' succeeds with empty data. The invalid
    /// variants therefore need names of their own and come first. In the file, the magic is
    /// followed by the version at offset 4, the tile width is at 24, and the first tile has its
    /// reference at 40, its size at 44 and its data from 48. Zeroing the next reference leaves only
    /// the first tile, so (6, 6) still has a floor but (40, 40) does not, and GetHeight returns the
    /// given 2.
    /// </summary>
    [Fact]
    public void SurfaceFilesAreValidatedAndLoadedOnce() =>
        RunScript(
            """
            path = os.path.join(folder, 'blocks.tiles')
            good = open(path, 'rb').read()
            mesh = NavMesh()
            for name, data, kind in ('magic', b'x' + good[1:], 0), ('version', good[:4] + b'\2' + good[5:], 0), \
                    ('short', good[:-1], 0), ('tiny tiles', good[:24] + struct.pack('<f', 1e-9) + good[28:], 0), ('empty', b'', 0), ('obstacles', good, 1), ('other', good, 7):
                assert not mesh.InitByData(name, data, kind), name
            assert not mesh.Init(path + 'x', 0) and mesh.InitByData('good', good, 0) and mesh.InitByData('good', b'', 0)
            # A tile without reference ends the set.
            hills = open(os.path.join(folder, 'hills.tiles'), 'rb').read()
            first = 48 + struct.unpack_from('<i', hills, 44)[0]
            assert mesh.InitByData('one tile', hills[:first] + bytes(4) + hills[first + 4:], 0)
            assert mesh.GetHeight(6, 99, 6) == 99 and mesh.GetHeight(6, 2, 6) != 2 and mesh.GetHeight(40, 2, 40) == 2
            """
        );

    /// <summary>
    /// Scene does not call the base constructor, so a mesh must work without it and accept the
    /// additional argument on creation. Before a surface is loaded, GetHeight returns 0 and not the
    /// given y, unlike a position off a loaded mesh.
    /// </summary>
    [Fact]
    public void MeshWithoutSurfaceIgnoresCalls() =>
        RunScript(
            """
            class Scene(NavMesh):
                def __init__(self, name): self.name = name
            mesh = Scene('harbour')
            mesh.Update(100)
            assert add(mesh, 1, 0, 0, 0) is None and not mesh.AddTrack('t', bytes(4)) and mesh.GetHeight(1, 2, 3) == 0
            assert mesh.GetAllUnitInfo() == mesh.GetAllMoveInfo() == [] and not mesh.MoveToPosition(1, 0, 0, 0, 0)
            """
        );

    /// <summary>
    /// The texts are part of what scripts can observe, including the prefix PyNavMesh_. None as a
    /// track or map name passes the general check and gets a message of its own, whereas Init
    /// rejects it as a wrong type. An ID of 1.5 is not truncated, the key 5 that is no string is
    /// ignored, and 2 ** 64 gives a TypeError although Python usually reports an OverflowError for
    /// such numbers. The mesh has a surface, so the calls do not end early for lack of one.
    /// </summary>
    [Theory]
    [InlineData("Init(None, 0)", "PyNavMesh_Init args type error")]
    [InlineData("InitByData('x', 'text', 0)", "PyNavMesh_InitByData args type error")]
    [InlineData("AddUnit()", "PyNavMesh_AddUnit args type error")]
    [InlineData("AddUnit({'id': 1.5})", "PyNavMesh_AddUnit id type error:float")]
    [InlineData("AddUnit({'id': 1, 'speed': 'x', 5: 5})", "PyNavMesh_AddUnit speed type error:str")]
    [InlineData("GetUnitAreaInclude('x')", "PyNavMesh_GetUnitAreaInclude args type error")]
    [InlineData("AddHeightMap('x')", "PyNavMesh_AddHeightMap args type error")]
    [InlineData("AddHeightMap(None, 0, 1, 1, 0, 0)", "PyNavMesh_AddHeightMap height_map_path is null error")]
    [InlineData("SetHeightMap(None)", "PyNavMesh_SetHeightMap height_map_path is null error")]
    [InlineData("MoveToPosition(1, 2, 3, 4)", "PyNavMesh_MoveToPosition args type error")]
    [InlineData("MoveToByTrack(1, None, 0, 0, 0, 0, 0, False)", "PyNavMesh_MoveToByTrack track_path is null error")]
    [InlineData("IsMoveToByTrack(1, None)", "PyNavMesh_IsMoveToByTrack track_path is null error")]
    [InlineData("IsMoveToByTrack(1, 2)", "PyNavMesh_IsMoveToByTrack args type error")]
    [InlineData("Update('x')", "PyNavMesh_Update args type error")]
    [InlineData("StopMove(2 ** 64)", "PyNavMesh_StopMove args type error")]
    public void InvalidArgumentsRaiseTypeError(string call, string text) =>
        Python.AssertRaises("TypeError: " + text, setup + $"\nmake('blocks').{call}");
}
