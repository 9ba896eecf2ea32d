using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using Interpreter.CApi;

namespace Interpreter.Binding;

/// <summary>
/// A pool for the memory of a type's instances. Objects such as vectors often live for a single expression; reusing their memory
/// is several times faster than returning it to the interpreter.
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

    /// <summary>Returns a zeroed instance with one reference, which the cycle collector does not track.</summary>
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

    /// <summary>
    /// Stores the memory of an ended instance. Returns false if the pool is full or the instance belongs to a subclass; the
    /// caller must then free it.
    /// </summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public bool TryKeep(nint self)
    {
        if (count == Most || InPlace.Type(new(self)).Pointer != type)
            return false;
        kept[count++] = self;
        CPython.Release(type);
        return true;
    }

    /// <summary>Clears the pool after the interpreter has stopped and its memory is gone.</summary>
    public void Close()
    {
        count = 0;
        type = 0;
    }
}
