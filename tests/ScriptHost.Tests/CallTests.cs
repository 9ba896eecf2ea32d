/*
 * Calls Python functions from C# by module and function name, and checks conversion, errors,
 * generators and the thread rule. Most tests go through RunWithModule, which creates a fresh
 * Python module, fills it with the test's script and then runs the C# body on the interpreter
 * thread. The functions record what they receive in m.seen, which later calls or scripts read
 * back.
 */
using Interpreter.Binding;
using Sample;
using Tests.Scripts;

namespace ScriptHost.Tests;

/// <summary>Tests calls of script functions by name.</summary>
public class CallTests
{
    const string Module = "call_tests";

    /// <summary>
    /// Putting the module into sys.modules lets calls find it by name although no such file exists.
    /// It is replaced on each use, so seen starts empty and functions of an earlier test are gone.
    /// </summary>
    static void RunWithModule(string script, Action body) =>
        HostScript.RunOnInterpreterThread(() =>
        {
            Python.Execute(
                $"import sys, types\nm = sys.modules['{Module}'] = types.ModuleType('{Module}')\nm.seen = []\n{script}"
            );
            body();
        });

    [Fact]
    public void GeneratorRunsAsRoutine() =>
        RunWithModule(
            """
            def steps():
                for i in range(2):
                    m.seen.append(i)
                    yield
            m.steps, m.count = steps, lambda: len(m.seen)
            """,
            () =>
            {
                var routine = new ScriptRoutine(VAzavizEnv.PyInvoke<PyObject>(Module, "steps"));
                // MoveNext runs before count in each pair. The generator appends 0 and 1 on the
                // first two steps, ends on the third without adding anything, and stays ended on
                // the fourth.
                Assert.Equal(
                    [(true, 1), (true, 2), (false, 2), (false, 2)],
                    Enumerable.Range(0, 4).Select(_ => (routine.MoveNext(), VAzavizEnv.PyInvoke<int>(Module, "count")))
                );
            }
        );

    [Fact]
    public void DisposedGeneratorRunsFinallyBlocks() =>
        RunWithModule(
            """
            def steps():
                try:
                    yield
                finally:
                    m.seen.append('over')
            m.steps, m.ended = steps, lambda: m.seen == ['over']
            """,
            () =>
            {
                var routine = new ScriptRoutine(VAzavizEnv.PyInvoke<PyObject>(Module, "steps"));
                // The generator must be stopped inside the try block first, because closing one
                // that has not started runs none of its body, and so no finally block.
                routine.MoveNext();
                routine.Dispose();
                Assert.True(VAzavizEnv.PyInvoke<bool>(Module, "ended"));
            }
        );

    [Fact]
    public void ArgumentsAndResultsAreConverted() =>
        RunWithModule(
            """
            def note(*a, **k):
                m.seen.append((a, k))
                return len(a)
            m.note = note
            m.nothing = lambda: None
            m.text = lambda: 'x'
            m.listed = lambda *a: list(a)
            """,
            () =>
            {
                // Both nulls arrive as None and the array as a list, as the check of seen below
                // shows.
                VAzavizEnv.PyCall<string?, Ship?, int[]>(Module, "note", null, null, [1, 2]);
                Assert.Equal(
                    10,
                    VAzavizEnv.PyInvoke<int, int, int, int, int, int, int, int, int, int, int>(
                        Module,
                        "note",
                        1,
                        2,
                        3,
                        4,
                        5,
                        6,
                        7,
                        8,
                        9,
                        10
                    )
                );
                // The list becomes positional arguments and the dictionary keyword arguments. 2.5f
                // has an exact binary form, so it equals Python's 2.5.
                VAzavizEnv.PyCallCommon(Module, "note", [1, "a"], new() { ["key"] = 2.5f });
                Assert.Equal([1.5f, 2], VAzavizEnv.PyInvoke<float, float, List<float>>(Module, "listed", 1.5f, 2));
                // None, a result of the wrong type and a missing function all give the default
                // value, 0 for int, without an exception. A missing module gives null for string
                // in the same way.
                Assert.Equal(0, VAzavizEnv.PyInvoke<int>(Module, "nothing"));
                Assert.Equal(0, VAzavizEnv.PyInvoke<int>(Module, "text"));
                Assert.Equal(0, VAzavizEnv.PyInvoke<int>(Module, "missing"));
                Assert.Null(VAzavizEnv.PyInvoke<string>("no_such_module", "f"));
                // With two dollar signs, only double braces are filled in, so the single braces
                // remain Python dictionaries. The calls of listed, nothing and text add nothing to
                // seen, which leaves three entries.
                Python.Execute(
                    $$"""
                    from {{Module}} import seen
                    assert seen == [((None, None, [1, 2]), {}), (tuple(range(1, 11)), {}), ((1, 'a'), {'key': 2.5})], seen
                    """
                );
            }
        );

