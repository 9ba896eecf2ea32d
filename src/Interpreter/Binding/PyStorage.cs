using Interpreter.CApi;

namespace Interpreter.Binding;

/// <summary>The memory layout of a type's instances behind the interpreter's object header.</summary>
public readonly struct PyStorage
{
    /// <summary>The offset of the instance data in bytes.</summary>
    public const int Offset = 16;

    /// <summary>
    /// The offset of the weak reference list. In instances that wrap a C# object, it follows the object's index.
    /// </summary>
    internal const int WeakReferences = 24;

    /// <summary>Gets the total size of an instance in bytes.</summary>
    public int Size { get; private init; }

    /// <summary>Gets whether instances can be part of reference cycles and must be tracked by the cycle collector.</summary>
    public bool Collected { get; private init; }

    internal bool HoldsObject { get; private init; }

    internal bool IsInline => Size > 0 && !HoldsObject;

    /// <summary>Returns the layout for instances that wrap a C# object.</summary>
    public static PyStorage Object(bool collected) =>
        new()
        {
            Size = 32,
            Collected = collected,
            HoldsObject = true,
        };

    /// <summary>Returns the layout for metaclasses, whose instances are types.</summary>
    public static PyStorage Metaclass => default;

    /// <summary>Returns the layout for instances that contain a number of bytes themselves.</summary>
    public static PyStorage Inline(int bytes, bool collected = false) => new() { Size = Offset + bytes, Collected = collected };

    /// <summary>
    /// Enables weak references. Until Python 3.8, a type specification cannot contain their offset, so it is written directly
    /// into the type object.
    /// </summary>
    internal unsafe void AllowWeakReferences(nint type)
    {
        const int OffsetInType = 208;
        if (HoldsObject && PythonLibrary.Version.Minor < 9)
            *(nint*)(type + OffsetInType) = WeakReferences;
    }
}
