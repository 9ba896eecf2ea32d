using Interpreter.CApi;

namespace Interpreter.Binding;

/// <summary>What the instances of a type hold behind the interpreter's header of count and type.</summary>
public readonly struct PyStorage
{
    /// <summary>Where an instance's own memory starts.</summary>
    public const int Offset = 16;

    /// <summary>In an instance that holds a C# object: its index, then the list of weak references.</summary>
    internal const int WeakReferences = 24;

    /// <summary>The whole size of an instance in bytes.</summary>
    public int Size { get; private init; }

    /// <summary>Whether instances can take part in reference cycles, so that the cycle collector has to watch them.</summary>
    public bool Collected { get; private init; }

    internal bool HoldsObject { get; private init; }

    internal bool IsInline => Size > 0 && !HoldsObject;

    /// <summary>A C# object.</summary>
    public static PyStorage Object(bool collected) =>
        new()
        {
            Size = 32,
            Collected = collected,
            HoldsObject = true,
        };

    /// <summary>What any type holds: instances of a metaclass are types.</summary>
    public static PyStorage Metaclass => default;

    /// <summary>Plain fields of so many bytes in the Python object itself.</summary>
    public static PyStorage Inline(int bytes, bool collected = false) => new() { Size = Offset + bytes, Collected = collected };

    /// <summary>
    /// Up to 3.8 a type made from a declaration cannot say where its weak references are, so it is written into the type
    /// object, whose layout in those versions is known.
    /// </summary>
    internal unsafe void AllowWeakReferences(nint type)
    {
        const int OffsetInType = 208;
        if (HoldsObject && PythonLibrary.Version.Minor < 9)
            *(nint*)(type + OffsetInType) = WeakReferences;
    }
}
