/*
 * Runs Python scripts against the Sample classes Ship, Ferry, Size and Harbor and asserts on what
 * the scripts see: values, overloads, copies and error texts. The tests go through HostScript.Run,
 * except the one on logged errors, which needs C# code around its script to switch a setting and
 * read the log. In the scripts, raises calls a function and gives the exception as text, with its
 * type before the message.
 */
using Tests.Scripts;

namespace ScriptHost.Tests;

/// <summary>Tests how scripts use exported classes.</summary>
public class ApiTests
{
    /// <summary>
    /// Size(3) has length 20 because the omitted argument takes its default. Static properties have
    /// get_ and set_ methods on the class, and can also be read through an instance, as ship.Built
    /// shows. Sink and Holds must stay invisible to scripts.
    /// </summary>
    [Fact]
    public void ScriptsUseMembersByName() =>
        HostScript.Run(
            """
            ship = Ship('Aurora', Size(3))
            assert (ship.name, ship.flag, ship.size.width, ship.size.length) == ('Aurora', Flag.Red, 3, 20)
            ship.name = 'Borea'; ship.speed = 2; ship.flag = Flag.Blue
            assert (ship.Describe(), ship.Describe('slowly'), ship.speed, ship.flag) == ('Borea', 'slowly Borea', 2.0, 6)
            assert ship.Greet() == 'Ahoy, Borea!' and ship.Greet('Ho') == 'Ho, Borea!'
            ship.position = Vector3(1, 2, 3)
            ship.Move(Vector3(1, 1, 1))
            assert ship.position == Vector3(2, 3, 4)
            Ship.set_Built(7)
            assert Ship.get_Built() == 7 and ship.Built == 7 and Ship.Kind == 'ship'
            assert not hasattr(ship, 'Sink') and not hasattr(ship, 'Holds')
            """
        );

    /// <summary>
    /// Python's bool is a subclass of int, yet Load(True) must be rejected and not count as one
    /// piece. Lists are told apart by their items: [1.5] holds weights, [1, 2] is added up to 3 and
    /// [Size(1)] holds crates. Find leaves results in the dictionaries under 'out', where space
    /// also brings a value in.
    /// </summary>
    [Fact]
    public void FirstMatchingOverloadIsCalled() =>
        HostScript.Run(
            """
            ship = Ferry('Rosa')
            assert ship.Load(3) == '3 pieces' and ship.Load(1.5) == '1.5 tons'
            assert ship.Load('nets') == '1 nets False' and ship.Load('nets', 2, True) == '2 nets True'
            assert ship.Load([1.5]) == '1 weights' and ship.Load([1, 2]) == '3 in all' and ship.Load([Size(1)]) == '1 crates'
            assert ship.Load(ship) == 'ship Rosa' and ship.Describe('big') == 'big ferry Rosa' and ship.seats == 50
            place, space = {}, {'out': Size(1, 1)}
            assert ship.Find('net', place, space) and place['out'] == 3 and space['out'].width == 2
            for arguments in [(), (True,), ({},), ('a', 1, True, 4), (None, 'b')]:
                assert raises(ship.Load, *arguments) == 'TypeError: invalid arguments to method: Ferry.Load', arguments
            assert raises(Ship, 5) == 'TypeError: invalid arguments to method: Ship..ctor'
            assert raises(Ship.set_Built, 'x') == 'TypeError: invalid arguments to method: Ship.set_Built'
            """
        );

    /// <summary>
    /// Size(2) is 2 by 20, so adding Size(1, 1) gives 3 by 21, and Grow(1) turns 5 by 5...
    /// </summary>
    [Fact]
    public void StructsAreCopiedAndCanBeChanged() =>
        HostScript.Run(
            """
            size = Size(2)
            other = size + Size(1, 1)
            size.width = 5; size.length = 6; size.Grow(1)
            assert (size.width, size.length, size.Area, other.width, other.length) == (6, 6, 36, 3, 21)
            assert size == Size(6, 6) and size != other and len({size, Size(6, 6)}) == 1 and (other * 2).width == 6
            ship = Ship('a', size)
            ship.size.width = 9; size.width = 8; ship.cargo = size
            size.width = 7
            assert ship.size.width == 6 and ship.cargo.width == 8
            assert Size() == Size(0, 0) and raises(lambda: size + 1).startswith('TypeError')
            """
        );

