using Interpreter.Binding;
using Interpreter.CApi;

namespace Modules.XField;

/// <summary>
/// The definition of one field of a record class, as its class attribute. Through an instance the same attribute is the field's
/// value.
/// </summary>
[PyType("xfield.Field")]
public abstract partial class Field
{
    PyObject? name;

    private protected Field(FieldType type, int persistent, int sync)
    {
        Type = type;
        Modes = FieldModes.Of(sync, persistent);
    }

    internal FieldType Type { get; }

    /// <summary>See <see cref="FieldModes"/>.</summary>
    internal int Modes { get; }

    /// <summary>The name in the record class, a Python text.</summary>
    /// <exception cref="PyError">The field is no record class's yet, though a script may have set it as an attribute.</exception>
    internal BorrowedRef Name =>
        name is null ? throw PyError.TypeError("the field has no name before its class calls RefreshClassFields()") : name.Ref;

    /// <summary>Gives the field its name when its class is made.</summary>
    internal void SetName(BorrowedRef given)
    {
        if (name is not null && !Values.Equal(name.Ref, given))
            throw PyError.TypeError($"the field {Names.Of(name.Ref)} cannot be {Names.Of(given)} too");
        name ??= new(given);
    }

    /// <summary>The definition in a field object or in a <see cref="ChildField"/>; null for anything else.</summary>
    internal static Field? Find(BorrowedRef value) =>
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
    readonly PyHold<Field> element;

    [Py]
    public ChildField(BorrowedRef field) =>
        element = new(Field.Find(field) ?? throw PyError.TypeError("child field __init__ argument must be a field object"));

    internal Field Element => element.Value;
}
