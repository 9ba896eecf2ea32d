using System.Runtime.InteropServices;

namespace Interpreter.CApi;

// Structures of the C API. The interpreter keeps pointers to most of them, so they are allocated in native memory that is never
// freed.

/// <summary>A function of a module or a method of a type. A zeroed entry ends a table.</summary>
[StructLayout(LayoutKind.Sequential)]
public unsafe struct MethodDefinition
{
    public byte* Name;
    public nint Function;
    public MethodFlags Flags;
    public byte* Doc;
}

[Flags]
public enum MethodFlags
{
    /// <summary>The function has the parameters (self, tuple).</summary>
    VarArgs = 0x1,

    /// <summary>
    /// The function accepts keyword arguments. With <see cref="VarArgs"/>, it has the parameters (self, tuple, dict), with
    /// <see cref="FastCall"/> (self, items, count, names).
    /// </summary>
    Keywords = 0x2,

    /// <summary>The function has the parameters (self, null).</summary>
    NoArgs = 0x4,

    /// <summary>The function has the parameters (self, argument).</summary>
    OneArg = 0x8,
    Class = 0x10,
    Static = 0x20,

    /// <summary>The function has the parameters (self, items, count).</summary>
    FastCall = 0x80,
}

/// <summary>A property of a type. A zeroed entry ends a table.</summary>
[StructLayout(LayoutKind.Sequential)]
public unsafe struct PropertyDefinition
{
    public byte* Name;

    /// <summary>The getter function with the parameters (self, closure).</summary>
    public nint Get;

    /// <summary>
    /// The setter function with the parameters (self, value, closure), or 0 for a read-only property. The value is null when the
    /// attribute is deleted.
    /// </summary>
    public nint Set;
    public byte* Doc;
    public nint Closure;
}

/// <summary>A field of an instance that the interpreter reads and writes directly.</summary>
[StructLayout(LayoutKind.Sequential)]
public unsafe struct MemberDefinition
{
    public byte* Name;
    public MemberType Type;
    public nint Offset;
    public int Flags;
    public byte* Doc;

    public const int ReadOnly = 1;
}

public enum MemberType
{
    Int = 1,
    Float = 3,
    Double = 4,
    Offset = 19,
}

[StructLayout(LayoutKind.Sequential)]
public unsafe struct ModuleDefinition
{
    public nint References;
    public nint Type;
    public nint Init;
    public nint Index;
    public nint Copy;
    public byte* Name;
    public byte* Doc;

    /// <summary>The size of the module state in bytes, or -1 if the module does not support subinterpreters.</summary>
    public nint StateSize;
    public MethodDefinition* Methods;
    public nint Slots;
    public nint Traverse;
    public nint Clear;
    public nint Free;
}

/// <summary>A slot of a type: its number and function. A zeroed entry ends a table.</summary>
[StructLayout(LayoutKind.Sequential)]
public struct TypeSlot
{
    public int Id;
    public nint Value;
}

[StructLayout(LayoutKind.Sequential)]
public unsafe struct TypeSpec
{
    public byte* Name;
    public int Size;
    public int ItemSize;
    public TypeFlags Flags;
    public TypeSlot* Slots;
}

[Flags]
public enum TypeFlags : uint
{
    Finalize = 1 << 0,
    Immutable = 1 << 8,
    Heap = 1 << 9,
    Subclassable = 1 << 10,
    Collected = 1 << 14,
    Default = 1 << 18,
    IntSubclass = 1 << 24,
    ListSubclass = 1 << 25,
    TupleSubclass = 1 << 26,
    BytesSubclass = 1 << 27,
    StringSubclass = 1 << 28,
    DictSubclass = 1 << 29,
    ExceptionSubclass = 1 << 30,
    TypeSubclass = 1u << 31,
}

/// <summary>The memory of a bytes-like object. It must be released with <see cref="CPython.PyBuffer_Release"/>.</summary>
[StructLayout(LayoutKind.Sequential)]
public unsafe struct BufferView
{
    public byte* Data;
    public nint Owner;
    public nint Length;
    public nint ItemSize;
    public int ReadOnly;
    public int Dimensions;
    public byte* Format;
    public nint* Shape;
    public nint* Strides;
    public nint* SubOffsets;
    public nint Internal;
}
