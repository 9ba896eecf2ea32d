using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using Interpreter.CApi;

namespace Interpreter.Binding;

/// <summary>
/// Collects the functions, properties and special functions of a type or module, and lays them out as the native tables that
/// the interpreter keeps pointers to. Names and docs are constants (<c>"name"u8</c>), which never move.
/// </summary>
public sealed unsafe class PyMembers
{
    readonly List<MethodDefinition> methods = [];
    readonly List<PropertyDefinition> properties = [];
    readonly List<TypeSlot> slots = [];

    public void Function(MethodDefinition function, bool isStatic = false)
    {
        if (isStatic)
            function.Flags |= MethodFlags.Static;
        methods.Add(function);
    }

    /// <summary>A function that takes items, their count and the names of those given by keyword.</summary>
    public static MethodDefinition Define(
        ReadOnlySpan<byte> name,
        delegate* unmanaged[Cdecl]<nint, BorrowedRef*, nint, BorrowedRef, nint> function,
        ReadOnlySpan<byte> doc = default
    ) => Define(name, (nint)function, MethodFlags.FastCall | MethodFlags.Keywords, doc);

    /// <summary>A function that takes items and their count; the interpreter refuses keywords.</summary>
    public static MethodDefinition Define(
        ReadOnlySpan<byte> name,
        delegate* unmanaged[Cdecl]<nint, BorrowedRef*, nint, nint> function
    ) => Define(name, (nint)function, MethodFlags.FastCall, default);

    /// <summary>A function without arguments.</summary>
    public static MethodDefinition Define(
        ReadOnlySpan<byte> name,
        delegate* unmanaged[Cdecl]<nint, nint, nint> function,
        ReadOnlySpan<byte> doc = default
    ) => Define(name, (nint)function, MethodFlags.NoArgs, doc);

    static MethodDefinition Define(ReadOnlySpan<byte> name, nint function, MethodFlags flags, ReadOnlySpan<byte> doc) =>
        new()
        {
            Name = Constant(name),
            Function = function,
            Flags = flags,
            Doc = Constant(doc),
        };

    /// <summary>A property; without a setter it is read-only. Getter and setter receive the closure.</summary>
    public void Property(
        ReadOnlySpan<byte> name,
        delegate* unmanaged[Cdecl]<nint, nint, nint> get,
        delegate* unmanaged[Cdecl]<nint, nint, nint, int> set = null,
        ReadOnlySpan<byte> doc = default,
        nint closure = 0
    ) =>
        properties.Add(
            new()
            {
                Name = Constant(name),
                Get = (nint)get,
                Set = (nint)set,
                Doc = Constant(doc),
                Closure = closure,
            }
        );

    /// <summary>The same from a table; the name ends with a zero and never moves.</summary>
    public void Property(byte* name, nint get, nint set) =>
        properties.Add(
            new()
            {
                Name = name,
                Get = get,
                Set = set,
            }
        );

    /// <summary>A special function by its number in <see cref="SlotId"/>, of the shape that the interpreter expects there.</summary>
    public void Slot(int id, void* function) => slots.Add(new() { Id = id, Value = (nint)function });

    /// <summary>Whether scripts can make instances, whose <c>__init__</c> then gives them their C# object.</summary>
    public void Creation(bool possible)
    {
        if (possible)
            Slot(SlotId.New, (void*)PythonLibrary.Data("PyType_GenericNew"));
        else
            Slot(SlotId.New, PyInstances.RefuseNew);
    }

    /// <summary>Instances that have their C# object from the start; their <c>__init__</c> accepts anything.</summary>
    /// <param name="create">A function (type, arguments, keywords) that answers with a new instance.</param>
    public void Creation(delegate* unmanaged[Cdecl]<nint, nint, nint, nint> create)
    {
        Slot(SlotId.New, create);
        Slot(SlotId.Init, PyInstances.AcceptInit);
    }

    internal static byte* Constant(ReadOnlySpan<byte> text) =>
        text.IsEmpty ? null : (byte*)Unsafe.AsPointer(ref MemoryMarshal.GetReference(text));

    internal MethodDefinition* Methods => Table(methods);

    internal TypeSpec* ToSpec(byte* name, byte* doc, PyStorage storage, bool hasParent)
    {
        if (methods.Count > 0)
            Slot(SlotId.Methods, Table(methods));
        if (properties.Count > 0)
            Slot(SlotId.Properties, Table(properties));
        if (doc != null)
            Slot(SlotId.Doc, doc);
        if (storage.HoldsObject)
            PyInstances.AddSlots(this, storage.Collected, hasParent);
        TypeSpec* spec = Table([default(TypeSpec)]);
        *spec = new()
        {
            Name = name,
            Size = storage.Size,
            Flags = TypeFlags.Default | TypeFlags.Subclassable | (storage.Collected ? TypeFlags.Collected : 0),
            Slots = Table(slots),
        };
        return spec;
    }

    /// <summary>The records and a closing empty one, in native memory that is never freed.</summary>
    internal static T* Table<T>(List<T> records)
        where T : unmanaged
    {
        var table = (T*)NativeMemory.AllocZeroed((nuint)records.Count + 1, (nuint)sizeof(T));
        CollectionsMarshal.AsSpan(records).CopyTo(new(table, records.Count));
        return table;
    }
}
