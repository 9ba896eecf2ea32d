/*
 * Offers scripts functions that take arguments, return values and raise errors in many different
 * ways, with bodies small enough that the conversion is what a test observes. Overloads of Kind
 * share one Python name and are told apart by their arguments. Fail sends C# exceptions to
 * scripts, while Catch reports what C# receives when a script's function raises. A mood enum, an
 * exception type and the module sample.inner complete the set.
 */
using Interpreter.Binding;
using Interpreter.CApi;

namespace Interpreter.Tests.Sample;

/// <summary>A module that uses every feature that the binding layer has for functions.</summary>
[PyModule("sample", Doc = "Shows what a module can be.")]
public static partial class SampleModule
{
    [Py]
    public const int Limit = 3;

    /// <summary>
    /// Receives the module object and adds an attribute to it, by which a script can tell that this
    /// ran.
    /// </summary>
    [Py("__init__")]
    static void Import(PyObject module) => module.Set("imported", true);

    [Py]
    public static PyValue Describe(Door door)
    {
        var list = PyValue.List();
        // The cast gives the null a type, which the tuple needs.
        list.Add(PyValue.Dict(("width", door.Width), ("name", "door"), ("self", door), ("none", (string?)null)));
        return list;
    }

    /// <summary>
    /// A BorrowedRef arrives unconverted, so the method itself accepts both str and bytes.
    /// </summary>
    [Py]
    public static int Measure(BorrowedRef text) => FromPython.TextOrBytes(text).Length;

    /// <summary>C# code owns the key. Scripts may release their reference and request the key again.</summary>
    [Py]
    public static readonly Key Spare = new();

    [Py]
    public static Key GetSpare() => Spare;

    [Py("motto")]
    public static string Motto => "plain and fast";

    [Py(Doc = "Adds two numbers.")]
    public static int Add(int a, int b) => a + b;

    /// <summary>
    /// A missing mark becomes a full stop, so Greet('a', 2) gives "hi a.hi a.". Zero times gives an
    /// empty string, and a negative number throws.
    /// </summary>
    [Py]
    public static string Greet(string name, int times = 1, string? mark = null) =>
        string.Concat(Enumerable.Repeat($"hi {name}{mark ?? "."}", times));

    [Py]
    public static string Kind(int value) => "int";

    [Py]
    public static string Kind(double value) => "float";

    [Py]
    public static string Kind(string value) => "str";

    /// <summary>
    /// The number is the second argument and not the door's own width, so Kind(Gate(2)) gives "door
    /// 0".
    /// </summary>
    [Py]
    public static string Kind(Door value, int width = 0) => $"door {width}";

    /// <summary>
    /// C# cannot add a ulong to a long, so g counts with its upper 32 bits, which fit: 2 to the
    /// power of 32 adds 1. The fraction of h is dropped.
    /// </summary>
    [Py]
    public static long Echo(
        sbyte a = 0,
        byte b = 0,
        short c = 0,
        ushort d = 0,
        uint e = 0,
        long f = 0,
        ulong g = 0,
        float h = 0,
        bool i = false
    ) => a + b + c + d + e + f + (long)(g >> 32) + (long)h + (i ? 1 : 0);

    [Py]
    public static ulong Largest(ulong value) => value;

    [Py]
    public static byte[] Reverse(ReadOnlySpan<byte> data)
    {
        // The span is read-only, so the reversal works on a copy.
        byte[] copy = data.ToArray();
        Array.Reverse(copy);
        return copy;
    }

    /// <summary>
    /// Groups word lengths by first letter: ['ab', 'a', 'b'] gives {'a': [2, 1], 'b': [1]}. An
    /// empty word throws, because it has no first character to cut out.
    /// </summary>
    [Py]
    public static Dictionary<string, List<int>> Group(IEnumerable<string> words) =>
        words.GroupBy(word => word[..1]).ToDictionary(group => group.Key, group => group.Select(word => word.Length).ToList());

    [Py]
    public static (int, string?) Pair((string, int) swapped) => (swapped.Item2, swapped.Item1);

    /// <summary>
    /// Null stays null, because multiplying a nullable int passes it through.
    /// </summary>
    [Py]
    public static int? Twice(int? value) => value * 2;

    /// <summary>
    /// The empty body is enough, as the test concerns the message for an argument that fails to
    /// convert.
    /// </summary>
    [Py(MismatchMessage = "Greet2 takes a str, not {0}")]
    public static void Strict(string text) { }

    [Py]
    public static int Count(PyArguments arguments) => arguments.Count;

    [Py]
    public static BorrowedRef Same(BorrowedRef value) => value;

    [Py]
    public static Mood Cheer(Mood mood) => mood + 1;

    /// <summary>
    /// The function gets an int and a str, and its result must convert to int.
    /// </summary>
    [Py]
    public static int Apply(PyFunction<int> function, int value) => function.Call(value, "x");

    [Py]
    public static int ApplyOrNot(PyFunction<int>? function) => function is null ? -1 : function.Call();

    [Py]
    public static void Fail(string kind)
    {
        throw kind switch
        {
            "own" => new TooTired("go to sleep"),
            "key" => new KeyNotFoundException("no such key"),
            "python" => PyError.Of("LookupError", "looked in vain"),
            _ => new InvalidOperationException("broken"),
        };
    }

    /// <summary>
    /// Calls a function that raises an exception and returns the message and the inner exception type that C# receives.
    /// </summary>
    [Py]
    public static string Catch(PyFunction function)
    {
        // Other exception types pass through. Without an inner exception the text after the
        // semicolon is empty.
        try
        {
            function.Call();
            return "nothing";
        }
        catch (PyError error)
        {
            return $"{error.Message}; {error.InnerException?.GetType().Name}";
        }
    }

    [Py]
    public static void Pass(PyFunction function) => function.Call();

    /// <summary>
    /// The handler receives a C# lambda as a Python callable; calling it with 4 returns 7.
    /// </summary>
    [Py]
    public static void AnswerLater(PyFunction handler) => handler.Call(PyClosure.Of((int a) => a + Limit));
}

[PyType("sample.Mood", Doc = "How one feels.")]
public enum Mood
{
    /// <summary>
    /// Starting at -1 makes Even 0 and High 1, so Cheer turns Low into Even.
    /// </summary>
    Low = -1,
    Even,

    [Py("HIGH")]
    High,
}

[PyType("sample.TooTired")]
public sealed class TooTired(string message) : Exception(message);

[PyModule("sample.inner", Naming = PyNaming.SnakeCase)]
public static partial class InnerModule
{
    [Py]
    public static int DeepThought() => 42;
}
