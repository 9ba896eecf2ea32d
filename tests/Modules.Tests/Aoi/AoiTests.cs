/*
 * Checks the Python module for areas of interest with scripts that state their expectations as
 * asserts and start with the shared Setup. A unit sees another if its interest mask shares a bit
 * with the other's mask and their grid cells are at most one apart in each direction, or if either
 * unit is global. Global units have no cell and refuse moves. GetUnitAOIInfo reports additions and
 * deletions since the last query of that unit, while GetAOIUpdateList empties a separate list of
 * changed units, so the order of queries within a script matters.
 */
using Tests.Scripts;

namespace Modules.Tests.Aoi;

/// <summary>Tests the area of interest (AOI), which determines the units that can see each other.</summary>
public class AoiTests
{
    /// <summary>
    /// The defaults give each unit mask 1 and interest 1, so neighbours see each other unless a
    /// script says otherwise. The lambdas look up aoi when they are called, so a script that
    /// assigns a new AOI afterwards also redirects add and move to it. The function info passes on
    /// None for an unknown unit and sorts the IDs, since their order is not part of the contract.
    /// Setup is not an interpolated string, so its braces reach Python unchanged; it must be
    /// inserted at the start of a line because Python depends on the indentation.
    /// </summary>
    const string Setup = """
        from vosk_aoi import *
        from vosk_math import Vector3
        def config(id, x, z, mask=1, interest=1, everywhere=False):
            c = UnitConfig()
            c.id, c.position, c.mask, c.interest_mask, c.is_global = id, Vector3(x, 0, z), mask, interest, everywhere
            return c
        def info(aoi, id):
            found = GetUnitAOIInfo(aoi, id)
            return found and {name: sorted(ids) for name, ids in found.items()}
        aoi = AOI(width=100, height=100, grid_pix=10)
        add = lambda *args, **named: AddUnit(aoi, config(*args, **named))
        move = lambda id, x, z: UpdateUnitPosition(aoi, id, Vector3(x, 0, z))
        """;

    /// <summary>
    /// Compares thousands of random moves, additions and deletions, inside and outside the map, with a simple table that the
    /// script updates by comparing all pairs of units.
    /// </summary>
    [Theory]
    [InlineData(1, 60, 200, 100)]
    [InlineData(2, 120, 60, 60)]
    public void VisibilityMatchesComparisonOfAllPairs(int seed, int maxUnits, int width, int height) =>
        Python.RunScript(
            $$"""
            {{Setup}}
            import random
            r = random.Random({{seed}})
            across, down = {{width}} // 15, {{height}} // 15
            aoi = AOI({{width}}, {{height}}, 15)
            class Unit: pass
            units, changed = [], set()

            def cell(x, z):
                at = int(x / 15), int(z / 15)
                return at if -15 < x and -15 < z and at[0] < across and at[1] < down else None
            def sees(a, b):
                if a is b or not a.interest & b.mask or not (a.everywhere or a.cell) or not (b.everywhere or b.cell):
                    return False
                return a.everywhere or b.everywhere or max(abs(a.cell[0] - b.cell[0]), abs(a.cell[1] - b.cell[1])) <= 1
            def compare(u):
                for a, b in [pair for other in units for pair in ((u, other), (other, u))]:
                    if sees(a, b) != (b.id in a.seen):
                        a.seen ^= {b.id}
                        b.by ^= {a.id}
                        changed.update((a.id, b.id))

            for step in range(4000):
                x, z = r.uniform(-20, {{width}} + 20), r.uniform(-20, {{height}} + 20)
                what = r.random()
                if not units or (what < .1 and len(units) < {{maxUnits}}):
                    u = Unit()
                    u.id, u.mask, u.interest, u.everywhere = r.randrange(200), r.choice([1, 2, 3, 1 << 63]), r.randrange(4), r.random() < .05
                    u.cell = None if u.everywhere else cell(x, z)
                    u.seen, u.by, u.read = set(), set(), set()
                    new = all(other.id != u.id for other in units)
                    assert AddUnit(aoi, config(u.id, x, z, u.mask, u.interest, u.everywhere)) == new
                    if new:
                        units.append(u)
                        compare(u)
                elif what < .15:
                    u = r.choice(units)
                    DeleteUnit(aoi, u.id)
                    u.cell, u.everywhere = None, False
                    compare(u)
                    units.remove(u)
                else:
                    u = r.choice(units)
                    if r.random() < .7 and u.cell:
                        x, z = u.cell[0] * 15 + r.uniform(-15, 30), u.cell[1] * 15 + r.uniform(-15, 30)
                    at = cell(x, z)
                    assert UpdateUnitPosition(aoi, u.id, Vector3(x, 0, z)) == (at is not None and not u.everywhere)
                    if at and not u.everywhere:
                        u.cell = at
                        compare(u)
                if step % 3 == 0 and units:
                    u = r.choice(units)
                    found = GetUnitAOIInfo(aoi, u.id)
                    assert all(len(ids) == len(set(ids)) for ids in found.values())
                    assert set(found['me_interest']) == u.seen and set(found['interest_me']) == u.by, step
                    assert set(found['me_interest_add']) == u.seen - u.read, step
                    assert set(found['me_interest_delete']) == u.read - u.seen, step
                    u.read = set(u.seen)
                if step % 7 == 0:
                    found = GetAOIUpdateList(aoi)
                    assert sorted(found) == sorted(changed), step
                    changed.clear()
            """
        );

