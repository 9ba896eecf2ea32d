using System.Runtime.CompilerServices;

namespace Interpreter.CApi;

/// <summary>
/// An interpreter object that somebody else keeps alive: an argument, an item of a list, <c>self</c>. Valid as long as
/// its owner holds it. Null where a call answers "nothing" or has failed.
/// </summary>
public readonly struct BorrowedRef(nint pointer) : IEquatable<BorrowedRef>
{
    public readonly nint Pointer = pointer;

    public bool IsNull => Pointer == 0;

    /// <summary>The object, or None for a null reference.</summary>
    public BorrowedRef OrNone => IsNull ? Known.None : this;

    /// <summary>One more reference to the same object, for whoever wants to keep it.</summary>
    public NewRef Own()
    {
        InPlace.AddReference(Pointer);
        return new(Pointer);
    }

    public bool Equals(BorrowedRef other) => Pointer == other.Pointer;

    public override bool Equals(object? other) => other is BorrowedRef reference && Equals(reference);

    public override int GetHashCode() => Pointer.GetHashCode();

    public static bool operator ==(BorrowedRef a, BorrowedRef b) => a.Pointer == b.Pointer;

    public static bool operator !=(BorrowedRef a, BorrowedRef b) => a.Pointer != b.Pointer;
}

/// <summary>
/// A reference that the holder answers for: it ends in exactly one of <see cref="Dispose"/> (usually by <c>using</c>),
/// <see cref="Steal"/>, or the return value of a function that the interpreter called. Null when the call failed; the
/// interpreter then holds the error.
/// </summary>
public readonly ref struct NewRef(nint pointer) : IDisposable
{
    public readonly nint Pointer = pointer;

    public bool IsNull => Pointer == 0;

    public BorrowedRef Borrow() => new(Pointer);

    /// <summary>Hands the reference to a call that takes it over, whether that call succeeds or not.</summary>
    public StolenRef Steal() => new(Pointer);

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public void Dispose()
    {
        if (Pointer != 0)
            CPython.Release(Pointer);
    }
}

/// <summary>A reference that the called function takes over. Only <see cref="NewRef.Steal"/> makes one.</summary>
public readonly struct StolenRef
{
    public readonly nint Pointer;

    internal StolenRef(nint pointer) => Pointer = pointer;
}
