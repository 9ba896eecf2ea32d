using System.Buffers.Text;
using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using Interpreter.CApi;

namespace Interpreter.Binding;

/// <summary>
/// Collects the methods, properties and slots of a type or module and writes them to native tables for the interpreter. Names and
/// documentation must be constant memory (<c>"name"u8</c>).
/// </summary>
public sealed unsafe class PyMembers
{
    readonly List<MethodDefinition> methods = [];
    readonly List<PropertyDefinition> properties = [];
    readonly List<TypeSlot> slots = [];

    /// <summary>
    /// Reads the compact member list that the binding generator writes. One text and one array per type keep the start fast:
    /// hundreds of types are created, and each additional line of code would have to be compiled first.
    /// </summary>
    /// <param name="names">
    /// For each member: a letter, its name, a zero byte, its documentation, a zero byte. Letters: f = function with arguments, a
    /// = positional arguments only, n = no arguments; F, A, N = the same as static methods; p = property, r = read-only property,
    /// s = slot, whose name is its number in <see cref="SlotId"/>.
    /// </param>
    /// <param name="functions">
    /// The native functions in the same order. A property has a getter and, unless it is read-only, a setter.
    /// </param>
    public static PyMembers Of(ReadOnlySpan<byte> names, ReadOnlySpan<nint> functions) => new PyMembers().Add(names, functions);

    /// <summary>
    /// Adds the members of a compact list, which has the format of <see cref="Of"/>. If a name occurs twice, the first member is
    /// used.
    /// </summary>
    public PyMembers Add(ReadOnlySpan<byte> names, ReadOnlySpan<nint> functions)
    {
        int next = 0;
        while (!names.IsEmpty)
        {
            byte kind = names[0];
            ReadOnlySpan<byte> name = ReadText(ref names, 1);
            ReadOnlySpan<byte> doc = ReadText(ref names, 0);
            nint function = functions[next++];
            if (kind == 's')
                slots.Add(new() { Id = ParseNumber(name), Value = function });
            else if (kind is (byte)'p' or (byte)'r')
                properties.Add(
                    new()
                    {
                        Name = GetPointer(name),
                        Get = function,
                        Set = kind == 'p' ? functions[next++] : 0,
                        Doc = GetPointer(doc),
                    }
                );
            else
                methods.Add(Define(name, function, GetFlags(kind), doc));
        }
        return this;
    }

    /// <summary>Returns the text from a start index to the next zero byte, and advances the list beyond that byte.</summary>
    static ReadOnlySpan<byte> ReadText(ref ReadOnlySpan<byte> names, int start)
    {
        int end = names.IndexOf((byte)0);
        ReadOnlySpan<byte> text = names[start..end];
        names = names[(end + 1)..];
        return text;
    }

    static int ParseNumber(ReadOnlySpan<byte> digits) => Utf8Parser.TryParse(digits, out int number, out _) ? number : 0;

    static MethodFlags GetFlags(byte kind) =>
        kind switch
        {
            (byte)'f' => MethodFlags.FastCall | MethodFlags.Keywords,
            (byte)'F' => MethodFlags.FastCall | MethodFlags.Keywords | MethodFlags.Static,
            (byte)'a' => MethodFlags.FastCall,
            (byte)'A' => MethodFlags.FastCall | MethodFlags.Static,
            (byte)'n' => MethodFlags.NoArgs,
            _ => MethodFlags.NoArgs | MethodFlags.Static,
        };

    /// <summary>
    /// Adds a slot function by its number in <see cref="SlotId"/>. The function must have the signature that the C API defines
    /// for the slot.
    /// </summary>
    public PyMembers Slot(int id, void* function)
    {
        slots.Add(new() { Id = id, Value = (nint)function });
        return this;
    }

    public PyMembers Property(ReadOnlySpan<byte> name, delegate* unmanaged[Cdecl]<nint, nint, nint> get)
    {
        properties.Add(new() { Name = GetPointer(name), Get = (nint)get });
        return this;
    }

    /// <summary>Defines a function with arguments and keywords (vectorcall).</summary>
    public static MethodDefinition Define(
        ReadOnlySpan<byte> name,
        delegate* unmanaged[Cdecl]<nint, BorrowedRef*, nint, BorrowedRef, nint> function,
        ReadOnlySpan<byte> doc = default
    ) => Define(name, (nint)function, MethodFlags.FastCall | MethodFlags.Keywords, doc);

    /// <summary>Defines a function without arguments.</summary>
    public static MethodDefinition Define(
        ReadOnlySpan<byte> name,
        delegate* unmanaged[Cdecl]<nint, nint, nint> function,
        ReadOnlySpan<byte> doc = default
    ) => Define(name, (nint)function, MethodFlags.NoArgs, doc);

    static MethodDefinition Define(ReadOnlySpan<byte> name, nint function, MethodFlags flags, ReadOnlySpan<byte> doc) =>
        new()
        {
            Name = GetPointer(name),
            Function = function,
            Flags = flags,
            Doc = GetPointer(doc),
        };

    internal static byte* GetPointer(ReadOnlySpan<byte> text) =>
        text.IsEmpty ? null : (byte*)Unsafe.AsPointer(ref MemoryMarshal.GetReference(text));

    internal MethodDefinition* Methods => CopyToNative(methods);

    internal TypeSpec* CreateSpec(byte* name, byte* doc, PyLayout layout, bool hasBaseClass)
    {
        if (methods.Count > 0)
            Slot(SlotId.Methods, CopyToNative(methods));
        if (properties.Count > 0)
            Slot(SlotId.Properties, CopyToNative(properties));
        if (doc != null)
            Slot(SlotId.Doc, doc);
        if (layout.WrapsObject)
            PyInstances.AddSlots(this, layout.IsTracked, hasBaseClass);
        if (layout.Size > 0)
            AddCreationSlots();
        TypeSpec* spec = CopyToNative([default(TypeSpec)]);
        *spec = new()
        {
            Name = name,
            Size = layout.Size,
            Flags = TypeFlags.Default | TypeFlags.Subclassable | (layout.IsTracked ? TypeFlags.Collected : 0),
            Slots = CopyToNative(slots),
        };
        return spec;
    }

    /// <summary>
    /// Adds the functions that create instances. Scripts can create instances of types with <c>__init__</c> or <c>__new__</c>;
    /// instances of other types are only created by C#.
    /// </summary>
    void AddCreationSlots()
    {
        bool hasNew = slots.Any(slot => slot.Id == SlotId.New),
            hasInit = slots.Any(slot => slot.Id == SlotId.Init);
        if (!hasNew)
            Slot(SlotId.New, hasInit ? (void*)PythonLibrary.GetData("PyType_GenericNew") : PyInstances.RejectNew);
        else if (!hasInit)
            Slot(SlotId.Init, PyInstances.IgnoreInit);
    }

    /// <summary>Copies records and an empty terminating record to native memory that is never freed.</summary>
    internal static T* CopyToNative<T>(List<T> records)
        where T : unmanaged
    {
        var table = (T*)NativeMemory.AllocZeroed((nuint)records.Count + 1, (nuint)sizeof(T));
        CollectionsMarshal.AsSpan(records).CopyTo(new(table, records.Count));
        return table;
    }
}
