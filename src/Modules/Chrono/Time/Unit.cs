using Interpreter.Binding;

namespace Modules.Chrono;

/// <summary>
/// A unit of durations, such as <c>chrono.seconds</c>. A call with a number creates a duration; a call with a duration converts
/// it, or throws an exception if the result would have a fraction. Months and years have their average length in the calendar's
/// 400-year cycle.
/// </summary>
[PyType("chrono.unit")]
public readonly partial struct Unit
{
    static readonly (string Name, string Suffix, long Nanoseconds)[] definitions =
    [
        ("nanoseconds", "ns", 1),
        ("microseconds", "µs", 1_000),
        ("milliseconds", "ms", 1_000_000),
        ("seconds", "s", 1_000_000_000),
        ("minutes", "min", 60_000_000_000),
        ("hours", "h", 3_600_000_000_000),
        ("days", "d", 86_400_000_000_000),
        ("weeks", "[604800]s", 604_800_000_000_000),
        ("months", "[2629746]s", 2_629_746_000_000_000),
        ("years", "[31556952]s", 31_556_952_000_000_000),
    ];

    public static readonly Unit Nanoseconds = new(0);
    public static readonly Unit Microseconds = new(1);
    public static readonly Unit Milliseconds = new(2);
    public static readonly Unit Seconds = new(3);
    public static readonly Unit Minutes = new(4);
    public static readonly Unit Hours = new(5);
    public static readonly Unit Days = new(6);
    public static readonly Unit Weeks = new(7);
    public static readonly Unit Months = new(8);
    public static readonly Unit Years = new(9);

    readonly int index;

    Unit(int index) => this.index = index;

    /// <summary>Gets the suffix of formatted durations, such as "ms".</summary>
    public string Suffix => definitions[index].Suffix;

    /// <summary>Gets the length in nanoseconds.</summary>
    public long Length => definitions[index].Nanoseconds;

    public Unit Finer => new(index - 1);

    [Py("__call__")]
    public Duration Of(long count) => new(count, this);

    [Py("__call__")]
    public Duration Of(double count) => new(count, this);

    [Py("__call__")]
    public Duration Of(Duration duration) => duration.ConvertTo(this);

    [Py("__call__")]
    public Duration Of(UnsupportedValue value) => new(value);

    /// <summary>Returns the largest unit of which both units are whole multiples.</summary>
    public static Unit GetCommonUnit(Unit a, Unit b)
    {
        int index = Math.Min(a.index, b.index);
        while (a.Length % definitions[index].Nanoseconds != 0 || b.Length % definitions[index].Nanoseconds != 0)
            index--;
        return new(index);
    }

    [Py("__repr__")]
    public override string ToString() => "chrono." + definitions[index].Name;
}
