/*
 * Maps a C# type to a converter built from three delegates: one tests a script value, one reads
 * it, one writes it back. Find looks the converter up in a static table, and the nested Rules
 * class forwards the PyConverter calls to the delegates. The Is methods look only at the Python
 * type and never at the value, so a number's range plays no part in whether it fits.
 */
using System.Text;
using Interpreter.Binding;
using Interpreter.CApi;

namespace ScriptHost;

/// <summary>
/// Converts numbers, strings and bytes. An argument must have exactly the declared type, so that overloads can be distinguished:
/// True is not an int, and 1 is not a bool. The only exception is that a float parameter accepts an int, except in lists.
/// </summary>
public static class PlainRules
{
    /// <summary>
    /// The keys are exact types, so an enum or a nullable number has no entry here. Small integers
    /// are widened to int when written, but uint goes through long because 4294967295 does not fit
    /// in an int. A char travels as its UTF-16 code: 'A' is written as 65, and 65 is read as 'A'.
    /// </summary>
    static readonly Dictionary<Type, object> rules = new()
    {
        [typeof(bool)] = new Rules<bool>(IsBool, FromPython.Boolean, ToPython.Value),
        [typeof(sbyte)] = new Rules<sbyte>(IsInt, FromPython.SByte, value => ToPython.Value((int)value)),
        [typeof(byte)] = new Rules<byte>(IsInt, FromPython.Byte, value => ToPython.Value((int)value)),
        [typeof(short)] = new Rules<short>(IsInt, FromPython.Int16, value => ToPython.Value((int)value)),
        [typeof(ushort)] = new Rules<ushort>(IsInt, FromPython.UInt16, value => ToPython.Value((int)value)),
        [typeof(char)] = new Rules<char>(IsInt, value => (char)FromPython.UInt16(value), value => ToPython.Value((int)value)),
        [typeof(int)] = new Rules<int>(IsInt, FromPython.Int32, ToPython.Value),
        [typeof(uint)] = new Rules<uint>(IsInt, FromPython.UInt32, value => ToPython.Value((long)value)),
        [typeof(long)] = new Rules<long>(IsInt, FromPython.Int64, ToPython.Value),
        [typeof(ulong)] = new Rules<ulong>(IsInt, FromPython.UInt64, ToPython.Value),
        [typeof(float)] = new Rules<float>(IsNumber, FromPython.Single, value => ToPython.Value((double)value), Kinds.IsFloat),
        [typeof(double)] = new Rules<double>(IsNumber, FromPython.Double, ToPython.Value, Kinds.IsFloat),
        [typeof(string)] = OrNone(IsText, FromPython.String, ToPython.Value),
        [typeof(StringBuilder)] = OrNone(
            IsText,
            value => new StringBuilder(FromPython.String(value)),
            value => ToPython.Value(value?.ToString())
        ),
        [typeof(byte[])] = OrNone(IsBytes, value => FromPython.Bytes(value).ToArray(), ToPython.Value),
    };

    internal static object? Find(Type type) => rules.GetValueOrDefault(type);

    public static bool IsBool(BorrowedRef value) => InPlace.Type(value) == Known.Bool;

    public static bool IsInt(BorrowedRef value)
    {
        // Python's bool is a subclass of int, so the subclass flag alone would let True through;
        // bool is therefore excluded by identity first.
        BorrowedRef type = InPlace.Type(value);
        return type == Known.Int || (type != Known.Bool && Kinds.Is(value, TypeFlags.IntSubclass));
    }

    public static bool IsNumber(BorrowedRef value) => Kinds.IsFloat(value) || IsInt(value);

    public static bool IsText(BorrowedRef value) => Kinds.Is(value, TypeFlags.StringSubclass);

    public static bool IsBytes(BorrowedRef value) => Kinds.Is(value, TypeFlags.BytesSubclass);

    /// <summary>
    /// Wraps both delegates so that None fits and is read as null without reaching the inner ones.
    /// The write delegate is not wrapped and must accept null itself.
    /// </summary>
    static Rules<T?> OrNone<T>(Func<BorrowedRef, bool> fits, Func<BorrowedRef, T> read, Func<T?, NewRef> write)
        where T : class =>
        new(value => value == Known.None || fits(value), value => value == Known.None ? null : read(value), write);

    sealed class Rules<T>(
        Func<BorrowedRef, bool> fits,
        Func<BorrowedRef, T> read,
        Func<T, NewRef> write,
        Func<BorrowedRef, bool>? fitsInside = null
    ) : PyConverter<T>
    {
        /// <summary>
        /// Without fitsInside, exact changes nothing. For float, 1 fits when exact is false but
        /// only 1.0 fits when it is true.
        /// </summary>
        public override bool Fits(BorrowedRef value, bool exact) => (exact ? fitsInside ?? fits : fits)(value);

        public override T Read(BorrowedRef value) => read(value);

        public override NewRef Write(T value) => write(value);
    }
}
