using Interpreter.CApi;

namespace Interpreter.Binding;

/// <summary>
/// A value that is not of the kind a C# parameter needs. The function that was called says in its TypeError which argument
/// it was.
/// </summary>
public sealed class PyMisfit(BorrowedRef value, string expected, bool needsObject = false)
    : Exception($"must be {expected}, not {TypeNames.Of(value)}")
{
    internal BorrowedRef Value { get; } = value;

    /// <summary>Whether an object of a native type was needed, not a plain value.</summary>
    internal bool NeedsObject { get; } = needsObject;
}