    [Fact]
    public void UnsupportedArgumentIsNamedAndOthersAreReleased() =>
        RunWithModule(
            "",
            () =>
            {
                // Taken before the failing calls, to be compared with the pool afterwards. The
                // first Ship is converted before the Version fails, so its proxy would remain if
                // the failure did not release it.
                int initialCount = HostScript.CountProxies();
                ArgumentException exception = Assert.Throws<ArgumentException>(() =>
                    VAzavizEnv.PyCall(Module, "f", new Ship("a"), new Version(1, 2), new Ship("b"))
                );
                // Arguments are counted from 0, so num:1 is the Version between the two ships.
                Assert.Equal("PyAppendArg num:1 type:Version is error!", exception.Message);
                exception = Assert.Throws<ArgumentException>(() =>
                    VAzavizEnv.PyCallCommon("builtins", "print", [], new() { ["end"] = new Version(1, 2) })
                );
                Assert.Equal("PySetKwarg key:end type:string value:1.2 type:Object is error!", exception.Message);
                Assert.Equal(initialCount, Proxies.Pool.Count);
                // Shows that a normal call still succeeds after the two failed ones.
                VAzavizEnv.PyCall("builtins", "len", "still works");
            }
        );

    [Fact]
    public void UnusableReturnValueIsLoggedWithFunctionName() =>
        RunWithModule(
            """
            import PyInjection
            m.count = lambda: 'many'
            m.find = lambda: [1]
            def describe():
                return 5
            def replaced():
                PyInjection.PyInjectionStation.Clear()
                return 5
            describe.__module__ = replaced.__module__ = 'sample'
            m.describe, m.replaced = describe, replaced
            """,
            () =>
            {
                using var log = new ScriptLog();
                Assert.Equal(0, VAzavizEnv.PyInvoke<int>(Module, "count"));
                Assert.Null(VAzavizEnv.PyInvoke<Ship>(Module, "find"));
                foreach (string name in new[] { "describe", "replaced" })
                {
                    // The module reference is disposed at once, so the slot must hold the function
                    // by itself.
                    using (var module = PyObject.Import(Module))
                        PyInjection.PyInjectionStation.CacheInjectFunction(900, module.Get(name));
                    // Replaces returns true because a function was in the slot and ran, even
                    // though its result could not be used and text is null.
                    Assert.True(HotFix.Replaces(900, out string text));
                    Assert.Null(text);
                }
                const string Prefix = "The return value of ";
                // Functions called by name are reported under that name, those in a slot under
                // their own __module__, which the script set to sample. The function replaced
                // clears the slots while it runs, so its message has no slot number.
                Assert.Equal(
                    [
                        $"{Prefix}{Module}.count cannot be used: must be int, not str\n",
                        $"{Prefix}{Module}.find cannot be used: must be Ship, not list\n",
                        $"{Prefix}sample.describe in slot 900 cannot be used: must be str, not int\n",
                        $"{Prefix}sample.replaced cannot be used: must be str, not int\n",
                    ],
                    log.Messages
                );
            }
        );

    [Fact]
    public void CallFromOtherThreadIsRejected()
    {
        // Runs an empty action on the interpreter thread first, so that the calls below come from
        // another thread than the one in use.
        HostScript.RunOnInterpreterThread(() => { });
        // Off the interpreter thread, PyCall returns without an exception, whereas PyInvoke throws
        // one.
        VAzavizEnv.PyCall("builtins", "exit");
        var exception = Assert.Throws<InvalidOperationException>(() => VAzavizEnv.PyInvoke<int>("builtins", "int"));
        Assert.StartsWith("VAzaviz not run main thread, traceback:", exception.Message);
    }
}
