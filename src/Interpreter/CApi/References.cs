using System.Runtime.CompilerServices;

namespace Interpreter.CApi;

/// <summary>
/// A borrowed reference to a Python object, such as an argument or the item of a list. It is valid as long as its owner keeps the
/// object. Null if a call has no result or has failed.
/// </summary>
public readonly struct BorrowedRef(nint pointer) : IEquatable<BorrowedRef>
{
    public readonly nint Pointer = pointer;

    public bool IsNull => Pointer == 0;

    /// <summary>Gets this reference, or None if it is null.</summary>
    public BorrowedRef OrNone => IsNull ? Builtins.None : this;

    /// <summary>Creates an owned reference to the same object.</summary>
    public NewRef Own()
    {
        ObjectMemory.AddReference(Pointer);
        return new(Pointer);
    }

    public bool Equals(BorrowedRef other) => Pointer == other.Pointer;

    public override bool Equals(object? other) => other is BorrowedRef reference && Equals(reference);

    public override int GetHashCode() => Pointer.GetHashCode();

    public static bool operator ==(BorrowedRef a, BorrowedRef b) => a.Pointer == b.Pointer;

    public static bool operator !=(BorrowedRef a, BorrowedRef b) => a.Pointer != b.Pointer;
}

/// <summary>
/// An owned reference. The owner must release it exactly once, with <see cref="Dispose"/> (usually through <c>using</c>) or
/// <see cref="Steal"/>, or by returning it to the interpreter. If it is null, the call has failed and an error is pending.
/// </summary>
public readonly ref struct NewRef(nint pointer) : IDisposable
{
    public readonly nint Pointer = pointer;

    public bool IsNull => Pointer == 0;

    public BorrowedRef Borrow() => new(Pointer);

    /// <summary>Passes the reference to a function that takes ownership of it, even if the call fails.</summary>
    public StolenRef Steal() => new(Pointer);

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public void Dispose()
    {
        if (Pointer != 0)
            CPython.Release(Pointer);
    }
}

/// <summary>A reference whose ownership is passed to the called function. Created by <see cref="NewRef.Steal"/>.</summary>
public readonly struct StolenRef
{
    public readonly nint Pointer;

    internal StolenRef(nint pointer) => Pointer = pointer;
}
