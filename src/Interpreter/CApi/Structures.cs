using System.Runtime.InteropServices;

namespace Interpreter.CApi;

// The records that the interpreter reads, field for field as in its headers. It keeps pointers to most of them, so they
// live in native memory as long as the process.

/// <summary>One function of a module or method of a type. A table ends with an all-zero record.</summary>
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
    /// <summary>(self, tuple)</summary>
    VarArgs = 0x1,

    /// <summary>
    /// With <see cref="VarArgs"/>: (self, tuple, dict). With <see cref="FastCall"/>: (self, items, count, names).
    /// </summary>
    Keywords = 0x2,

    /// <summary>(self, null)</summary>
    NoArgs = 0x4,

    /// <summary>(self, argument)</summary>
    OneArg = 0x8,
    Class = 0x10,
    Static = 0x20,

    /// <summary>(self, items, count)</summary>
    FastCall = 0x80,
}

/// <summary>One property of a type. A table ends with an all-zero record.</summary>
[StructLayout(LayoutKind.Sequential)]
public unsafe struct PropertyDefinition
{
    public byte* Name;

    /// <summary>(self, closure)</summary>
    public nint Get;

    /// <summary>(self, value or null to delete, closure); 0 for a read-only property.</summary>
    public nint Set;
    public byte* Doc;
    public nint Closure;
}

/// <summary>One field of an instance that the interpreter reads and writes by itself.</summary>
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

    /// <summary>-1: the module keeps its state in process-wide variables.</summary>
    public nint StateSize;
    public MethodDefinition* Methods;
    public nint Slots;
    public nint Traverse;
    public nint Clear;
    public nint Free;
}

/// <summary>One special function of a type, by its fixed number. A table ends with an all-zero record.</summary>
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

/// <summary>The memory of a bytes-like object, borrowed until <see cref="CPython.PyBuffer_Release"/>.</summary>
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
