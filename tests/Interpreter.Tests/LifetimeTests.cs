using Interpreter.Binding;
using Interpreter.CApi;
using Interpreter.Tests.Sample;
using Tests.Scripts;

namespace Interpreter.Tests;

/// <summary>Tests when objects are disposed, and that calls do not leak memory.</summary>
public class LifetimeTests
{
    [Fact]
    public void TheLastScriptReferenceEndsTheObjectAtOnce() =>
        Count(() =>
        {
            Python.Execute("from sample import Door\nd = Door(1)\ne = d\ndel d");
            Assert.Equal(1, Door.Ended);
        });

    [Fact]
    public void ADoorHeldByCSharpStaysTheSameObjectAndEndsWhenLetGo() =>
        Python.Script(
            """
            from sample import Door
            d = Door(1)
            d.Hold(); d.Watch(); d.Open()
            number = id(d)
            del d
            assert Door.IsWatched() and id(Door.Last()) == number
            Door.Release()
            assert not Door.IsWatched()
            try:
                Door.Last()
            except RuntimeError as e:
                assert 'has ended' in str(e)
            else:
                raise AssertionError()
            """
        );

    [Theory]
    [InlineData("Door(1)")]
    [InlineData("Gate(1).Pass(None)")]
    [InlineData("Point(1, 2) + Point(3, 4)")]
    [InlineData("Sub(1).x = 5")]
    [InlineData("d = Door(1); d.when_opened = lambda who: None; d.Open()")]
    [InlineData("sample.Greet('a', times=2)")]
    [InlineData("sample.Group(['ab', 'c'])")]
    [InlineData("sample.Pair(('x', 3)); sample.Reverse(b'abc'); sample.Cheer(sample.Mood.Low)")]
    [InlineData("sample.AnswerLater(lambda f: f(1))")]
    [InlineData("Door(1)(1, b=2); Door(1) + 1; Door(1)['x']; Door(1).Sound(1); Door(2) == Door(3)")]
    public void ManyValuesLeaveNothingBehind(string script) => AssertNothingStays($"    {script}");

    [Fact]
    public void ALongChainEndsWithoutRunningOutOfStack() =>
        Count(() =>
        {
            Python.Execute(
                """
                from sample import Gate
                first = None
                for _ in range(50_000):
                    gate = Gate(1); gate.Pass(first); first = gate
                del gate, first
                """
            );
            Assert.Equal(50_000, Door.Ended);
        });

    /// <summary>Callbacks must not wait for a garbage collection: they may refer to connections or windows.</summary>
    [Theory]
    [InlineData("door.when_opened = None")]
    [InlineData("door.when_opened = print")]
    [InlineData("del door")]
    public void CallbacksAreLetGoAtOnce(string how) =>
        Python.Script(
            $"""
            import weakref
            from sample import Door
            class Callback:
                def __call__(self, who): pass
            callback = Callback(); gone = weakref.ref(callback)
            door = Door(1); door.when_opened = callback
            del callback
            assert gone() is not None
            {how}
            assert gone() is None
            """
        );

    /// <summary>A Python exception references the local variables of the functions that it passed through.</summary>
    [Fact]
    public void ExceptionsThatPassedThroughCSharpKeepNothing() =>
        Python.Script(
            """
            import sample, weakref
            def fail():
                global gone
                door = sample.Door(1); gone = weakref.ref(door)
                raise ValueError()
            try:
                sample.Pass(fail)
            except ValueError:
                pass
            assert gone() is None
            """
        );

    [Fact]
    public void CyclesThroughCallbacksAreCollected() =>
        AssertNothingStays(
            """
                d = Door(1)
                d.when_opened = lambda who, d=d: None
                g = Gate(2)
                g.Pass(g); g.Pass(d); g.Pass([g])
                s = Sub(3)
                s.me = s
                s.when_opened = s.Open
            """
        );

    /// <summary>
    /// A conversion error that is replaced by another one must not keep the variables of its stack frames alive.
    /// </summary>
    [Fact]
    public void ReplacedErrorsAreLetGoAtOnce() =>
        Python.Script(
            """
            import weakref
            from sample import Point
            class Depth:
                def __float__(self): raise TypeError()
            depth = Depth()
            ended = weakref.ref(depth)
            try:
                Point(1, depth)
            except TypeError as e:
                assert 'got int' in str(e)
            del depth
            assert ended() is None
            """
        );

    [Fact]
    public void FailedCallsLeaveNothingBehind() =>
        AssertNothingStays(
            """
                for call in (lambda: sample.Add(1, 'x'), lambda: Door('x', 2), lambda: sample.Fail('key'), lambda: sample.Apply(len, 1)):
                    try:
                        call()
                    except Exception:
                        pass
            """
        );