    /// <summary>
    /// With cells of 10, x = 5 and x = 15 are in the adjacent cells 0 and 1, while x = 25 is in
    /// cell 2, out of sight of unit 1. Going there and back between two queries cancels out, so
    /// neither an addition nor a deletion is reported. Adding an ID that is in use returns false,
    /// and deleting a unit twice is harmless. A deleted unit has no info any more but still appears
    /// once in the update list.
    /// </summary>
    [Fact]
    public void ChangesAreReportedOnce() =>
        Python.RunScript(
            $$"""
            {{Setup}}
            assert add(1, 5, 5) and add(2, 15, 5) and not add(2, 5, 5)
            assert info(aoi, 1) == {'interest_me': [2], 'me_interest': [2], 'me_interest_add': [2], 'me_interest_delete': []}
            assert info(aoi, 1)['me_interest_add'] == [] and sorted(GetAOIUpdateList(aoi)) == [1, 2] and not GetAOIUpdateList(aoi)
            assert move(2, 25, 5) and move(2, 15, 5)      # leaves and returns between two queries
            assert info(aoi, 1)['me_interest_add'] == info(aoi, 1)['me_interest_delete'] == []
            DeleteUnit(aoi, 2)
            DeleteUnit(aoi, 2)
            assert info(aoi, 1)['me_interest_delete'] == [2] and info(aoi, 2) is None and sorted(GetAOIUpdateList(aoi)) == [1, 2]
            """
        );

    /// <summary>
    /// Only whole cells count: 100 // 30 = 3 cells cover the map up to 90, so 89 is inside and 95
    /// is outside despite the width of 100. At the lower edge, the division truncates toward zero:
    /// -29 / 30 becomes cell 0, but -30 / 30 becomes -1 and is refused, as is NaN. Adding a unit
    /// outside succeeds, but its lists stay empty until a move brings it into a cell. Here unit 2
    /// then meets unit 1, which the move to -29 put into cell 0.
    /// </summary>
    [Fact]
    public void UnitOutsideMapSeesNothingUntilItEnters() =>
        Python.RunScript(
            $"""
            {Setup}
            aoi = AOI(100, 100, 30)
            assert add(1, 89, 89) and not move(1, 95, 50) and not move(1, 50, -30) and not move(1, float('nan'), 0) and move(1, -29, 0)
            assert add(2, 95, 0)                          # outside the map
            assert not any(info(aoi, 2).values()) and not move(2, 200, 0) and move(2, 0, 0) and info(aoi, 2)['me_interest'] == [1]
            """
        );

    /// <summary>A unit that moves to the edge and back must see all global units at all times.</summary>
    [Fact]
    public void GlobalUnitsAreAlwaysVisible() =>
        Python.RunScript(
            $"""
            {Setup}
            assert add(1, 55, 55) and add(9, 0, 0, everywhere=True) and not move(9, 5, 5)
            for x in (45, 5, 95, 55):
                move(1, x, x)
                assert info(aoi, 1)['me_interest'] == [9] == info(aoi, 1)['interest_me'] and info(aoi, 9)['me_interest'] == [1]
            """
        );

    /// <summary>
    /// Each script runs after Setup and can use its helpers. A width of 20 with cells of 30 gives
    /// 20 // 30 = 0 cells, which is as invalid as a cell size of 0. A position must be a Vector3,
    /// not a tuple. Masks are unsigned: -1 overflows, whereas the random test above uses 1 &lt;&lt;
    /// 63 as a valid mask.
    /// </summary>
    [Theory]
    [InlineData("AOI(100, 100, 0)", "ValueError")]
    [InlineData("AOI(20, 100, 30)", "ValueError")]
    [InlineData("config(1, 1, 1).position = (1, 2, 3)", "TypeError")]
    [InlineData("AddUnit(aoi, None)", "TypeError")]
    [InlineData("add(1, 1, 1, mask=-1)", "OverflowError")]
    public void InvalidArgumentRaisesError(string script, string error) => Python.AssertRaises(error, $"{Setup}\n{script}");
}
