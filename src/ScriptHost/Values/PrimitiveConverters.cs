/*
 * Holds one stateless converter per basic C# type and hands it out through Find, which returns
 * null for a type without an entry. A PrimitiveConverter contains no conversion logic of its own:
 * it passes Matches, Read and Write on to the delegates given in the table. Matches and Read are
 * independent, so Read does not repeat the type test.
 */
using System.Text;
using Interpreter.Binding;
using Interpreter.CApi;

namespace ScriptHost;

/// <summary>
/// Converts numbers, strings and bytes. The types are strict, so that overloads can be distinguished: True is not an int, and 1
/// is not a bool. However, a float parameter accepts an int, except inside containers.
/// </summary>
public static class PrimitiveConverters
{
    /// <summary>
    /// StringBuilder and byte[] are copied on reading, so changes that C# makes to them do not
    /// reach the script's object. Float is widened to double for writing, the precision of a Python
    /// float.
    /// </summary>
    static readonly Dictionary<Type, object> converters = new()
    {
        [typeof(bool)] = new PrimitiveConverter<bool>(IsBool, FromPython.Boolean, ToPython.Value),
        [typeof(sbyte)] = new PrimitiveConverter<sbyte>(IsInt, FromPython.SByte, value => ToPython.Value((int)value)),
        [typeof(byte)] = new PrimitiveConverter<byte>(IsInt, FromPython.Byte, value => ToPython.Value((int)value)),
        [typeof(short)] = new PrimitiveConverter<short>(IsInt, FromPython.Int16, value => ToPython.Value((int)value)),
        [typeof(ushort)] = new PrimitiveConverter<ushort>(IsInt, FromPython.UInt16, value => ToPython.Value((int)value)),
        [typeof(char)] = new PrimitiveConverter<char>(
            IsInt,
            value => (char)FromPython.UInt16(value),
            value => ToPython.Value((int)value)
        ),
        [typeof(int)] = new PrimitiveConverter<int>(IsInt, FromPython.Int32, ToPython.Value),
        [typeof(uint)] = new PrimitiveConverter<uint>(IsInt, FromPython.UInt32, value => ToPython.Value((long)value)),
        [typeof(long)] = new PrimitiveConverter<long>(IsInt, FromPython.Int64, ToPython.Value),
        [typeof(ulong)] = new PrimitiveConverter<ulong>(IsInt, FromPython.UInt64, ToPython.Value),
        [typeof(float)] = new PrimitiveConverter<float>(
            IsNumber,
            FromPython.Single,
            value => ToPython.Value((double)value),
            TypeChecks.IsFloat
        ),
        [typeof(double)] = new PrimitiveConverter<double>(IsNumber, FromPython.Double, ToPython.Value, TypeChecks.IsFloat),
        [typeof(string)] = AllowNone(IsText, FromPython.String, ToPython.Value),
        [typeof(StringBuilder)] = AllowNone(
            IsText,
            value => new StringBuilder(FromPython.String(value)),
            value => ToPython.Value(value?.ToString())
        ),
        [typeof(byte[])] = AllowNone(IsBytes, value => FromPython.Bytes(value).ToArray(), ToPython.Value),
    };

    /// <summary>
    /// Returns object because the converters have different type arguments; the caller has to cast
    /// to the converter for the type it asked for.
    /// </summary>
    internal static object? Find(Type type) => converters.GetValueOrDefault(type);

    /// <summary>
    /// Comparing the type itself is enough, because Python does not allow subclasses of bool.
    /// </summary>
    public static bool IsBool(BorrowedRef value) => ObjectMemory.Type(value) == Builtins.Bool;

    /// <summary>
    /// Accepts int and its subclasses, such as a Python IntEnum member, but not True or False. Only
    /// the type counts: 300 matches a byte parameter too, and its conversion is left to the read
    /// delegate.
    /// </summary>
    public static bool IsInt(BorrowedRef value)
    {
        BorrowedRef type = ObjectMemory.Type(value);
        return type == Builtins.Int || (type != Builtins.Bool && TypeChecks.Is(value, TypeFlags.IntSubclass));
    }

    public static bool IsNumber(BorrowedRef value) => TypeChecks.IsFloat(value) || IsInt(value);

    public static bool IsText(BorrowedRef value) => TypeChecks.Is(value, TypeFlags.StringSubclass);

    public static bool IsBytes(BorrowedRef value) => TypeChecks.Is(value, TypeFlags.BytesSubclass);

    /// <summary>
    /// Adds None to a converter for a reference type. As no matchesItem is passed, None also
    /// matches when exact is true. Null reaches the write delegate unchanged, which is why the
    /// StringBuilder entry uses a null-conditional call.
    /// </summary>
    static PrimitiveConverter<T?> AllowNone<T>(Func<BorrowedRef, bool> matches, Func<BorrowedRef, T> read, Func<T?, NewRef> write)
        where T : class =>
        new(value => value == Builtins.None || matches(value), value => value == Builtins.None ? null : read(value), write);

    sealed class PrimitiveConverter<T>(
        Func<BorrowedRef, bool> matches,
        Func<BorrowedRef, T> read,
        Func<T, NewRef> write,
        Func<BorrowedRef, bool>? matchesItem = null
    ) : PyConverter<T>
    {
        /// <summary>
        /// Exact selects the stricter matchesItem where one was given, as for float and double, and
        /// otherwise falls back to matches.
        /// </summary>
        public override bool Matches(BorrowedRef value, bool exact) => (exact ? matchesItem ?? matches : matches)(value);

        public override T Read(BorrowedRef value) => read(value);

        public override NewRef Write(T value) => write(value);
    }
}
