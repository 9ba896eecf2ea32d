using Interpreter.Binding;

namespace Modules.Chrono;

/// <summary>
/// A date or a part of a date. The value may be invalid, such as February 30; see <see cref="Ok"/>. Parts are combined with "/":
/// <c>year(2024) / 2 / 29</c>, <c>month(2) / last / 2024</c>.
/// </summary>
[PyType("chrono._calendar_value")]
public abstract partial class CalendarValue
{
    /// <summary>
    /// Gets a number that identifies the value among values of the same type and defines their order, if they have one.
    /// </summary>
    private protected abstract long Key { get; }

    [Py(Doc = "Returns whether the date exists.")]
    public abstract bool Ok();

    /// <summary>Returns the text of the value, even if the value is invalid.</summary>
    private protected abstract string Describe();

    /// <summary>Gets the name of the type in scripts.</summary>
    private protected abstract string TypeName { get; }

    [Py("__eq__")]
    public bool IsEqualTo(CalendarValue other) => other.GetType() == GetType() && other.Key == Key;

    public override bool Equals(object? other) => other is CalendarValue value && IsEqualTo(value);

    [Py("__hash__")]
    public override int GetHashCode() => HashCode.Combine(GetType(), Key);

    [Py("__str__")]
    public override string ToString() => Ok() ? Describe() : $"{Describe()} is not a valid {TypeName}";

    [Py("__repr__")]
    string ToRepr() => DateTimeText.FormatRepr(TypeName, ToString());

    [Py("__truediv__")]
    public CalendarValue Over(CalendarValue part) => DateComposition.Combine(this, part);

    [Py("__truediv__")]
    public CalendarValue Over(int part) => DateComposition.Combine(this, part);

    [Py("__rtruediv__")]
    public CalendarValue Under(int part) => DateComposition.Combine(part, this);

    [Py("__lt__")]
    public bool IsBefore(CalendarValue other) => Compare(other) < 0;

    [Py("__le__")]
    public bool IsNotAfter(CalendarValue other) => Compare(other) <= 0;

    [Py("__gt__")]
    public bool IsAfter(CalendarValue other) => Compare(other) > 0;

    [Py("__ge__")]
    public bool IsNotBefore(CalendarValue other) => Compare(other) >= 0;

    /// <summary>
    /// Gets whether values of the type can be ordered. Weekdays repeat in a cycle, so types that contain a weekday have no order.
    /// </summary>
    private protected virtual bool IsOrdered => true;

    int Compare(CalendarValue other) =>
        IsOrdered && other.GetType() == GetType()
            ? Key.CompareTo(other.Key)
            : throw PyError.TypeError($"Cannot order {TypeName} and {other.TypeName}.");
}
