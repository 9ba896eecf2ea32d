using Interpreter.CApi;

namespace Interpreter.Binding;

/// <summary>
/// The exception that is thrown when a Python value does not match the type of a C# parameter. The called function converts it to
/// a TypeError with the name of the argument.
/// </summary>
public sealed class PyTypeMismatchException(BorrowedRef value, string expected, bool needsObject = false)
    : Exception($"must be {expected}, not {TypeNames.Of(value)}")
{
    internal BorrowedRef Value { get; } = value;

    /// <summary>Gets whether an object of an exported class was required, rather than a primitive value.</summary>
    internal bool NeedsObject { get; } = needsObject;
}
