using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using Interpreter.CApi;

namespace Interpreter.Binding;

/// <summary>
/// The Python iterator of a C# enumerator. Scripts receive it from exported methods that return an
/// <see cref="IEnumerator{T}"/>, such as "__iter__".
/// </summary>
abstract unsafe class PyIterator : IPyInstance, IPyDeclared, IDisposable
{
    static readonly PyClass declaration = new(
        "builtins.native_iterator"u8,
        default,
        null,
        PyLayout.Object(collected: false),
        new PyMembers()
            .Slot(SlotId.Iterate, (delegate* unmanaged[Cdecl]<BorrowedRef, nint>)&Iterate)
            .Slot(SlotId.Next, (delegate* unmanaged[Cdecl]<nint, nint>)&GetNext)
    );

    PyLink link;

    static PyClass IPyDeclared.Declaration => declaration;

    PyClass IPyInstance.PyClass => declaration;

    ref PyLink IPyInstance.PyLink => ref link;

    /// <summary>Returns the next item, or null at the end.</summary>
    protected abstract NewRef Next();

    public abstract void Dispose();

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static nint Iterate(BorrowedRef self) => self.Own().Pointer;

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static nint GetNext(nint self)
    {
        try
        {
            InterpreterSession.CheckThread();
            return PyInstances.Self<PyIterator>(self).Next().Pointer;
        }
        catch (Exception e)
        {
            return PyError.Fail(e);
        }
    }
}

sealed class PyIterator<T>(IEnumerator<T> items) : PyIterator
{
    protected override NewRef Next() => items.MoveNext() ? PyConvert<T>.Write(items.Current) : default;

    public override void Dispose() => items.Dispose();
}

/// <summary>Converts enumerators to Python iterators. The other direction is not supported.</summary>
sealed class IteratorConverter<T> : PyConverter<IEnumerator<T>>
{
    public override bool Matches(BorrowedRef value, bool exact) => false;

    public override IEnumerator<T> Read(BorrowedRef value) =>
        throw new NotSupportedException("Python iterators cannot be converted; use a list parameter.");

    public override NewRef Write(IEnumerator<T> value) => PyInstances.ToPython(new PyIterator<T>(value));
}
