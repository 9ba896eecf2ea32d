using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using Interpreter.CApi;

namespace Interpreter.Binding;

/// <summary>
/// A Python type written in C#. The type object is made on first need in each interpreter run, which may be before any script
/// imports its module; the tables it is made from are filled once and stay.
/// </summary>
public sealed unsafe class PyClass
{
    readonly byte* name;
    readonly byte* doc;
    readonly PyClass? parent;
    readonly PyStorage storage;
    readonly Action<BorrowedRef>? complete;
    readonly PyClass? metaclass;
    PyMembers? members;
    TypeSpec* spec;
    nint type;

    /// <param name="name">Module and type name; constant memory, like the doc.</param>
    /// <param name="complete">Adds what needs the type itself, such as constants.</param>
    public PyClass(
        ReadOnlySpan<byte> name,
        ReadOnlySpan<byte> doc,
        PyClass? parent,
        PyStorage storage,
        PyMembers members,
        Action<BorrowedRef>? complete = null,
        PyClass? metaclass = null
    )
    {
        this.name = PyMembers.Constant(name);
        this.doc = PyMembers.Constant(doc);
        (this.parent, this.storage, this.members) = (parent, storage, members);
        (this.complete, this.metaclass) = (complete, metaclass);
        Spares = new(storage.Size);
    }

    public string FullName => Marshal.PtrToStringUTF8((nint)name)!;

    internal PySpares Spares { get; }

    internal bool IsCollected => storage.Collected;

    /// <summary>The name without its module.</summary>
    public string Name => FullName[(FullName.LastIndexOf('.') + 1)..];

    /// <summary>The type object.</summary>
    public BorrowedRef Type
    {
        [MethodImpl(MethodImplOptions.AggressiveInlining)]
        get => new(type != 0 ? type : Create());
    }

    /// <summary>Whether a value is of this type or one derived from it.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public bool Accepts(BorrowedRef value)
    {
        BorrowedRef actual = InPlace.Type(value);
        return actual.Pointer == type || CPython.PyType_IsSubtype(actual, Type) != 0;
    }

    /// <summary>The C# object that an argument of this type holds.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public T Read<T>(BorrowedRef value)
        where T : class => Accepts(value) ? PyInstances.Self<T>(value.Pointer) : throw Misfit(value);

    /// <summary>The error for a value that is not of this type, though its own type may have the same name.</summary>
    internal PyMisfit Misfit(BorrowedRef value) => new(value, TypeNames.Of(value) == Name ? FullName : Name, needsObject: true);

    [MethodImpl(MethodImplOptions.NoInlining)]
    nint Create()
    {
        if (InterpreterRun.Number == 0)
            throw new InvalidOperationException($"The type {FullName} needs a running interpreter.");
        if (members is not null)
            spec = members.ToSpec(name, doc, storage, hasParent: parent is not null);
        members = null;
        BorrowedRef parentType = parent?.Type ?? (storage.Size == 0 ? Known.Type : Known.Object);
        using NewRef parents = PyError.Check(CPython.PyTuple_New(1));
        CPython.PyTuple_SetItem(parents.Borrow(), 0, parentType.Own().Steal());
        NewRef made = PyError.Check(CPython.PyType_FromSpecWithBases(spec, parents.Borrow()));
        storage.AllowWeakReferences(made.Pointer);
        type = metaclass is null ? made.Pointer : Derive(made, metaclass.Type).Pointer;
        if (storage.IsInline)
            Spares.Open(type);
        InterpreterRun.Ended += Forget;
        complete?.Invoke(new(type));
        return type;
    }

    /// <summary>
    /// A type made from a declaration is always of the plain kind. Calling the metaclass, as a script's class statement does,
    /// makes a type of the wanted kind on top of it.
    /// </summary>
    NewRef Derive(NewRef plain, BorrowedRef kind)
    {
        using (plain)
        {
            using NewRef module = ToPython.Value(FullName[..FullName.LastIndexOf('.')]);
            using NewRef names = PyError.Check(CPython.PyDict_New());
            using NewRef noSlots = PyError.Check(CPython.PyTuple_New(0));
            fixed (
                byte* slotsKey = "__slots__"u8,
                    moduleKey = "__module__"u8
            )
            {
                PyError.Check(CPython.PyDict_SetItemString(names.Borrow(), slotsKey, noSlots.Borrow()));
                PyError.Check(CPython.PyDict_SetItemString(names.Borrow(), moduleKey, module.Borrow()));
            }
            NewRef parents = PyError.Check(CPython.PyTuple_New(1));
            CPython.PyTuple_SetItem(parents.Borrow(), 0, plain.Borrow().Own().Steal());
            return PyCall.Function(kind, [Name, PyValue.Of(parents), names.Borrow()]);
        }
    }

    void Forget()
    {
        InterpreterRun.Ended -= Forget;
        Spares.Close();
        type = 0;
    }
}