    /// <summary>
    /// None is a Python keyword, so Harbor.None cannot be written in a script, and Replace turns
    /// the placeholder Harbor.None_() into a getattr call. Out of range numbers raise OverflowError
    /// and do not wrap, as 1000 shows. The values sent through Same include 2 ** 40, which needs
    /// more than 32 bits, and 2 ** 64 - 1, the largest unsigned 64-bit number.
    /// </summary>
    [Fact]
    public void ValuesOfAllTypesAreConverted() =>
        HostScript.Run(
            """
            table = {'a': (1, Flag.Red), 'b': (2, Flag.Blue)}
            assert Harbor.Table(table) == table and Harbor.Table({}) is None
            assert Harbor.Empty() is None and Harbor.None_() == []
            # Empty collections become None, which C# receives as empty collections.
            assert Harbor.Count(Harbor.Empty(), Harbor.Table({}), [Harbor.Empty(), [Ship('a')], None]) == '0 0 0,1,0'
            assert Harbor.TypeOf(Ferry) is Ferry and raises(Harbor.TypeOf, int).endswith('Harbor.TypeOf')
            assert Harbor.Bytes(b'abc', -1) == 2 and Harbor.Name(None) == 'nobody'
            assert Harbor.TypeOf(None) is None and Harbor.get_Namer()(None) == 'nobody'
            assert raises(Harbor.Bytes, b'', 1000) == 'OverflowError: 1000 is not between -128 and 127'
            for value in [None, True, 5, 2.5, 'é', b'x', [1], Ship('a'), Vector3(1, 2, 3), Ship, 2 ** 40, 2 ** 64 - 1]:
                assert Harbor.Same(value) == value, value
            Harbor.get_Ships()
            """.Replace("Harbor.None_()", "getattr(Harbor, 'None')()")
        );

    /// <summary>
    /// The Python type is Ship while ToString still runs on the real object and names Raft. For
    /// Buoy no registered type is found, so the call raises an error with its C# name.
    /// </summary>
    [Fact]
    public void ObjectOfInternalClassAppearsAsExportedBaseClass() =>
        HostScript.Run(
            """
            raft = Harbor.Hidden()
            assert type(raft) is Ship and raft.name == 'raft' and raft.ToString() == 'Sample.Harbor+Raft'
            assert raises(Harbor.Unknown) == "Exception: GetPyObjectOrNew unregistered type 'Sample.Harbor+Buoy'"
            """
        );

    /// <summary>
    /// The helper advice drops the first line of the message and returns the rest, which lists the
    /// given types and each signature with its defaults. Assigning to Ship.Built is checked only
    /// from Python 3.10 on, because on older versions the "or" stops before hide is called.
    /// </summary>
    [Fact]
    public void ArgumentErrorsListExpectedTypes() =>
        HostScript.Run(
            """
            def advice(function, *arguments):
                try:
                    function(*arguments)
                except Exception as e:
                    return str(e).split('\n')[1:]

            assert advice(Ship, 5, Ship) == [
                '  given: (int, class Ship)',
                '  takes: Ship(name: str)',
                '         Ship(name: str, size: Size, flag: Flag = Flag.Red)',
            ]
            assert advice(Ship.set_Built, '') == ['  given: (str)', '  takes: set_Built(int)']
            assert raises(Ferry('a').Convoy, [None]) == 'TypeError: a value must be Ship, not NoneType'
            assert raises(Ferry('a').Stop, 5) == 'Exception: an index is out of range, or a list has too few items'
            def hide(): Ship.Built = 5
            import sys
            assert sys.version_info < (3, 10) or raises(hide).startswith('TypeError')
            """
        );

