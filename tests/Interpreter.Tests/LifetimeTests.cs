/*
 * Follows objects that Python and C# share and checks at which moment they go away.
 * Door.DisposedCount shows disposals, weak references show released Python objects, and
 * AssertNoLeak compares counts around thousands of repetitions. Tests that depend on counts run in
 * RunInNewInterpreter, which restarts Python and then resets the counter. References dropped on
 * other threads wait until InterpreterSession.ReleaseDropped runs on the main thread, so
 * CollectGarbage calls it after both garbage collectors.
 */
using Interpreter.Binding;
using Interpreter.CApi;
using Interpreter.Tests.Sample;
using Tests.Scripts;

namespace Interpreter.Tests;

/// <summary>Tests when objects are disposed, and that calls do not leak memory.</summary>
public class LifetimeTests
{
    [Fact]
    public void ObjectIsDisposedWithLastScriptReference() =>
        RunInNewInterpreter(() =>
        {
            // The name e still refers to the door after the last statement. The count becomes 1
            // because the variables of a script are released when Execute ends.
            Python.Execute("from sample import Door\nd = Door(1)\ne = d\ndel d");
            Assert.Equal(1, Door.DisposedCount);
        });

    /// <summary>
    /// Hold() must keep the same Python object alive after del, not create a new one later, hence
    /// the comparison of ids. After Release() nothing refers to the door, so the watching side must
    /// notice its end and Last() must raise an error instead of returning a dead object.
    /// </summary>
    [Fact]
    public void HeldObjectKeepsIdentityUntilReleased() =>
        Python.RunScript(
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

    /// <summary>
    /// Each script becomes one line in the body of a loop, so several statements are joined with
    /// semicolons. The four spaces added here are the indentation that AssertNoLeak expects.
    /// </summary>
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
    public void CallsAndConversionsDoNotLeak(string script) => AssertNoLeak($"    {script}");

    /// <summary>
    /// Each gate is passed the one before it, so deleting the last names releases 50,000 gates one
    /// after another. If each release ran inside the previous one, the stack would overflow, which
    /// ends the whole process instead of failing one test.
    /// </summary>
    [Fact]
    public void LongObjectChainIsDisposedWithoutStackOverflow() =>
        RunInNewInterpreter(() =>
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
            Assert.Equal(50_000, Door.DisposedCount);
        });

    /// <summary>Callbacks must not wait for a garbage collection: they may refer to connections or windows.</summary>
    [Theory]
    [InlineData("door.when_opened = None")]
    [InlineData("door.when_opened = print")]
    [InlineData("del door")]
    public void RemovedCallbackIsReleasedImmediately(string removal) =>
        Python.RunScript(
            $"""
            import weakref
            from sample import Door
            class Callback:
                def __call__(self, who): pass
            callback = Callback(); gone = weakref.ref(callback)
            door = Door(1); door.when_opened = callback
            del callback
            assert gone() is not None
            {removal}
            assert gone() is None
            """
        );

