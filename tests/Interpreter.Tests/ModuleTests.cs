/*
 * Runs short Python scripts against the sample module and lets the scripts themselves assert the
 * results. ScriptUsesModuleMembers covers valid use, where a failed assertion leaves
 * Python.RunScript as an exception and so fails the test. InvalidCallRaisesError expects such an
 * exception and compares the start of its message. The last test sends exceptions through both
 * languages and checks with "is" that Python gets back the very object it raised. Both theories
 * put the import of sample in front of the script, so the cases can use the module at once.
 */
using Interpreter.Binding;
using Tests.Scripts;

namespace Interpreter.Tests;

/// <summary>Tests how scripts use the functions and constants of a module.</summary>
public class ModuleTests
{
    /// <summary>Each case is a script whose assertions must hold.</summary>
    [Theory]
    [InlineData("assert sample.Add(1234, -4321) == -3087 and sample.Add(b=2, a=1) == 3")]
    [InlineData("assert sample.__doc__ == 'Shows what a module can be.' and sample.Add.__doc__ == 'Adds two numbers.'")]
    [InlineData("assert sample.Limit == 3 and sample.motto == 'plain and fast'")]
    [InlineData("assert sample.Greet('ä') == 'hi ä.' and sample.Greet('b', mark='!', times=2) == 'hi b!hi b!'")]
    [InlineData("assert [sample.Kind(x) for x in (1, 1.5, 'a', True)] == ['int', 'float', 'str', 'int']")]
    [InlineData("assert sample.Kind(sample.Door(2), width=7) == 'door 7'")]
    [InlineData(
        "assert sample.Echo(-128, 255, -32768, 65535, 2**32-1, 2**62, 2**63, 2, []) == 2**62 + 2**32 - 1 + 2**31 + 32896"
    )]
    [InlineData("assert sample.Largest(2**64-1) == 2**64-1")]
    [InlineData(
        "assert sample.Reverse(b'abc') == b'cba' == sample.Reverse(bytearray(b'abc')) == sample.Reverse(memoryview(b'abc'))"
    )]
    [InlineData("assert sample.Group(['ab', 'c', 'ade']) == {'a': [2, 3], 'c': [1]} and sample.Group(()) == {}")]
    [InlineData("assert sample.Pair(('x', 3)) == (3, 'x')")]
    [InlineData("assert sample.Twice(2) == 4 and sample.Twice(None) is None")]
    [InlineData("assert sample.Count() == 0 and sample.Count(1, None, 'x') == 3")]
    [InlineData("x = object(); assert sample.Same(x) is x")]
    [InlineData("assert sample.Apply(lambda a, b: a + len(b), 5) == 6 and sample.ApplyOrNot(None) == -1")]
    [InlineData(
        "assert sample.inner.deep_thought() == 42\nimport sample.inner as i\nfrom sample import inner\nassert i is inner"
    )]
    [InlineData("d = sample.Door(2); assert sample.Describe(d) == [{'width': 2, 'name': 'door', 'self': d, 'none': None}]")]
    [InlineData("assert sample.Measure('aä') == 3 and sample.Measure(b'ab') == 2 and sample.imported")]
    [InlineData("del sample.spare; assert sample.GetSpare().teeth == 5 and sample.GetSpare().teeth == 5")]
    [InlineData("assert sample.Door.Lock().turns == 2 and sample.Door.Lock.__name__ == 'Lock'")]
    [InlineData("r = []; sample.AnswerLater(lambda f: r.append(f(4))); assert r == [7]")]
    [InlineData("assert str(sample.Mood.HIGH) == 'Mood.HIGH' and int(sample.Mood.Low) == -1 and sample.Mood.Even.name == 'Even'")]
    [InlineData("assert sample.Cheer(sample.Mood.Even) is sample.Mood.HIGH == sample.Mood(1) != sample.Mood.Low")]
    [InlineData("assert {sample.Mood.Low: 1}[sample.Mood(-1)] == 1 and sample.Mood.Even == 0 != sample.Mood.HIGH > 0")]
    public void ScriptUsesModuleMembers(string script) => Python.RunScript("import sample\n" + script);

