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
    readonly PyClass? baseClass;
    readonly PyLayout layout;
    readonly Action<BorrowedRef>? onCreated;
    readonly PyClass? metaclass;
    PyMembers? members;
    TypeSpec* spec;
    nint type;

    /// <param name="name">
    /// The full name with the module, such as "greeter.Door". Like the documentation, it must be constant memory.
    /// </param>
    /// <param name="onCreated">Called after the type was created, for example to add constants.</param>
    public PyClass(
        ReadOnlySpan<byte> name,
        ReadOnlySpan<byte> doc,
        PyClass? baseClass,
        PyLayout layout,
        PyMembers members,
        Action<BorrowedRef>? onCreated = null,
        PyClass? metaclass = null
    )
    {
        this.name = PyMembers.GetPointer(name);
        this.doc = PyMembers.GetPointer(doc);
        (this.baseClass, this.layout, this.members) = (baseClass, layout, members);
        (this.onCreated, this.metaclass) = (onCreated, metaclass);
        Pool = new(layout.Size);
    }

    public string FullName => Marshal.PtrToStringUTF8((nint)name)!;

    internal InstancePool Pool { get; }

    internal bool IsTracked => layout.IsTracked;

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
        BorrowedRef valueType = ObjectMemory.Type(value);
        return valueType.Pointer == type || CPython.PyType_IsSubtype(valueType, Type) != 0;
    }

    /// <summary>Returns the C# object of an argument that must have this type.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public T Read<T>(BorrowedRef value)
        where T : class => Accepts(value) ? PyInstances.Self<T>(value.Pointer) : throw CreateMismatch(value);

    /// <summary>
    /// Creates the error for a value that does not have this type. If the names of both types are equal, the error contains the
    /// module name.
    /// </summary>
    internal PyTypeMismatchException CreateMismatch(BorrowedRef value) =>
        new(value, TypeNames.Of(value) == Name ? FullName : Name, needsObject: true);

    [MethodImpl(MethodImplOptions.NoInlining)]
    nint Create()
    {
        if (InterpreterSession.CurrentId == 0)
            throw new InvalidOperationException($"The type {FullName} needs a running interpreter.");
        if (members is not null)
            spec = members.CreateSpec(name, doc, layout, hasBaseClass: baseClass is not null);
        members = null;
        BorrowedRef baseType = baseClass?.Type ?? (layout.Size == 0 ? Builtins.Type : Builtins.Object);
        using NewRef baseTypes = PyError.Check(CPython.PyTuple_New(1));
        CPython.PyTuple_SetItem(baseTypes.Borrow(), 0, baseType.Own().Steal());
        NewRef created = PyError.Check(CPython.PyType_FromSpecWithBases(spec, baseTypes.Borrow()));
        layout.EnableWeakReferences(created.Pointer);
        type = metaclass is null ? created.Pointer : DeriveWithMetaclass(created, metaclass.Type).Pointer;
        if (layout.IsInline)
            Pool.Initialize(type);
        InterpreterSession.Ended += Reset;
        onCreated?.Invoke(new(type));
        return type;
    }

    /// <summary>
    /// Creates a subclass with the requested metaclass by calling the metaclass, as a class statement does.
    /// PyType_FromSpecWithBases always uses the default metaclass.
    /// </summary>
    NewRef DeriveWithMetaclass(NewRef baseType, BorrowedRef metatype)
    {
        using (baseType)
        {
            using NewRef module = ToPython.Value(FullName[..FullName.LastIndexOf('.')]);
            using NewRef attributes = PyError.Check(CPython.PyDict_New());
            using NewRef noSlots = PyError.Check(CPython.PyTuple_New(0));
            fixed (
                byte* slotsKey = "__slots__"u8,
                    moduleKey = "__module__"u8
            )
            {
                PyError.Check(CPython.PyDict_SetItemString(attributes.Borrow(), slotsKey, noSlots.Borrow()));
                PyError.Check(CPython.PyDict_SetItemString(attributes.Borrow(), moduleKey, module.Borrow()));
            }
            NewRef baseTypes = PyError.Check(CPython.PyTuple_New(1));
            CPython.PyTuple_SetItem(baseTypes.Borrow(), 0, baseType.Borrow().Own().Steal());
            return PyCall.Call(metatype, [Name, PyValue.Of(baseTypes), attributes.Borrow()]);
        }
    }

    void Reset()
    {
        InterpreterSession.Ended -= Reset;
        Pool.Clear();
        type = 0;
    }
}
