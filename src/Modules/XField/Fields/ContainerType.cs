using Interpreter.Binding;
using Interpreter.CApi;

namespace Modules.XField;

/// <summary>
/// The type of fields that contain containers. Scripts specify the class of the containers, and optionally a function that
/// selects a subclass for each value.
/// </summary>
class ContainerType : FieldType
{
    readonly string fieldClassName;
    readonly PyObject type;
    readonly PyFunction<PyObject>? classSelector;

    /// <param name="fieldClassName">The name of the field's class in error messages.</param>
    /// <param name="type">The class of the containers. It must be derived from one of <paramref name="bases"/>.</param>
    /// <param name="errorMessage">The error message for all other classes.</param>
    public ContainerType(
        string fieldClassName,
        BorrowedRef type,
        BorrowedRef classSelector,
        string errorMessage,
        params ReadOnlySpan<BorrowedRef> bases
    )
    {
        this.fieldClassName = fieldClassName;
        if (!IsSubclass(type, bases))
            throw PyError.TypeError(errorMessage);
        if (classSelector.OrNone != Builtins.None)
            this.classSelector = TypeChecks.IsCallable(classSelector)
                ? PyConvert<PyFunction<PyObject>>.Read(classSelector)
                : throw PyError.TypeError("field dynamic_cls_getter must be a callable object");
        this.type = new(type);
    }

    public override string Name => DisplayNames.OfType(type.Ref);

    public override bool IsContainer => true;

    /// <summary>Gets whether a function selects the class for each value.</summary>
    public bool SelectsClass => classSelector is not null;

    public override bool Accepts(BorrowedRef value) => CPython.PyType_IsSubtype(ObjectMemory.Type(value), type.Ref) != 0;

    /// <summary>
    /// Creates an empty container. The class is selected for the data. If the data is null, the default class is used.
    /// </summary>
    public virtual NewRef Create(BorrowedRef data)
    {
        using PyObject? selectedClass = data.IsNull ? null : SelectClass(data);
        return PyError.Check(CPython.PyObject_CallObject(selectedClass is null ? type.Ref : selectedClass.Ref, default));
    }

    /// <summary>Returns the object that the field stores when a script assigns a container to it.</summary>
    public virtual NewRef GetStoredObject(BorrowedRef value) => value.Own();

    PyObject? SelectClass(BorrowedRef data)
    {
        PyObject? selectedClass = classSelector?.Call(data);
        if (selectedClass is null || IsSubclass(selectedClass.Ref, [type.Ref]))
            return selectedClass;
        using (selectedClass)
            throw PyError.TypeError(
                $"{fieldClassName} dynamic_cls_getter return object's class must be subtype of field default "
                    + $"cls({Name}), give({(IsType(selectedClass.Ref) ? DisplayNames.OfType(selectedClass.Ref) : DisplayNames.OfValueType(selectedClass.Ref))})"
            );
    }

    static bool IsType(BorrowedRef value) => TypeChecks.Is(value, TypeFlags.TypeSubclass);

    static bool IsSubclass(BorrowedRef type, ReadOnlySpan<BorrowedRef> bases)
    {
        if (type.IsNull || !IsType(type))
            return false;
        foreach (BorrowedRef baseClass in bases)
            if (CPython.PyType_IsSubtype(type, baseClass) != 0)
                return true;
        return false;
    }

    public override void Visit(PyVisitor visitor)
    {
        visitor.Visit(type);
        visitor.Visit(classSelector);
    }
}
