using Interpreter.Binding;

namespace Modules.Chrono;

/// <summary>
/// A date or a part of one. It may name what no calendar has, such as February 30, which <see cref="Ok"/> tells. Parts are put
/// together by "/": <c>year(2024) / 2 / 29</c>, <c>month(2) / last / 2024</c>.
/// </summary>
[PyType("chrono._calendar_value")]
public abstract partial class CalendarValue
{
    /// <summary>A number that tells values of one type apart, and orders those that have an order.</summary>
    private protected abstract long Key { get; }

    [Py(Doc = "Whether there is such a date.")]
    public abstract bool Ok();

    /// <summary>The text of a valid value, or of what is wrong with another.</summary>
    private protected abstract string Describe();

    /// <summary>The type's name in scripts.</summary>
    private protected abstract string TypeName { get; }

    [Py("__eq__")]
    public bool IsEqualTo(CalendarValue other) => other.GetType() == GetType() && other.Key == Key;

    public override bool Equals(object? other) => other is CalendarValue value && IsEqualTo(value);

    [Py("__hash__")]
    public override int GetHashCode() => HashCode.Combine(GetType(), Key);

    [Py("__str__")]
    public override string ToString() => Ok() ? Describe() : $"{Describe()} is not a valid {TypeName}";

    [Py("__repr__")]
    string ToRepr() => Texts.Repr(TypeName, ToString());

    [Py("__truediv__")]
    public CalendarValue Over(CalendarValue part) => Composition.Join(this, part);

    [Py("__truediv__")]
    public CalendarValue Over(int part) => Composition.Join(this, part);

    [Py("__rtruediv__")]
    public CalendarValue Under(int part) => Composition.Join(part, this);

    [Py("__lt__")]
    public bool IsBefore(CalendarValue other) => Compare(other) < 0;

    [Py("__le__")]
    public bool IsNotAfter(CalendarValue other) => Compare(other) <= 0;

    [Py("__gt__")]
    public bool IsAfter(CalendarValue other) => Compare(other) > 0;

    [Py("__ge__")]
    public bool IsNotBefore(CalendarValue other) => Compare(other) >= 0;

    /// <summary>Weekdays go round in a circle, so nothing that names one has an order of its own.</summary>
    private protected virtual bool HasOrder => true;

    int Compare(CalendarValue other) =>
        HasOrder && other.GetType() == GetType()
            ? Key.CompareTo(other.Key)
            : throw PyError.TypeError($"A {TypeName} and a {other.TypeName} have no order.");
}
