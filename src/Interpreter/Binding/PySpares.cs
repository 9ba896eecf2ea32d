using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using Interpreter.CApi;

namespace Interpreter.Binding;

/// <summary>
/// The memory of a type's last ended instances, for the next ones. Vectors and the like live for one expression, thousands of
/// times a frame; handing their memory on is several times cheaper than returning it to the interpreter, which does the same
/// with its floats.
/// </summary>
sealed unsafe class PySpares(int size)
{
    const int Most = 64;

    nint* kept;
    int count;
    nint type;

    public void Open(nint type)
    {
        this.type = type;
        if (kept == null)
            kept = (nint*)NativeMemory.Alloc(Most, (nuint)sizeof(nint));
    }

    /// <summary>An instance with one reference, all zeros, that the cycle collector does not track.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public bool TryTake(out nint self)
    {
        if (count == 0)
        {
            self = 0;
            return false;
        }
        self = kept[--count];
        *(nint*)self = 1;
        InPlace.AddReference(type);
        new Span<byte>((void*)(self + PyStorage.Offset), size - PyStorage.Offset).Clear();
        return true;
    }

    /// <summary>Keeps an ended instance of exactly this type; false when the interpreter has to free it.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public bool TryKeep(nint self)
    {
        if (count == Most || InPlace.Type(new(self)).Pointer != type)
            return false;
        kept[count++] = self;
        CPython.Release(type);
        return true;
    }

    /// <summary>The interpreter is gone, and with it the memory.</summary>
    public void Close()
    {
        count = 0;
        type = 0;
    }
}
