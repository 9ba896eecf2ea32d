/*
 * Passes script functions to C# as delegates through events, fields and method arguments of the
 * sample classes, and back again. Most tests hand a Python script to HostScript.Run, where a
 * failed assertion fails the test; the last one calls the binding directly. Ship.Launched,
 * Harbor.Chart and sys.excepthook outlive a script, so a script that changes one of them restores
 * it.
 */
using Interpreter.Binding;

namespace ScriptHost.Tests;

/// <summary>Tests the conversion between script functions and C# delegates.</summary>
public class DelegateTests
{
    /// <summary>
    /// Python creates a new method object each time guard.may or names.append is read, so removal
    /// has to find the listener by equality, not by identity. Ask(7) is false because the guard is
    /// asked first and 7 &lt; 5 fails.
    /// </summary>
    [Fact]
    public void EventsAddAndRemoveScriptFunctions() =>
        HostScript.Run(
            """
            class Guard:
                asked = []
                def may(self, ship, berth):
                    self.asked.append((ship, berth))
                    return berth < 5
            guard, ship = Guard(), Ship('a')
            ship.Asks -= guard.may
            assert not ship.Ask(1)
            ship.Asks += guard.may
            ship.Asks += lambda ship, berth: True
            assert ship.Ask(1) and not ship.Ask(7) and guard.asked == [(ship, 1), (ship, 7)]
            ship.Asks -= guard.may
            assert ship.Ask(7) and len(guard.asked) == 2

            def put(value): ship.Asks = value
            assert raises(put, guard.may) == "Exception: Sample.Permission argument expected, got 'method'"
            assert raises(put, ship.Asks) == 'Exception: use like this: obj.Asks += pyfunction or obj.Asks -= pyfunction'
            assert raises(lambda: ship.Asks + 5) == 'Exception: EventObject op_Addition arg is not function or delefate'

            names = []
            Ship.add_Launched(names.append)
            Ship.Launch('b')
            Ship.remove_Launched(names.append)
            Ship.Launch('c')
            assert names == ['b']
            """
        );

    /// <summary>
    /// The function sets the 'out' key of two of the four dictionaries. The others come back with
    /// the defaults of their C# types: 0.0 for the float bottom and 0 for the int top.
    /// </summary>
    [Fact]
    public void OutParametersArePassedAsDictionaries() =>
        HostScript.Run(
            """
            def chart(left, bottom, right, top):
                left['out'], right['out'] = 1.5, 2
                return ship
            ship, corners = Ship('a'), [{}, {}, {}, {}]
            Harbor.set_Chart(chart)
            assert Harbor.get_Chart()(*corners) is ship
            assert corners == [{'out': 1.5}, {'out': 0.0}, {'out': 2}, {'out': 0}], corners
            Harbor.set_Chart(None)
            """
        );

    /// <summary>
    /// The generated equality compares count, so both counters are equal (1 and 1) when the first
    /// is removed. Removal must still pick the given object: 'b' then raises the other count to 2,
    /// and 'c' reaches neither.
    /// </summary>
    [Fact]
    public void EqualCallableObjectsAreSeparateListeners() =>
        HostScript.Run(
            """
            import dataclasses
            @dataclasses.dataclass
            class Counter:
                count: int = 0
                def __call__(self, name):
                    self.count += 1
            one, other = Counter(), Counter()
            Ship.add_Launched(one)
            Ship.add_Launched(other)
            Ship.Launch('a')
            Ship.remove_Launched(one)
            Ship.Launch('b')
            Ship.remove_Launched(other)
            Ship.Launch('c')
            assert (one.count, other.count) == (1, 2), (one, other)
            """
        );

    /// <summary>
    /// A delegate that is read, cleared and stored again must come back as the same script object.
    /// Doubled wraps the lambda: 2 * (4 + 1) is 10 and 2 * (5 + 1) is 12.
    /// </summary>
    [Fact]
    public void DelegateKeepsItsIdentity() =>
        HostScript.Run(
            """
            ship, moves = Ship('a'), []
            ship.onMoved = moves.append
            ship.onMoved += lambda ship: moves.append('second')
            ship.Move(Vector3())
            assert moves == [ship, 'second']
            assert len(ship.onMoved.GetInvocationList()) == 2
            kept = ship.onMoved
            ship.onMoved = None
            assert ship.onMoved is None
            ship.onMoved = kept
            assert ship.onMoved is kept
            twice = Harbor.Doubled(lambda n: n + 1)
            assert twice.DynamicInvoke([4]) == 10 and twice(5) == 12 and type(twice).__name__ == 'Delegate'
            """
        );

    /// <summary>
    /// The failing listener counts as false, the default of bool. Ship.Ask stops at the first
    /// false, so the second listener, which accepts one argument too few, is not called and shown
    /// holds one report.
    /// </summary>
    [Fact]
    public void FailedCallbackIsReportedAndReturnsDefault() =>
        HostScript.Run(
            """
            import sys
            shown, hook = [], sys.excepthook
            sys.excepthook = lambda kind, value, trace: shown.append(kind.__name__)
            ship = Ship('a')
            ship.Asks += lambda ship, berth: 1 / 0
            ship.Asks += lambda ship: True
            assert ship.Ask(1) is False
            ship.Asks += lambda ship, berth: 'x'
            sys.excepthook = hook
            assert shown == ['ZeroDivisionError'], shown
            """
        );

    /// <summary>
    /// The listener raises its own event again until Python throws a RecursionError. The callback
    /// that fails reports it and returns false, so the outer calls finish normally and there is one
    /// report, not one for each level.
    /// </summary>
    [Fact]
    public void EndlessRecursionInCallbackIsReportedWithLocation() =>
        HostScript.Run(
            """
            import sys
            shown, hook = [], sys.excepthook
            def show(kind, value, trace):
                shown.append((kind.__name__, trace.tb_frame.f_code.co_name))
            sys.excepthook = show
            ship = Ship('a')
            def asks(ship, berth):
                return ship.Ask(berth)
            ship.Asks += asks
            ship.Ask(1)
            sys.excepthook = hook
            # Python 3.12 cannot call the hook at this depth. The client writes the exception itself.
            assert shown == ([] if sys.version_info[:2] == (3, 12) else [('RecursionError', 'asks')]), shown
            """
        );

    [Fact]
    public void FunctionKeepsItsDelegateWhileReferenced() =>
        HostScript.RunOnInterpreterThread(() =>
        {
            using PyObject function = PyObject.Import("builtins").Get("print");
            Delegate first = VAzavizEnv.PyObjectDelegateAs(typeof(Action<string>), function.Ref);
            Assert.Same(first, VAzavizEnv.PyObjectDelegateAs(typeof(Action<string>), function.Ref));
            // The delegate type is part of the lookup: the same function gives another delegate
            // here than the one kept for Action<string>.
            Assert.IsType<Action<int>>(VAzavizEnv.PyObjectDelegateAs(typeof(Action<int>), function.Ref));
        });
}
