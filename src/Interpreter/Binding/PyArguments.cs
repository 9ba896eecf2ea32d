using Interpreter.CApi;

namespace Interpreter.Binding;

/// <summary>
/// The arguments of a call as they came. A marked method that takes this one parameter receives any number and converts them
/// itself; it has no keywords.
/// </summary>
public readonly unsafe ref struct PyArguments(BorrowedRef* items, nint count)
{
    public int Count => (int)count;

    public BorrowedRef this[int index] =>
        (uint)index < (uint)count ? items[index] : throw new ArgumentOutOfRangeException(nameof(index));
}