    [Theory]
    [InlineData("sample.Add(1)", "TypeError: Add() is missing the argument 'b'")]
    [InlineData("sample.Add(1, 2, 3)", "TypeError: Add() takes 2 arguments (3 given)")]
    [InlineData("sample.Add(1, 'x')", "TypeError: Add() argument 'b' must be int, not str")]
    [InlineData("sample.Add(1, 2.0)", "TypeError: Add() argument 'b' must be int, not float")]
    [InlineData("sample.Add(1, c=2)", "TypeError: Add() got an unexpected keyword argument 'c'")]
    [InlineData("sample.Add(1, a=2)", "TypeError: Add() got multiple values for argument 'a'")]
    [InlineData("sample.Add(1, 2**31)", "OverflowError: 2147483648 is not between -2147483648 and 2147483647")]
    [InlineData("sample.Greet('a', 1, None, 2)", "TypeError: Greet() takes 1 to 3 arguments (4 given)")]
    [InlineData("sample.Greet(None)", "TypeError: Greet() argument 'name' must be str, not NoneType")]
    [InlineData("sample.Greet('\\ud800')", "UnicodeEncodeError")]
    [InlineData(
        "sample.Kind([], width=2)",
        "TypeError: Kind() takes (value: int) or (value: float) or (value: str) or (value: Door, width: int = 0), not (list, width: int)"
    )]
    [InlineData("sample.Greet(name=5)", "TypeError: Greet() argument 'name' must be str, not int")]
    [InlineData("sample.Group([5])", "TypeError: Group() got a value that must be str, not int")]
    [InlineData("sample.Largest(-1)", "OverflowError")]
    [InlineData("sample.Strict(5)", "TypeError: Greet2 takes a str, not int")]
    [InlineData("sample.Apply(5, 5)", "TypeError: Apply() argument 'function' must be callable, not int")]
    [InlineData("sample.Apply(lambda a, b: 'x', 5)", "TypeError: Apply() got a value that must be int, not str")]
    [InlineData("sample.Cheer(0)", "TypeError: Cheer() argument 'mood' must be Mood, not int")]
    [InlineData("sample.Add(1, **{'\\ud800': 2})", "UnicodeEncodeError")]
    [InlineData("def f(): raise KeyError('\\ud800')\nsample.Pass(f)", "KeyError")]
    [InlineData("sample.Fail('own')", "TooTired: go to sleep")]
    [InlineData("sample.Fail('key')", "KeyError: 'no such key'")]
    [InlineData("sample.Fail('python')", "LookupError: looked in vain")]
    [InlineData("sample.Fail('')", "RuntimeError: broken")]
    public void InvalidCallRaisesError(string script, string error)
    {
        // Assert.Throws accepts exactly this type and no derived one. An exception thrown in C#,
        // as by sample.Fail, therefore also has to arrive as a PyError, after it has passed
        // through the script as a Python exception.
        PyError exception = Assert.Throws<Interpreter.Binding.PyError>(() => Python.RunScript("import sample\n" + script));
        // The message begins with the name of the Python exception type, followed by a colon and
        // the text. Comparing only the start lets a case name just the type, as with
        // UnicodeEncodeError, where the rest of the wording comes from Python itself.
        Assert.StartsWith(error, exception.Message);
    }

    /// <summary>
    /// An exception that crosses the language border in both directions keeps its identity, and C# finds its original exception
    /// as the inner exception.
    /// </summary>
    [Fact]
    public void ExceptionsKeepIdentityAcrossLanguages() =>
        Python.RunScript(
            """
            import sample, traceback
            mine = ValueError('mine')
            def fail():
                raise mine
            try:
                sample.Pass(fail)
            except ValueError as caught:
                assert caught is mine and 'in fail' in ''.join(traceback.format_tb(caught.__traceback__))
            assert sample.Catch(fail) == 'ValueError: mine; '
            assert sample.Catch(lambda: sample.Fail('own')) == 'TooTired: go to sleep; TooTired'
            assert issubclass(sample.TooTired, RuntimeError)
            """
        );
}
