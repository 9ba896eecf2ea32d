using Interpreter.Binding;
using Interpreter.CApi;

namespace Modules.XField;

/// <summary>
/// The definition of a field, which is an attribute of a record class. The same attribute of an instance returns the value of the
/// field.
/// </summary>
[PyType("xfield.Field")]
public abstract partial class Field
{
    PyObject? name;

    private protected Field(FieldType type, int persistent, int sync)
    {
        Type = type;
        Modes = FieldModes.Combine(sync, persistent);
    }

    internal FieldType Type { get; }

    /// <summary>Gets the modes of the field; see <see cref="FieldModes"/>.</summary>
    internal int Modes { get; }

    /// <summary>Gets the name in the record class, as a Python text.</summary>
    /// <exception cref="PyError">
    /// The field does not belong to a record class yet. This happens if a script has set it as an attribute after the class was
    /// created.
    /// </exception>
    internal BorrowedRef Name =>
        name is null ? throw PyError.TypeError("the field has no name before its class calls RefreshClassFields()") : name.Ref;

    /// <summary>Sets the name of the field. Throws an exception if the field already has another name.</summary>
    internal void SetName(BorrowedRef newName)
    {
        if (name is not null && !PythonValues.AreEqual(name.Ref, newName))
            throw PyError.TypeError(
                $"the field {DisplayNames.OfKey(name.Ref)} cannot also have the name {DisplayNames.OfKey(newName)}"
            );
        name ??= new(newName);
    }

    /// <summary>
    /// Returns a field from its Python object or from the <see cref="ChildField"/> that contains the field. Returns null for
    /// any other value.
    /// </summary>
    internal static Field? FromValue(BorrowedRef value) =>
        PyBinding.Class.Accepts(value) ? PyBinding.Class.Read<Field>(value)
        : ChildField.PyBinding.Class.Accepts(value) ? ChildField.PyBinding.Class.Read<ChildField>(value).Element
        : null;

    [Py("__get__")]
    NewRef Get(BorrowedRef instance, BorrowedRef owner) =>
        FixedDict.PyBinding.Class.Accepts(instance)
            ? FixedDict.PyBinding.Class.Read<FixedDict>(instance).Get(this)
            : ToPython.Value(this);

    [Py("__set__")]
    void Set(FixedDict instance, BorrowedRef value) => instance.Set(this, value);
}

/// <summary>The definition of a container's elements: <c>__child__ = ChildField(IntField())</c>.</summary>
[PyType("xfield.ChildField")]
public sealed partial class ChildField
{
    readonly PyStrongRef<Field> element;

    [Py]
    public ChildField(BorrowedRef field) =>
        element = new(Field.FromValue(field) ?? throw PyError.TypeError("child field __init__ argument must be a field object"));

    internal Field Element => element.Value;
}
