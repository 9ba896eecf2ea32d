/*
 * Provides the classes, structs, enums and delegates that the tests use from scripts. ScriptApi
 * marks the exported types, and Ship, Ferry and Harbor collect kinds of members that are hard to
 * convert: overloads, out and ref parameters, events, nested collections and private runtime
 * types. Static members such as Ship.Launched and Harbor.Names keep their state between scripts.
 */
using Engine;
using ScriptHost;

[assembly: BindsScriptApi]

namespace Sample;

/// <summary>
/// DelegateTests expects the full name of this type in an error message, so renaming it breaks that
/// test.
/// </summary>
public delegate bool Permission(Ship ship, int berth);

/// <summary>Returns the ship at a berth and the corners of the berth.</summary>
public delegate Ship? Chart(out float left, out float bottom, out int right, out int top);

[ScriptApi]
public enum Flag : byte
{
    None,
    Red = 5,
    /// <summary>
    /// Continues from Red, so its value is 6.
    /// </summary>
    Blue,
}

/// <summary>A struct. Scripts receive copies, which they can change.</summary>
[ScriptApi]
public struct Size(int width, int length = 20) : IEquatable<Size>
{
    public int width = width;
    /// <summary>
    /// The default of 20 applies when the constructor runs. A default(Size) has length 0.
    /// </summary>
    public int length { get; set; } = length;

    public readonly int Area => width * length;

    public void Grow(int by) => width += by;

    public readonly bool Equals(Size other) => width == other.width && length == other.length;

    public override readonly bool Equals(object? other) => other is Size size && Equals(size);

    /// <summary>
    /// Uses the same two members as Equals; both must change together, or equal sizes could get
    /// different hash codes.
    /// </summary>
    public override readonly int GetHashCode() => HashCode.Combine(width, length);

    public static bool operator ==(Size a, Size b) => a.Equals(b);

    public static bool operator !=(Size a, Size b) => !a.Equals(b);

    public static Size operator +(Size a, Size b) => new(a.width + b.width, a.length + b.length);

    public static Size operator *(Size a, int times) => new(a.width * times, a.length * times);
}

/// <summary>A base class that is not exported. Its members are exported with the derived classes.</summary>
public abstract class Afloat
{
    public float speed;

    public virtual string Describe() => "afloat";

    /// <summary>
    /// Calls the virtual overload, so a Ferry named "a" with how "old" gives "old ferry a".
    /// </summary>
    public string Describe(string how) => $"{how} {Describe()}";

    [NoVAzaviz]
    public void Sink() => throw new InvalidOperationException();
}

[ScriptApi]
public class Ship : Afloat
{
    public const string Kind = "ship";

    public Ship(string name) => this.name = name;

    public Ship(string name, Size size, Flag flag = Flag.Red)
        : this(name) => (this.size, this.flag) = (size, flag);

    public string name;

    /// <summary>
    /// Reading this gives a copy of the struct. A changed copy has to be assigned back to affect
    /// the ship.
    /// </summary>
    public Size size { get; set; }

    public Flag flag { get; set; }

    public Ship? tug { get; set; }

    public Vector3 position { get; set; }

    public object? cargo { get; set; }

    /// <summary>
    /// A plain delegate field, which other code can read, replace and clear. The event below
    /// accepts just += and -= from outside.
    /// </summary>
    public Action<Ship>? onMoved;

    public event Permission? Asks;

    public static int Built { get; set; }

    /// <summary>
    /// Being static, it keeps its listeners until they are removed.
    /// </summary>
    public static event Action<string>? Launched;

    public static void Launch(string name) => Launched?.Invoke(name);

    /// <summary>Determines whether there are listeners and all of them agree.</summary>
    public bool Ask(int berth) => Asks?.GetInvocationList().All(listener => ((Permission)listener)(this, berth)) ?? false;

    public override string Describe() => name;

    public void Move(Vector3 way)
    {
        // The position changes first, so listeners already see the new one.
        position += way;
        onMoved?.Invoke(this);
    }

    public string Load(int count) => $"{count} pieces";

    public string Load(float weight) => $"{weight} tons";

    /// <summary>
    /// With one argument "rope" the result is "1 rope False". The overloads differ in parameter
    /// types, so a call from a script has to be matched by its arguments.
    /// </summary>
    public string Load(string what, int count = 1, bool careful = false) => $"{count} {what} {careful}";

    public string Load(List<float> weights) => $"{weights.Count} weights";

    public string Load(int[] counts) => $"{counts.Sum()} in all";

    public string Load(Size[] crates) => $"{crates.Length} crates";

    /// <summary>
    /// For "tug" and a space of width 4, place is 3, the width becomes 5 and the result is true. An
    /// empty text gives place 0 and false, but still widens the space.
    /// </summary>
    public bool Find(string what, out int place, ref Size space)
    {
        place = what.Length;
        space.width++;
        return what.Length > 0;
    }

    /// <summary>
    /// A Span cannot be boxed, so it cannot be handled as an object like other results.
    /// </summary>
    public Span<int> Holds() => default;

    public T? Part<T>() => default;
}

/// <summary>An exported class that derives from another exported class.</summary>
[ScriptApi]
public class Ferry(string name) : Ship(name)
{
    public int seats = 50;
    public int[] stops = [];
    public Ship guide = new("pilot");

    /// <summary>
    /// Throws for a number outside stops, which is empty until it is assigned.
    /// </summary>
    public int Stop(int number) => stops[number];

    public string Convoy(Ship[] ships) => string.Join(',', ships.Select(ship => ship.name));

    public override string Describe() => $"ferry {name}";

    /// <summary>
    /// Adds to the inherited Load overloads, none of which takes a Ship.
    /// </summary>
    public string Load(Ship ship) => $"ship {ship.name}";
}

[ScriptApi]
public static class Harbor
{
    sealed class Raft() : Ship("raft");

    class Buoy;

    public static readonly List<Ship> Ships = [];

    public static Chart? Chart;

    public static HashSet<string> Names { get; set; } = ["a"];

    /// <summary>
    /// The declared type is exported, but the runtime type is a private class derived from it.
    /// </summary>
    public static Ship Hidden() => new Raft();

    /// <summary>
    /// Unlike Raft, Buoy has no exported base class other code could fall back on.
    /// </summary>
    public static object Unknown() => new Buoy();

    public static List<Ship> Empty() => [];

    public static Ship[] None() => [];

    public static Dictionary<string, (int, Flag)> Table(Dictionary<string, (int, Flag)> table) => table;

    /// <summary>
    /// Two ships, one table entry and fleets of one and no ships give "2 1 1,0".
    /// </summary>
    public static string Count(List<Ship> ships, Dictionary<string, (int, Flag)> table, Ship[][] fleets) =>
        $"{ships.Count} {table.Count} {string.Join(',', fleets.Select(fleet => fleet.Length))}";

    public static Type? TypeOf(Type? type) => type;

    public static Func<int, int> Doubled(Func<int, int> function) => n => 2 * function(n);

    public static void Fail() => throw new FormatException("no such berth");

    /// <summary>
    /// The sbyte can be negative: three bytes and -1 give 2.
    /// </summary>
    public static int Bytes(byte[] bytes, sbyte small) => bytes.Length + small;

    public static string Name(string? name) => name ?? "nobody";

    /// <summary>
    /// Gives scripts a delegate that accepts null, for which Name returns "nobody".
    /// </summary>
    public static Func<string?, string> Namer => Name;

    public static object? Same(object? value) => value;
}

public static class Extensions
{
    public static string Greet(this Ship ship, string word = "Ahoy") => $"{word}, {ship.name}!";
}
