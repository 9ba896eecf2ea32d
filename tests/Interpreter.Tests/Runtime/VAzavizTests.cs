/*
 * Calls VAzaviz as a host does and checks the returned values, the messages and Python's error
 * state. Tests that check messages go through RunWithLog, which collects printed and logged text
 * in one list in order of arrival. The restart test replaces the interpreter that later tests go
 * on using, so it must leave a working one behind.
 */
using Engine;
using Interpreter.Binding;
using Interpreter.CApi;
using Interpreter.Runtime;
using Tests.Scripts;

namespace Interpreter.Tests.Runtime;

/// <summary>Tests the host's calls into the interpreter, with their log messages and output.</summary>
public class VAzavizTests
{
    /// <summary>
    /// The rows that derive from int and dict expect the kind of their base type, so a comparison
    /// with the exact type would not be enough.
    /// </summary>
    [Theory]
    [InlineData("None", PyObjectType.NONE)]
    [InlineData("True", PyObjectType.BOOL)]
    [InlineData("5", PyObjectType.LONG)]
    [InlineData("type('I', (int,), {})()", PyObjectType.LONG)]
    [InlineData("1.5", PyObjectType.FLOAT)]
    [InlineData("'a'", PyObjectType.STRING)]
    [InlineData("b'a'", PyObjectType.BYTES)]
    [InlineData("()", PyObjectType.TUPLE)]
    [InlineData("[]", PyObjectType.LIST)]
    [InlineData("type('D', (dict,), {})()", PyObjectType.DICT)]
    [InlineData("object()", PyObjectType.Other)]
    public void GetTypeReturnsTypeOfPythonObject(string value, PyObjectType kind) =>
        Python.Run(() =>
        {
            // The row is inserted as source text, so it must be a Python expression. The result
            // becomes a global of __main__, where the next lines look it up.
            VAzaviz.PyRunSimpleString($"value = {value}");
            using var main = PyObject.Import("__main__");
            using PyObject pythonObject = main.Get("value");
            Assert.Equal(kind, VAzaviz.PyObject_GetType(pythonObject.Ref));
        });

    [Fact]
    public void InvalidArgumentsAreLoggedAndReturnDefaults() =>
        RunWithLog(messages =>
        {
            using NewRef noArguments = CPython.PyTuple_New(0);
            BorrowedRef args = noArguments.Borrow();
            // Bad arguments must not throw: these two calls return -1, and PyRun returns None. The
            // order of the calls is also the order of the expected messages.
            Assert.Equal(-1, VAzaviz.PyList_GetSize(default));
            Assert.Equal(-1, VAzaviz.PyDict_SetItem(default, Builtins.None, Builtins.None));
            Assert.Equal(Builtins.None.Pointer, VAzaviz.PyRun("no_such_module", "f", args).Pointer);
            Assert.Equal(Builtins.None.Pointer, VAzaviz.PyRun("sys", null, args).Pointer);
            VAzaviz.PyRunNoRet("sys", "maxsize", args);
            // An exception left pending here would surface in a later, unrelated Python call.
            Assert.True(CPython.PyErr_Occurred().IsNull);
            // The filter leaves out Python's own error text, which is checked separately below.
            // Calling sys.maxsize, which is an int, must not add a line that starts with "error".
            Assert.Equal(
                [
                    "error [VAzaviz] VAzaviz_PyList_GetSize param is null\n",
                    "error [VAzaviz] VAzaviz_PyDict_SetItem param is null\n",
                    "error [VAzaviz] VAzaviz_PyRun module(no_such_module) is not exist\n",
                    "error [VAzaviz] VAzaviz_PyRun param is null\n",
                ],
                messages.Where(text => text.StartsWith("error", StringComparison.Ordinal))
            );
            Assert.Contains(
                messages,
                text => text.EndsWith("ModuleNotFoundError: No module named 'no_such_module'\n\n", StringComparison.Ordinal)
            );
        });