    [Fact]
    public void HandlesDroppedOnOtherThreadsAreReleasedOnceOnTheMainThread() =>
        Python.Run(() =>
        {
            using NewRef list = CPython.PyList_New(0);
            BorrowedRef target = list.Borrow();
            long before = References(target);
            Forget(target);
            GC.Collect();
            GC.WaitForPendingFinalizers();
            var disposed = new PyObject(target);
            var worker = new Thread(() =>
            {
                disposed.Dispose();
                disposed.Dispose();
            });
            worker.Start();
            worker.Join();
            Assert.Equal(before + 101, References(target));
            InterpreterRun.ReleaseDropped();
            Assert.Equal(before, References(target));
        });

    /// <summary>
    /// Scripts that run during the shutdown still find their types. C# handles of the old interpreter become invalid.
    /// </summary>
    [Fact]
    public void TheInterpreterCanStopAndStartAgain() =>
        Count(() =>
        {
            for (int i = 0; i < 3; i++)
            {
                Door.Ended = 0;
                Python.Execute(
                    """
                    import atexit, sys
                    from sample import Door, Gate, Point, Mood, TooTired
                    class Sub(Gate): pass
                    sys.kept = [Sub(2), Door(1), Mood.HIGH, Point.origin, TooTired('')]
                    atexit.register(lambda: sys.kept.append(Door(3 + (Point(1) + Point(2)).x)))
                    """
                );
                using NewRef list = CPython.PyList_New(0);
                var handle = new PyObject(list.Borrow());
                Python.Restart();
                Assert.Equal(3, Door.Ended);
                Assert.False(handle.IsAlive);
                handle.Dispose();
            }
        });

    [System.Runtime.CompilerServices.MethodImpl(System.Runtime.CompilerServices.MethodImplOptions.NoInlining)]
    static void Forget(BorrowedRef target)
    {
        for (int i = 0; i < 100; i++)
            _ = new PyObject(target);
    }

    static unsafe long References(BorrowedRef value) => *(int*)value.Pointer;

    [Fact]
    public void ObjectsDroppedOnAScriptThreadEndOnTheMainThread() =>
        Count(() =>
        {
            Python.Execute(
                """
                import threading
                from sample import Door
                box = [Door(1)]
                errors = []
                def work():
                    try:
                        box[0].Open()
                    except RuntimeError as e:
                        errors.append(str(e))
                    box.clear()
                t = threading.Thread(target=work); t.start(); t.join()
                assert errors == ['This function can only be called on the main thread.'], errors
                """
            );
            Assert.Equal(0, Door.Ended);
            InterpreterRun.ReleaseDropped();
            Assert.Equal(1, Door.Ended);
        });

    /// <summary>
    /// Runs the indented script many times and compares the number of objects and memory blocks before and after. The
    /// interpreter caches a few hundred blocks; a leak would add at least one per iteration.
    /// </summary>
    static void AssertNothingStays(string body) =>
        Count(() =>
        {
            Python.Execute(
                $"""
                import gc, sys, sample
                from sample import Door, Gate, Point
                class Sub(Gate): pass
                def run(n):
                    for _ in range(n):
                {string.Join('\n', body.Split('\n').Select(line => "    " + line))}
                def count():
                    gc.collect()
                    return sys.getallocatedblocks(), len(gc.get_objects())
                sys.leak_test = run, count
                """
            );
            Python.Execute("import sys\nsys.leak_test[0](100)");
            Settle();
            int held = PyInstances.Count;
            Python.Execute("import sys\nsys.leak_before = sys.leak_test[1]()");
            Python.Execute("import sys\nsys.leak_test[0](10_000)");
            Settle();
            Python.Execute(
                """
                import sys
                more = [after - before for after, before in zip(sys.leak_test[1](), sys.leak_before)]
                del sys.leak_test, sys.leak_before
                assert more[0] < 1000 and more[1] < 10, more
                """
            );
            Assert.Equal(held, PyInstances.Count);
        });

    /// <summary>Runs a test body in a new interpreter, so that objects of earlier tests are not counted.</summary>
    static void Count(Action body) =>
        Python.Run(() =>
        {
            Python.Restart();
            Door.Ended = 0;
            body();
        });

    /// <summary>Runs both garbage collectors and releases the dropped references.</summary>
    static void Settle()
    {
        for (int i = 0; i < 2; i++)
        {
            Python.Execute("import gc\ngc.collect()");
            GC.Collect();
            GC.WaitForPendingFinalizers();
            InterpreterRun.ReleaseDropped();
        }
    }
}
