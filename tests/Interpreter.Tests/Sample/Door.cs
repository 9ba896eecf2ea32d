/*
 * Provides the native types that test scripts create, subclass and pass around: a disposable class
 * with a subclass, small classes and a struct. Members marked with Py are what scripts can use.
 * Door keeps strong, weak and plain C# references in static fields, while Gate and Guests hold
 * Python objects, so object lifetimes can be tested in both directions. The static fields outlive
 * a single script, so a test can find what an earlier one left there.
 */
using Interpreter.Binding;

namespace Interpreter.Tests.Sample;

/// <summary>An object that scripts create and subclass, and that C# code can hold.</summary>
[PyType("sample.Door", Doc = "A door.")]
public partial class Door : IDisposable
{
    public static int DisposedCount;
    static PyStrongRef<Door>? strongReference;
    static PyWeakRef<Door> watched;
    static Door? last;

    /// <summary>
    /// Null until it is set. A function that refers to this door closes a cycle that runs through
    /// both C# and Python.
    /// </summary>
    [Py]
    PyFunction? whenOpened;

    [Py]
    public Door(int width) => Width = width;

    [Py]
    public Door(string name)
        : this(name.Length) { }

    [Py]
    public int Width { get; set; }

    [Py("area", Doc = "In square metres.")]
    public int Area => Width * 2;

    [Py]
    public static readonly Type Feeling = typeof(Mood);

    [Py]
    public void Open()
    {
        // Stored before the callback runs, so the callback already sees this door through Last,
        // and it stays stored if the callback fails.
        last = this;
        whenOpened?.Call(this);
    }

    [Py]
    public Door Self() => this;

    [Py]
    public string Sound(int strength) => new('!', strength);

    /// <summary>
    /// Shares its name with the instance method. Door.Sound() gives "knock", while d.Sound(2) gives
    /// "!!".
    /// </summary>
    [Py]
    public static string Sound() => "knock";

    [Py]
    public void Hold() => strongReference = new(this);

    [Py]
    public void Watch() => watched = new(this);

    [Py]
    public static bool IsWatched() => watched.Target is not null;

    /// <summary>
    /// Clearing the field makes a second call, or one without a held door, do nothing.
    /// </summary>
    [Py]
    public static void Release()
    {
        strongReference?.Dispose();
        strongReference = null;
    }

    /// <summary>The door that was opened last. Only C# code references it.</summary>
    [Py]
    public static Door? Last() => last;

    [Py("__len__")]
    public int Length => Width;

    /// <summary>
    /// Equality without a hash makes doors unhashable in Python, which TypeTests checks.
    /// </summary>
    [Py("__eq__")]
    public bool IsAsWideAs(Door other) => Width == other.Width;

    [Py("__add__")]
    public int Plus(int more) => Width + more;

    /// <summary>
    /// The extra 1000 shows which operand order was used: Door(3) + 1 is 4, but 1 + Door(3) is
    /// 1004.
    /// </summary>
    [Py("__radd__")]
    public int PlusLeft(int more) => 1000 + Width + more;

    [Py("__getitem__")]
    public string Item(int index) => $"item {index}";

    [Py("__getitem__")]
    public string Item(string key) => $"key {key}";

    [Py("__contains__")]
    public bool Contains(int value) => value < Width;

    [Py("__call__")]
    public int Call(int a, int b = 10) => a + b + Width;

    [Py("__repr__")]
    public override string ToString() => $"<door {Width}>";

    public void Dispose()
    {
        DisposedCount++;
        GC.SuppressFinalize(this);
    }
}

/// <summary>A subclass with its own references to Python objects.</summary>
[PyType("sample.Gate")]
public sealed partial class Gate : Door
{
    readonly List<PyObject> passed = [];
    PyObject? first;
    Guests? guests;

    [Py]
    public Gate(int width, bool locked = false)
        : base(width) => Locked = locked;

    [Py]
    public bool Locked { get; set; }

    [Py]
    public void Pass(PyObject guest)
    {
        // Replaced on each call, so despite its name it refers to the latest guest. Guests below
        // is created once and keeps the earliest.
        PyObject.Replace(ref first, new(guest.Ref));
        guests ??= new(new(guest.Ref));
        passed.Add(guest);
    }

    [Py]
    public int Passed => passed.Count;
}

/// <summary>A C# object that is unknown to scripts and references a Python object.</summary>
sealed class Guests(PyObject guest) : IPyReferences
{
    /// <summary>
    /// Reports the held object to the visitor, since scripts cannot see this class or its
    /// reference.
    /// </summary>
    public void Visit(PyVisitor visitor) => visitor.Visit(guest);
}

[PyType("sample.Door.Lock")]
public sealed partial class Lock
{
    [Py]
    public Lock() { }

    [Py]
    public int Turns => 2;
}

/// <summary>A type that only C# code can instantiate.</summary>
[PyType("sample.Key")]
public sealed partial class Key
{
    [Py]
    public int Teeth => 5;
}

/// <summary>A struct whose fields are stored in the Python object.</summary>
[PyType("sample.Point", MismatchMessage = "Point.{method} got {0}")]
public partial struct Point
{
    [Py]
    public int X;

    [Py]
    public double Y;

    [Py]
    public Point(int x = 0, double y = 0) => (X, Y) = (x, y);

    [Py]
    public static Point Origin => default;

    [Py]
    public void Move(int by) => X += by;

    /// <summary>
    /// The ref parameter makes the change reach the script's own object, so p.x is 0 after
    /// Point.Reset(p).
    /// </summary>
    [Py]
    public static void Reset(ref Point point) => point = default;

    [Py]
    public static Point operator +(Point a, Point b) => new(a.X + b.X, a.Y + b.Y);

    /// <summary>
    /// The cast cuts X off towards zero: Point(3, 4) * 0.5 gives X = 1 and Y = 2.0.
    /// </summary>
    [Py]
    public static Point operator *(Point a, double b) => new((int)(a.X * b), a.Y * b);

    [Py]
    public static Point operator -(Point a) => new(-a.X, -a.Y);

    [Py]
    public static bool operator <(Point a, Point b) => a.X < b.X;

    /// <summary>
    /// C# requires this operator alongside &lt;, but scripts do not get it. Python answers Point(2)
    /// &gt; Point(1) by swapping the operands and using &lt;.
    /// </summary>
    public static bool operator >(Point a, Point b) => a.X > b.X;
}
