using Interpreter.Binding;
using Interpreter.CApi;

namespace Modules.XField;

/// <summary>
/// The type of fields that contain containers. Scripts specify the class of the containers, and optionally a function that
/// selects a subclass for each value.
/// </summary>
class ContainerType : FieldType
{
    readonly string field;
    readonly PyObject type;
    readonly PyFunction<PyObject>? choose;

    /// <param name="field">The name of the field's class in error messages.</param>
    /// <param name="type">The class of the containers. It must be derived from one of <paramref name="bases"/>.</param>
    /// <param name="misfit">The error message for all other classes.</param>
    public ContainerType(
        string field,
        BorrowedRef type,
        BorrowedRef choose,
        string misfit,
        params ReadOnlySpan<BorrowedRef> bases
    )
    {
        this.field = field;
        if (!IsSubclass(type, bases))
            throw PyError.TypeError(misfit);
        if (choose.OrNone != Known.None)
            this.choose = Kinds.IsCallable(choose)
                ? PyConvert<PyFunction<PyObject>>.Read(choose)
                : throw PyError.TypeError("field dynamic_cls_getter must be a callable object");
        this.type = new(type);
    }

    public override string Name => Names.OfType(type.Ref);

    public override bool IsContainer => true;

    /// <summary>Gets whether a function selects the class for each value.</summary>
    public bool IsChosen => choose is not null;

    public override bool Accepts(BorrowedRef value) => CPython.PyType_IsSubtype(InPlace.Type(value), type.Ref) != 0;

    /// <summary>
    /// Creates an empty container. The class is selected for the data, or is the default class if there is none.
    /// </summary>
    public virtual NewRef New(BorrowedRef data)
    {
        using PyObject? chosen = data.IsNull ? null : Choose(data);
        return PyError.Check(CPython.PyObject_CallObject(chosen is null ? type.Ref : chosen.Ref, default));
    }

    /// <summary>Returns the object that the field stores when a script assigns a container to it.</summary>
    public virtual NewRef Keep(BorrowedRef value) => value.Own();

    PyObject? Choose(BorrowedRef data)
    {
        PyObject? chosen = choose?.Call(data);
        if (chosen is null || IsSubclass(chosen.Ref, [type.Ref]))
            return chosen;
        using (chosen)
            throw PyError.TypeError(
                $"{field} dynamic_cls_getter return object's class must be subtype of field default "
                    + $"cls({Name}), give({(IsType(chosen.Ref) ? Names.OfType(chosen.Ref) : Names.TypeOf(chosen.Ref))})"
            );
    }

    static bool IsType(BorrowedRef value) => Kinds.Is(value, TypeFlags.TypeSubclass);

    static bool IsSubclass(BorrowedRef type, ReadOnlySpan<BorrowedRef> bases)
    {
        if (type.IsNull || !IsType(type))
            return false;
        foreach (BorrowedRef parent in bases)
            if (CPython.PyType_IsSubtype(type, parent) != 0)
                return true;
        return false;
    }

    public override void Visit(PyVisitor visitor)
    {
        visitor.Visit(type);
        visitor.Visit(choose);
    }
}
