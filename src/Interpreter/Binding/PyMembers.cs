using System.Buffers.Text;
using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using Interpreter.CApi;

namespace Interpreter.Binding;

/// <summary>
/// The functions, properties and special functions of a type or module, on their way into the native tables that the
/// interpreter keeps pointers to. Names and docs are constants (<c>"name"u8</c>), which never move.
/// </summary>
public sealed unsafe class PyMembers
{
    readonly List<MethodDefinition> methods = [];
    readonly List<PropertyDefinition> properties = [];
    readonly List<TypeSlot> slots = [];

    /// <summary>
    /// Reads the form in which the binding generator lists members. One text and one array for a whole type matter at the
    /// start, when hundreds of types are made and each line of code that runs once has to be compiled first.
    /// </summary>
    /// <param name="names">
    /// For each member a letter, its name, a zero, its doc, a zero. f is a function with arguments, a one that takes no names of
    /// arguments, n one without any; F, A and N are static ones. p is a property, r a read-only one, s a special function named
    /// by its number in <see cref="SlotId"/>.
    /// </param>
    /// <param name="functions">Their functions in this order; a property has a getter and a setter.</param>
    public static PyMembers Of(ReadOnlySpan<byte> names, ReadOnlySpan<nint> functions) => new PyMembers().Add(names, functions);

    /// <summary>Adds more in the same form. Of two members with one name the first counts.</summary>
    public PyMembers Add(ReadOnlySpan<byte> names, ReadOnlySpan<nint> functions)
    {
        int next = 0;
        while (!names.IsEmpty)
        {
            byte kind = names[0];
            ReadOnlySpan<byte> name = Cut(ref names, 1);
            ReadOnlySpan<byte> doc = Cut(ref names, 0);
            nint function = functions[next++];
            if (kind == 's')
                slots.Add(new() { Id = Number(name), Value = function });
            else if (kind is (byte)'p' or (byte)'r')
                properties.Add(
                    new()
                    {
                        Name = Constant(name),
                        Get = function,
                        Set = kind == 'p' ? functions[next++] : 0,
                        Doc = Constant(doc),
                    }
                );
            else
                methods.Add(Define(name, function, Flags(kind), doc));
        }
        return this;
    }

    /// <summary>The text from the given place to the next zero, which the rest is then behind.</summary>
    static ReadOnlySpan<byte> Cut(ref ReadOnlySpan<byte> names, int start)
    {
        int end = names.IndexOf((byte)0);
        ReadOnlySpan<byte> text = names[start..end];
        names = names[(end + 1)..];
        return text;
    }

    static int Number(ReadOnlySpan<byte> digits) => Utf8Parser.TryParse(digits, out int number, out _) ? number : 0;

    static MethodFlags Flags(byte kind) =>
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
    /// A special function by its number in <see cref="SlotId"/>, of the shape that the interpreter expects there.
    /// </summary>
    public PyMembers Slot(int id, void* function)
    {
        slots.Add(new() { Id = id, Value = (nint)function });
        return this;
    }

    public PyMembers Property(ReadOnlySpan<byte> name, delegate* unmanaged[Cdecl]<nint, nint, nint> get)
    {
        properties.Add(new() { Name = Constant(name), Get = (nint)get });
        return this;
    }

    /// <summary>A function that takes items, their count and the names of those given by keyword.</summary>
    public static MethodDefinition Define(
        ReadOnlySpan<byte> name,
        delegate* unmanaged[Cdecl]<nint, BorrowedRef*, nint, BorrowedRef, nint> function,
        ReadOnlySpan<byte> doc = default
    ) => Define(name, (nint)function, MethodFlags.FastCall | MethodFlags.Keywords, doc);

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
        if (storage.Size > 0)
            AddCreation();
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

    /// <summary>
    /// A type with an <c>__init__</c> can be made by scripts. One whose own <c>__new__</c> does all needs none; it then accepts
    /// anything. Instances of the others come from C# only.
    /// </summary>
    void AddCreation()
    {
        bool hasNew = slots.Any(slot => slot.Id == SlotId.New),
            hasInit = slots.Any(slot => slot.Id == SlotId.Init);
        if (!hasNew)
            Slot(SlotId.New, hasInit ? (void*)PythonLibrary.Data("PyType_GenericNew") : PyInstances.RefuseNew);
        else if (!hasInit)
            Slot(SlotId.Init, PyInstances.AcceptInit);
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
