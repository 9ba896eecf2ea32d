/*
 * Checks the basics that other tests build on: a script runs, its error reaches C# as a PyError,
 * and text and small ints are read back exactly.
 */
using Interpreter.Binding;
using Interpreter.CApi;
using Tests.Scripts;

namespace Interpreter.Tests;

public class SmokeTests
{
    [Fact]
    public void ScriptRunsAndErrorIsThrown()
    {
        Python.RunScript("import math, json\nassert math.floor(2.5) == 2");
        PyError error = Assert.Throws<PyError>(() => Python.RunScript("{}['x']"));
        Assert.Equal("KeyError: 'x'", error.Message);
    }

    [Fact]
    public void TextAndIntsAreReadInPlace() =>
        Python.Run(() =>
        {
            using NewRef text = ToPython.Value("walk ä 🙂");
            Assert.Equal("walk ä 🙂", FromPython.String(text.Borrow()));
            // CPython stores ints in 30-bit digits, and 1073741823 is the largest value that fits
            // in one. The next number needs two, so TryReadInt must refuse it although a C# int
            // could hold it.
            foreach (long expected in new long[] { 0, 1, -1, 1073741823, -1073741823 })
            {
                using NewRef value = CPython.PyLong_FromLongLong(expected);
                Assert.True(ObjectMemory.TryReadInt(value.Borrow(), out int actual));
                Assert.Equal(expected, actual);
            }
            using NewRef large = CPython.PyLong_FromLongLong(1073741824);
            Assert.False(ObjectMemory.TryReadInt(large.Borrow(), out _));
        });
}