    /// <summary>
    /// Assignments and del are statements, so they are wrapped in small functions that raises can
    /// call. Ship.__new__ without __init__ leaves a Python object with no C# object behind it,
    /// which shows only when a method is called. The flag keyword has no effect on the constructor:
    /// flag reads 0, not the 6 of Flag.Blue.
    /// </summary>
    [Fact]
    public void ErrorsAreRaisedAsExceptions() =>
        HostScript.Run(
            """
            ship = Ship('a')
            def put(value): ship.speed = value
            assert raises(put, 'x') == 'TypeError: float argument expected, got str'
            def put(value): ship.tug = value
            assert raises(put, Size()) == 'TypeError: Sample.Ship argument expected, got Size'
            def drop(): del ship.tug
            assert raises(drop) == 'TypeError: Sample.Ship argument expected, got nothing'
            assert raises(Harbor.Fail) == 'Exception: no such berth'
            assert raises(Ship.__new__(Ship).Describe) == 'Exception: The object cannot be found: Sample.Ship'
            class Own(Ship): pass
            assert raises(Own, 'a') == 'Exception: PyCSharpObject_init csharp_type(Own) csharp_constructor is null'
            assert raises(Harbor).startswith('TypeError') and Ship('a', flag=Flag.Blue).flag == 0
            assert repr(ship).startswith('Ship<0x') and str(ship) == 'Sample.Ship'
            """
        );

    /// <summary>
    /// The same assignment of None has three results: guide refuses it, stops becomes an empty list
    /// and tug becomes None. The names come back without the duplicate 'b', and are sorted so that
    /// the test does not depend on their order.
    /// </summary>
    [Fact]
    public void NoneIsRejectedByNonNullableMembers() =>
        HostScript.Run(
            """
            ferry = Ferry('a')
            def put(name): setattr(ferry, name, None)
            assert raises(put, 'guide') == 'TypeError: Sample.Ship argument expected, got NoneType'
            Harbor.Doubled(None)  # methods accept None
            ferry.stops, ferry.tug = [1], ferry
            put('stops'); put('tug')
            assert (ferry.stops, ferry.tug) == ([], None)
            Harbor.set_Names(['b', 'c', 'b'])
            assert sorted(Harbor.get_Names()) == ['b', 'c']
            """
        );

    /// <summary>
    /// With isThrowCsTrace off, an error is logged and the script goes on, so one script can cause
    /// three errors and still reach its end. The messages are then checked in that order.
    /// </summary>
    [Fact]
    public void ErrorsAreLoggedWhenExceptionsAreDisabled() =>
        HostScript.RunOnInterpreterThread(() =>
        {
            using var log = new ScriptLog();
            VAzavizEnv.isThrowCsTrace = false;
            try
            {
                Python.Execute(
                    "import Sample; assert Sample.Harbor.Fail() is None; Sample.Ship('a').speed = 'x'; Sample.Ship('a').Asks = max"
                );
            }
            finally
            {
                // The setting is static and other tests expect exceptions, so it must be restored
                // even if the script fails.
                VAzavizEnv.isThrowCsTrace = true;
            }
            // The first and last messages are matched only in part, since a stack trace follows
            // the one and other text precedes the other.
            Assert.Collection(
                log.Messages,
                message => Assert.StartsWith("no such berth\n   at Sample.Harbor.Fail()", message),
                message => Assert.Equal("float argument expected, got str\n  for: Ship.speed\n", message),
                message => Assert.EndsWith("\nuse like this: obj.Asks += pyfunction or obj.Asks -= pyfunction\n", message)
            );
        });

    /// <summary>
    /// The subset test lets Sample gain classes without breaking this test. An unknown name must
    /// give the same AttributeError text as an ordinary Python module.
    /// </summary>
    [Fact]
    public void ModulesListTheirClasses() =>
        HostScript.Run(
            """
            import Sample, System
            assert {'Ship', 'Harbor'} <= set(dir(Sample)) and System.Reflection.MethodInfo
            try:
                Sample.Boat
            except AttributeError as e:
                assert str(e) == "module 'Sample' has no attribute 'Boat'"
            """
        );
}
