using Interpreter.Binding;
using Interpreter.CApi;
using Modules.VoskMath;

namespace Modules.XField;

/// <summary>
/// The base class for containers of fields or elements: records, dicts, lists and vectors. Containers form a tree, and each
/// container records the changes in itself and in its children.
/// </summary>
/// <remarks>
/// A container keeps its parent alive, so that scripts can access the parent from any part that they refer to. The tree is
/// therefore a reference cycle. It is freed by <see cref="ReleaseFields"/> or by the interpreter's garbage collector.
/// </remarks>
[PyType("xfield.ComplexDataType")]
public abstract partial class ComplexDataType
{
    PyStrongRef<ComplexDataType>? parent;

    /// <summary>The name or key in the parent. It is null in a list, where positions change.</summary>
    PyObject? key;

    /// <summary>
    /// The number of positions that the container has in its parent. It is greater than 1 while a script swaps the elements of a
    /// list.
    /// </summary>
    int positionCount;

    /// <summary>The modes of the field or element definition to which this value belongs.</summary>
    int definitionModes = FieldModes.All;
    bool isReleasing;

    private protected ComplexDataType(PyObject content) => Content = content;

    internal FieldEvents? Events { get; private set; }

    /// <summary>Gets the values as scripts see them: a Python dict or list, or the vector.</summary>
    internal PyObject Content { get; }

    internal ComplexDataType? Parent => parent?.Value;

    [Py("parent", Doc = "The container that contains this one, or None.")]
    public ComplexDataType? GetParent() => Parent;

    [Py("field_is_destroyed")]
    public bool IsDestroyed { get; private set; }

    /// <summary>Returns the container that a value represents, or null for a plain value.</summary>
    internal static ComplexDataType? FromValue(BorrowedRef value) =>
        value.IsNull ? null
        : PyBinding.Class.Accepts(value) ? PyBinding.Class.Read<ComplexDataType>(value)
        : PyVector3.Is(value) ? VectorWrapper.FromValue(value)
        : null;

    [Py("_GetRoot")]
    public ComplexDataType Root()
    {
        ComplexDataType root = this;
        while (root.Parent is { } ancestor)
            root = ancestor;
        return root;
    }

    [Py(Doc = "Creates the container for a field from plain data.")]
    public NewRef DecorateValue(BorrowedRef value, BorrowedRef field)
    {
        Field definition = Field.FromValue(field) ?? throw PyError.TypeError("decorate value second args must be field obj");
        if (definition.Type is not ContainerType type || type.Accepts(value))
            return value.Own();
        using NewRef container = Create(type, value, fromDb: false);
        FromValue(container.Borrow())!.CallInitHooks();
        return container.Borrow().Own();
    }

    [Py(Doc = "Registers a callback for an event and returns its ID for UnregisterFieldEvent.")]
    public int RegisterFieldEvent(string eventName, BorrowedRef callback)
    {
        if (!TypeChecks.IsCallable(callback))
            throw PyError.TypeError("register field event callback is not callable");
        return (Events ??= new()).Add(eventName, PyConvert<PyFunction>.Read(callback));
    }

    [Py(Doc = "Removes a callback by its ID.")]
    public void UnregisterFieldEvent(string eventName, int id) => Events?.Remove(eventName, id);

    [Py(Doc = "Releases the container and all containers in it.")]
    public void ReleaseFields()
    {
        if (isReleasing)
            return;
        isReleasing = true;
        using NewRef self = ToPython.Value(this);
        PythonValues.CallHook(self.Borrow(), "BeforeDestroy"u8);
        ForEachChild(static child => child.ReleaseFields());
        ClearContent();
        Events?.Clear();
        syncChanges?.Clear();
        persistentChanges?.Clear();
        DetachFromParent();
        IsDestroyed = true;
    }

    /// <summary>Gets the name of the script class, for error messages.</summary>
    internal string ClassName
    {
        get
        {
            using NewRef self = ToPython.Value(this);
            return DisplayNames.OfValueType(self.Borrow());
        }
    }

    [Py("__repr__")]
    public override string ToString()
    {
        using NewRef content = PyError.Check(CPython.PyObject_Repr(Content.Ref));
        return $"{ClassName}({FromPython.String(content.Borrow())})";
    }
}
