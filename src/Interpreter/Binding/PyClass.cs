using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using Interpreter.CApi;

namespace Interpreter.Binding;

/// <summary>
/// A Python type that is implemented in C#. The type object is created on first use in each interpreter run; its native tables
/// are created once and reused.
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

    /// <param name="name">The name of the module and type. Like the documentation, it must be constant memory.</param>
    /// <param name="complete">Called after the type was created, for example to add constants.</param>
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

    /// <summary>Gets the type name without the module.</summary>
    public string Name => FullName[(FullName.LastIndexOf('.') + 1)..];

    /// <summary>Gets the type object and creates it if necessary.</summary>
    public BorrowedRef Type
    {
        [MethodImpl(MethodImplOptions.AggressiveInlining)]
        get => new(type != 0 ? type : Create());
    }

    /// <summary>Returns whether a value is an instance of this type or of a subclass.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public bool Accepts(BorrowedRef value)
    {
        BorrowedRef actual = InPlace.Type(value);
        return actual.Pointer == type || CPython.PyType_IsSubtype(actual, Type) != 0;
    }

    /// <summary>Returns the C# object of an argument that must have this type.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public T Read<T>(BorrowedRef value)
        where T : class => Accepts(value) ? PyInstances.Self<T>(value.Pointer) : throw Misfit(value);

    /// <summary>
    /// Creates the error for a value that does not have this type. If the names of both types are equal, the error contains the
    /// module name.
    /// </summary>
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
    /// Creates a subclass with the requested metaclass. PyType_FromSpecWithBases always uses the default metaclass; calling the
    /// metaclass, as a class statement does, creates a type of that kind.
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
