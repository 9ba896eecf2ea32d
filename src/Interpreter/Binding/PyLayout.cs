using Interpreter.CApi;

namespace Interpreter.Binding;

/// <summary>The memory layout of a type's instances behind the interpreter's object header.</summary>
public readonly struct PyLayout
{
    /// <summary>The offset of the instance data in bytes.</summary>
    public const int Offset = 16;

    /// <summary>
    /// The offset of the weak reference list. In instances that wrap a C# object, it follows the object's index.
    /// </summary>
    internal const int WeakReferencesOffset = 24;

    /// <summary>Gets the total size of an instance in bytes.</summary>
    public int Size { get; private init; }

    /// <summary>Gets whether instances can be part of reference cycles and must be tracked by the cycle collector.</summary>
    public bool IsTracked { get; private init; }

    internal bool WrapsObject { get; private init; }

    internal bool IsInline => Size > 0 && !WrapsObject;

    /// <summary>Returns the layout for instances that wrap a C# object.</summary>
    public static PyLayout Object(bool collected) =>
        new()
        {
            Size = 32,
            IsTracked = collected,
            WrapsObject = true,
        };

    /// <summary>Gets the layout for metaclasses, whose instances are types.</summary>
    public static PyLayout Metaclass => default;

    /// <summary>Returns the layout for instances that store their data themselves instead of wrapping a C# object.</summary>
    public static PyLayout Inline(int byteCount, bool collected = false) =>
        new() { Size = Offset + byteCount, IsTracked = collected };

    /// <summary>
    /// Enables weak references to the instances of a type in Python 3.8 and earlier. There, a type specification cannot contain
    /// the offset of the reference list, so the offset is written directly into the type object.
    /// </summary>
    internal unsafe void EnableWeakReferences(nint type)
    {
        const int TypeFieldOffset = 208;
        if (WrapsObject && PythonLibrary.Version.Minor < 9)
            *(nint*)(type + TypeFieldOffset) = WeakReferencesOffset;
    }
}
