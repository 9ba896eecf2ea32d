using Interpreter.Binding;
using Interpreter.CApi;

namespace Modules.XField;

/// <summary>Containers of a class that the script names, or of a subclass that its function chooses by the value.</summary>
class ContainerType : FieldType
{
    readonly string field;
    readonly PyObject type;
    readonly PyFunction<PyObject>? choose;

    /// <param name="field">What error texts call the field's own class.</param>
    /// <param name="type">The class, which has to be derived from one of <paramref name="bases"/>.</param>
    /// <param name="misfit">The error text for any other.</param>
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

    /// <summary>Whether the class depends on the value.</summary>
    public bool IsChosen => choose is not null;

    public override bool Accepts(BorrowedRef value) => CPython.PyType_IsSubtype(InPlace.Type(value), type.Ref) != 0;

    /// <summary>An empty container for some data, or for none yet.</summary>
    public virtual NewRef New(BorrowedRef data)
    {
        using PyObject? chosen = data.IsNull ? null : Choose(data);
        return PyError.Check(CPython.PyObject_CallObject(chosen is null ? type.Ref : chosen.Ref, default));
    }

    /// <summary>What the field keeps of a container that a script puts into it.</summary>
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
