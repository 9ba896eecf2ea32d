using Interpreter.Binding;
using Interpreter.CApi;
using Tests.Scripts;

namespace Interpreter.Tests;

public class SmokeTests
{
    [Fact]
    public void ScriptsRunAndTheirErrorsArrive()
    {
        Python.Script("import math, json\nassert math.floor(2.5) == 2");
        PyError error = Assert.Throws<PyError>(() => Python.Script("{}['x']"));
        Assert.Equal("KeyError: 'x'", error.Message);
    }

    [Fact]
    public void TextAndIntsAreReadInPlace() =>
        Python.Run(() =>
        {
            using NewRef text = ToPython.Value("walk ä 🙂");
            Assert.Equal("walk ä 🙂", FromPython.String(text.Borrow()));
            foreach (long number in new long[] { 0, 1, -1, 1073741823, -1073741823 })
            {
                using NewRef value = CPython.PyLong_FromLongLong(number);
                Assert.True(InPlace.TryInt(value.Borrow(), out int read));
                Assert.Equal(number, read);
            }
            using NewRef large = CPython.PyLong_FromLongLong(1073741824);
            Assert.False(InPlace.TryInt(large.Borrow(), out _));
        });
}