    [Fact]
    public void CallErrorIsLoggedOnceAndCleared() =>
        RunWithLog(messages =>
        {
            // The division is on the third line of this source, which is the line that the
            // traceback must name.
            VAzaviz.PyRunSimpleString("def f(a, b=0):\n    print(a, b)\n    return a / b", "calls.py");
            using NewRef arguments = PyConvert<(int, int)>.Write((6, 2));
            using NewRef quotient = VAzaviz.PyRun("__main__", "f", arguments.Borrow());
            // Python's / returns a float even for 6 / 2, so the result is read as a double.
            Assert.Equal(3, FromPython.Double(quotient.Borrow()));
            using NewRef tuple = CPython.PyTuple_New(1);
            // The tuple takes over the reference, so Steal gives up ownership of the new int.
            VAzaviz.PyTuple_SetItem(tuple.Borrow(), 0, ToPython.Value(1).Steal());
            // With one argument b keeps its default 0, so f prints its values and then fails at 1
            // / 0. A failed call returns null, unlike the None for a missing module.
            Assert.True(VAzaviz.PyRun("__main__", "f", tuple.Borrow()).IsNull);
            Assert.True(CPython.PyErr_Occurred().IsNull);
            // Python's print writes values, separator and line end one by one, which makes four
            // entries per call and eight for both. The one entry after them must be the traceback.
            Assert.Equal(["6", " ", "2", "\n", "1", " ", "0", "\n"], messages.Take(8));
            string error = Assert.Single(messages.Skip(8));
            Assert.StartsWith("Traceback (most recent call last):\n  File \"calls.py\", line 3, in f\n", error);
            Assert.EndsWith("ZeroDivisionError: division by zero\n\n", error);
        });

    [Fact]
    public void ScriptWithNullCharactersDoesNotRun() =>
        RunWithLog(messages =>
        {
            // The first line is valid by itself. The error being the single message proves that it
            // did not run either.
            VAzaviz.PyRunFile("print('half')\n\0\nprint('whole')"u8.ToArray(), "boot.py");
            Assert.Equal("ValueError: boot.py contains null characters and may be damaged\n\n", Assert.Single(messages));
        });

    /// <summary>
    /// After a restart everything works again, including native types. Handles of the old interpreter are invalid.
    /// </summary>
    [Fact]
    public void InterpreterWorksAfterRestart() =>
        Python.Run(() =>
        {
            // Later tests continue to use this library, so it is only deleted when the process exits.
            string directory = Path.Combine(Application.persistentDataPath, "library");
            var installation = PythonInstallation.Find();
            var library = new StandardLibrary(installation, directory);
            library.Ensure();
            // Stays open across both restarts, so it is disposed after the interpreter that it
            // belongs to has ended.
            using var oldModule = PyObject.Import("sample");
            // The second round shuts down an interpreter that was itself started by a restart.
            for (int run = 0; run < 2; run++)
            {
                VAzaviz.Shutdown();
                Assert.False(oldModule.IsAlive);
                Assert.True(VAzaviz.Initialize(installation, library.Archive, installation.CompiledModules));
                // Initializing a running interpreter returns false and must change nothing. This
                // call omits the compiled modules, yet the script below still expects their
                // directory in sys.path.
                Assert.False(VAzaviz.Initialize(installation, library.Archive));
                Python.Execute(
                    $"""
                    import sys, signal, json, threading, sample
                    assert sys.path == ['{library.Archive}', '{installation.CompiledModules}'], sys.path
                    assert sys.argv == [''] and sys.flags.utf8_mode == 1 and 'site' not in sys.modules
                    assert signal.getsignal(signal.SIGINT) is not signal.default_int_handler
                    assert json.__file__.startswith(sys.path[0]) and not any(name.startswith('PYTHON') for name in __import__('os').environ)
                    assert sample.Door(3).area == 6
                    """
                );
            }
        });

    /// <summary>Runs a test body on the interpreter's thread and passes it the list of printed and logged messages.</summary>
    static void RunWithLog(Action<List<string>> body) =>
        Python.Run(() =>
        {
            using var log = new ScriptLog("%l %v");
            // Printed text goes into the same list that the log fills, so a test can check the
            // order of both.
            VAzaviz.HookWrite(log.Messages.Add);
            body(log.Messages);
        });
}
