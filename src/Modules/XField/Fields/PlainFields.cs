/*
 * Defines the fields for single numbers, texts and Booleans. Each constructor gives PlainType a
 * check, which tests the script's default at once and assigned values through Accepts. Without a
 * default, an unset field has the value None, except for FloatField.
 */
using Interpreter.Binding;
using Interpreter.CApi;

namespace Modules.XField;

[PyType("xfield.IntField")]
public sealed partial class IntField : Field
{
    [Py]
    public IntField(BorrowedRef @default = default, int persistent = PersistentMode.None, int sync = SyncMode.None)
        : base(new PlainType("int", IsInt, @default, "int field default must be int type"), persistent, sync) { }

    /// <summary>
    /// Python's bool is derived from int, so True and False are accepted too.
    /// </summary>
    static bool IsInt(BorrowedRef value) => TypeChecks.Is(value, TypeFlags.IntSubclass);
}

[PyType("xfield.BooleanField")]
public sealed partial class BooleanField : Field
{
    [Py]
    public BooleanField(BorrowedRef @default = default, int persistent = PersistentMode.None, int sync = SyncMode.None)
        : base(new PlainType("bool", IsBool, @default, "boolean field default must be boolean type"), persistent, sync) { }

    /// <summary>
    /// Compares with the two singletons, so the numbers 1 and 0 are rejected.
    /// </summary>
    static bool IsBool(BorrowedRef value) => value == Builtins.True || value == Builtins.False;
}

[PyType("xfield.FloatField")]
public sealed partial class FloatField : Field
{
    /// <summary>
    /// An unset field is 0.0. A default of 3 is kept as the int 3, not converted to a float.
    /// </summary>
    [Py]
    public FloatField(BorrowedRef @default = default, int persistent = PersistentMode.None, int sync = SyncMode.None)
        : base(new PlainType("float", IsNumber, @default, "float field default must be float|int type", 0.0), persistent, sync)
    { }

    static bool IsNumber(BorrowedRef value) => TypeChecks.IsFloat(value) || TypeChecks.Is(value, TypeFlags.IntSubclass);
}

[PyType("xfield.StringField")]
public sealed partial class StringField : Field
{
    [Py]
    public StringField(BorrowedRef @default = default, int persistent = PersistentMode.None, int sync = SyncMode.None)
        : base(new PlainType("str", IsText, @default, "string field default must be string type"), persistent, sync) { }

    static bool IsText(BorrowedRef value) => TypeChecks.Is(value, TypeFlags.StringSubclass);
}
