using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using Interpreter.CApi;

namespace Interpreter.Binding;

/// <summary>
/// A pool for the memory of a type's instances. Objects such as vectors often live for a single expression; reusing their memory
/// is several times faster than returning it to the interpreter.
/// </summary>
sealed unsafe class InstancePool(int size)
{
    const int Capacity = 64;

    nint* instances;
    int count;
    nint type;

    public void Initialize(nint type)
    {
        this.type = type;
        if (instances == null)
            instances = (nint*)NativeMemory.Alloc(Capacity, (nuint)sizeof(nint));
    }

    /// <summary>
    /// Takes an instance with zeroed data and one reference from the pool. Returns false if the pool is empty. The cycle
    /// collector does not track the instance.
    /// </summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public bool TryRent(out nint self)
    {
        if (count == 0)
        {
            self = 0;
            return false;
        }
        self = instances[--count];
        *(nint*)self = 1;
        ObjectMemory.AddReference(type);
        new Span<byte>((void*)(self + PyLayout.Offset), size - PyLayout.Offset).Clear();
        return true;
    }

    /// <summary>
    /// Stores the memory of a deallocated instance. Returns false if the pool is full or the instance belongs to a subclass; the
    /// caller must then free the memory.
    /// </summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public bool TryReturn(nint self)
    {
        if (count == Capacity || ObjectMemory.Type(new(self)).Pointer != type)
            return false;
        instances[count++] = self;
        CPython.Release(type);
        return true;
    }

    /// <summary>Clears the pool after the interpreter has stopped and its memory is gone.</summary>
    public void Clear()
    {
        count = 0;
        type = 0;
    }
}
