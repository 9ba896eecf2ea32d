using Interpreter.CApi;

namespace Interpreter.Binding;

/// <summary>
/// The positional arguments of a call. A method with a single parameter of this type accepts any number of arguments and converts
/// them itself.
/// </summary>
public readonly unsafe ref struct PyArguments(BorrowedRef* items, nint count)
{
    public int Count => (int)count;

    public BorrowedRef this[int index] =>
        (uint)index < (uint)count ? items[index] : throw new ArgumentOutOfRangeException(nameof(index));
}