    /// <summary>A Python exception references the local variables of the functions that it passed through.</summary>
    [Fact]
    public void CaughtExceptionReleasesScriptVariables() =>
        Python.RunScript(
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

    /// <summary>
    /// Reference counting alone cannot free these objects: the lambda keeps its door as a default
    /// value, a gate contains itself directly and through a list, and s refers to itself through an
    /// attribute and a bound method. Python's collector must see the references that the C# side
    /// holds.
    /// </summary>
    [Fact]
    public void ReferenceCyclesThroughCallbacksAreCollected() =>
        AssertNoLeak(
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
    public void ReplacedExceptionReleasesScriptVariables() =>
        Python.RunScript(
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

    /// <summary>
    /// The calls fail at different stages: while an argument is converted, in a constructor, by a
    /// C# exception, and inside a Python callback, where len gets two arguments. References taken
    /// before the failure must be given back in each case.
    /// </summary>
    [Fact]
    public void FailedCallsDoNotLeak() =>
        AssertNoLeak(
            """
                for call in (lambda: sample.Add(1, 'x'), lambda: Door('x', 2), lambda: sample.Fail('key'), lambda: sample.Apply(len, 1)):
                    try:
                        call()
                    except Exception:
                        pass
            """
        );

    [Fact]
    public void HandlesDroppedOnOtherThreadsAreReleasedOnMainThread() =>
        Python.Run(() =>
        {
            using NewRef list = CPython.PyList_New(0);
            BorrowedRef target = list.Borrow();
            long initialCount = GetReferenceCount(target);
            // The handles are never disposed, so their finalizers give up the references, and
            // these run on a thread of the .NET runtime.
            CreateUnreferencedHandles(target);
            GC.Collect();
            GC.WaitForPendingFinalizers();
            var disposedHandle = new PyObject(target);
            var worker = new Thread(() =>
            {
                // Disposing twice must give up only one reference; otherwise the final count would
                // be one too low.
                disposedHandle.Dispose();
                disposedHandle.Dispose();
            });
            worker.Start();
            worker.Join();
            // The 100 finalized handles and the disposed one still count here. Python's reference
            // counts may not be changed from an arbitrary thread, so the references are only
            // queued until ReleaseDropped.
            Assert.Equal(initialCount + 101, GetReferenceCount(target));
            InterpreterSession.ReleaseDropped();
            Assert.Equal(initialCount, GetReferenceCount(target));
        });

    /// <summary>
    /// Scripts that run during the shutdown still find their types. C# handles of the old interpreter become invalid.
    /// </summary>
    [Fact]
    public void InterpreterRestartDisposesObjectsAndHandles() =>
        RunInNewInterpreter(() =>
        {
            // Repeats the restart to show that the types can be registered again after a shutdown.
            for (int i = 0; i < 3; i++)
            {
                Door.DisposedCount = 0;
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
                // Counts Sub(2), Door(1) and the door that the atexit function creates during the
                // shutdown; the other kept values are not doors. That function also needs Point,
                // so both types must still work at that time.
                Assert.Equal(3, Door.DisposedCount);
                Assert.False(handle.IsAlive);
                // The memory behind the handle belonged to the old interpreter, so Dispose must
                // not touch it any more.
                handle.Dispose();
            }
        });

    /// <summary>
    /// Inlined into the test, the last handle could stay reachable from the caller's stack frame,
    /// and the collection would miss it.
    /// </summary>
    [System.Runtime.CompilerServices.MethodImpl(System.Runtime.CompilerServices.MethodImplOptions.NoInlining)]
    static void CreateUnreferencedHandles(BorrowedRef target)
    {
        for (int i = 0; i < 100; i++)
            _ = new PyObject(target);
    }

    /// <summary>
    /// Reads the first 32 bits of the object, where the usual builds of CPython keep the reference
    /// count. The caller must own a reference, or the memory may already be freed.
    /// </summary>
    static unsafe long GetReferenceCount(BorrowedRef value) => *(int*)value.Pointer;

    [Fact]
    public void ObjectDroppedOnScriptThreadIsDisposedOnMainThread() =>
        RunInNewInterpreter(() =>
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
            // The thread dropped the last reference with box.clear(), but the door may only be
            // disposed on the main thread, so it waits for ReleaseDropped.
            Assert.Equal(0, Door.DisposedCount);
            InterpreterSession.ReleaseDropped();
            Assert.Equal(1, Door.DisposedCount);
        });

    /// <summary>
    /// Runs the indented script many times and compares the number of objects and memory blocks before and after. The
    /// interpreter caches a few hundred blocks; a leak would add at least one per iteration.
    /// </summary>
    static void AssertNoLeak(string body) =>
        RunInNewInterpreter(() =>
        {
            // Adds four spaces to the four that each line of the body already has, which puts it
            // inside the for loop. The functions are stored in sys because the names of one
            // Execute call are gone in the next.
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
            // Fills caches and creates what is made only once, so that this does not count as
            // growth.
            Python.Execute("import sys\nsys.leak_test[0](100)");
            CollectGarbage();
            int instanceCount = PyInstances.Count;
            Python.Execute("import sys\nsys.leak_before = sys.leak_test[1]()");
            Python.Execute("import sys\nsys.leak_test[0](10_000)");
            CollectGarbage();
            // A leak of one block per iteration would add 10,000, far above the limit of 1000. The
            // limit for objects can be much lower, since count() collects garbage first.
            Python.Execute(
                """
                import sys
                more = [after - before for after, before in zip(sys.leak_test[1](), sys.leak_before)]
                del sys.leak_test, sys.leak_before
                assert more[0] < 1000 and more[1] < 10, more
                """
            );
            // Finds C# instances that are still registered even if Python's own counts look
            // unchanged.
            Assert.Equal(instanceCount, PyInstances.Count);
        });

    /// <summary>Runs a test body in a new interpreter, so that objects of earlier tests are not counted.</summary>
    static void RunInNewInterpreter(Action body) =>
        Python.Run(() =>
        {
            // The restart disposes the objects of the old interpreter, which raises the counter,
            // so the reset must come after it.
            Python.Restart();
            Door.DisposedCount = 0;
            body();
        });

    /// <summary>Runs both garbage collectors and releases the dropped references.</summary>
    static void CollectGarbage()
    {
        // One round is not enough: releasing a dropped handle can free Python objects that kept C#
        // objects alive, and the reverse. The second round collects what the first one made
        // unreachable.
        for (int i = 0; i < 2; i++)
        {
            Python.Execute("import gc\ngc.collect()");
            GC.Collect();
            GC.WaitForPendingFinalizers();
            InterpreterSession.ReleaseDropped();
        }
    }
}
