/*
 * Keeps one shared converter for each scalar type in a table, built from a match test, a reader
 * and a writer. PyConverters asks this table first, and null for a missing type lets its search go
 * on. The match tests rank overloads: the exact pass is narrow, and for most types the second pass
 * adds values that the reader can convert.
 */
using Interpreter.CApi;

namespace Interpreter.Binding;

/// <summary>The converters of primitive types, strings, byte arrays and <see cref="Type"/>.</summary>
static class ScalarConverters
{
    /// <summary>
    /// Each key must equal the T of its converter, since PyConverters.Find casts to PyConverter of
    /// T. The lambdas around ToPython.Value allow the implicit widening of small integers and
    /// float, which a method group does not. Bytes are copied with ToArray because the span may
    /// refer to the Python object's own memory.
    /// </summary>
    static readonly Dictionary<Type, object> converters = new()
    {
        [typeof(bool)] = new ScalarConverter<bool>(MatchesBool, FromPython.Boolean, ToPython.Value),
        [typeof(sbyte)] = new ScalarConverter<sbyte>(MatchesInt, FromPython.SByte, value => ToPython.Value(value)),
        [typeof(byte)] = new ScalarConverter<byte>(MatchesInt, FromPython.Byte, value => ToPython.Value(value)),
        [typeof(short)] = new ScalarConverter<short>(MatchesInt, FromPython.Int16, value => ToPython.Value(value)),
        [typeof(ushort)] = new ScalarConverter<ushort>(MatchesInt, FromPython.UInt16, value => ToPython.Value(value)),
        [typeof(int)] = new ScalarConverter<int>(MatchesInt, FromPython.Int32, ToPython.Value),
        [typeof(uint)] = new ScalarConverter<uint>(MatchesInt, FromPython.UInt32, ToPython.Value),
        [typeof(long)] = new ScalarConverter<long>(MatchesInt, FromPython.Int64, ToPython.Value),
        [typeof(ulong)] = new ScalarConverter<ulong>(MatchesInt, FromPython.UInt64, ToPython.Value),
        [typeof(float)] = new ScalarConverter<float>(MatchesFloat, FromPython.Single, value => ToPython.Value(value)),
        [typeof(double)] = new ScalarConverter<double>(MatchesFloat, FromPython.Double, ToPython.Value),
        [typeof(string)] = new ScalarConverter<string?>(MatchesString, FromPython.String, ToPython.Value),
        [typeof(byte[])] = new ScalarConverter<byte[]?>(MatchesBytes, value => FromPython.Bytes(value).ToArray(), ToPython.Value),
        [typeof(Type)] = new ScalarConverter<Type>((value, _) => false, RejectType, PyTypes.ToPython),
    };

    internal static object? Find(Type type) => converters.GetValueOrDefault(type);

    /// <summary>
    /// Every object has a truth value, so without the exact flag everything matches.
    /// </summary>
    static bool MatchesBool(BorrowedRef value, bool exact) => !exact || ObjectMemory.Type(value) == Builtins.Bool;

    /// <summary>
    /// In Python, bool is a subclass of int. The exact pass excludes it, so True finds a bool
    /// overload before an int one. The second pass refuses floats.
    /// </summary>
    static bool MatchesInt(BorrowedRef value, bool exact) =>
        exact
            ? TypeChecks.Is(value, TypeFlags.IntSubclass) && ObjectMemory.Type(value) != Builtins.Bool
            : ObjectMemory.Type(value) != Builtins.Float && TypeChecks.IsInteger(value);

    /// <summary>
    /// The int 3 fails the exact pass, so an int overload is found before a float one.
    /// </summary>
    static bool MatchesFloat(BorrowedRef value, bool exact) =>
        exact ? ObjectMemory.Type(value) == Builtins.Float : TypeChecks.IsNumber(value);

    static bool MatchesString(BorrowedRef value, bool exact) => TypeChecks.Is(value, TypeFlags.StringSubclass);

    /// <summary>
    /// A bytes object matches in both passes, other bytes-like objects such as bytearray only in
    /// the second.
    /// </summary>
    static bool MatchesBytes(BorrowedRef value, bool exact) =>
        TypeChecks.Is(value, TypeFlags.BytesSubclass) || (!exact && TypeChecks.IsBytesLike(value));

    /// <summary>
    /// Types go only from C# to Python: the match test for Type is always false, and a direct read
    /// ends here.
    /// </summary>
    static Type RejectType(BorrowedRef value) => throw new NotSupportedException("Scripts cannot pass types.");

    sealed class ScalarConverter<T>(Func<BorrowedRef, bool, bool> matches, Func<BorrowedRef, T> read, Func<T, NewRef> write)
        : PyConverter<T>
    {
        public override bool Matches(BorrowedRef value, bool exact) => matches(value, exact);

        public override T Read(BorrowedRef value) => read(value);

        public override NewRef Write(T value) => write(value);
    }
}
