using Interpreter.Binding;
using Interpreter.CApi;
using Modules.Chrono;

[assembly: PyConverter(typeof(UnsupportedValueConverter))]

namespace Modules.Chrono;

/// <summary>
/// The exception that is thrown when a value cannot be converted to a date or time type, or to another unit without rounding.
/// </summary>
[PyType("chrono.CastFailed")]
public sealed partial class CastFailed(string message) : InvalidCastException(message);

/// <summary>
/// The parameter type of fallback overloads, which accept all values that no other overload accepts and throw an exception.
/// </summary>
public readonly record struct UnsupportedValue;

sealed class UnsupportedValueConverter : PyConverter<UnsupportedValue>
{
    public override bool Matches(BorrowedRef value, bool exact) => !exact;

    public override UnsupportedValue Read(BorrowedRef value) =>
        throw new CastFailed($"{TypeNames.Of(value)} is not a date or time.");

    public override NewRef Write(UnsupportedValue value) => throw new NotSupportedException();
}
