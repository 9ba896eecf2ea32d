using Interpreter.CApi;

namespace Interpreter.Binding;

/// <summary>The converters of primitive types, for callers that only know the type at run time.</summary>
static class ScalarConverters
{
    static readonly Dictionary<Type, object> converters = new()
    {
        [typeof(bool)] = new Scalar<bool>(FitsBool, FromPython.Boolean, ToPython.Value),
        [typeof(sbyte)] = new Scalar<sbyte>(FitsInt, FromPython.SByte, value => ToPython.Value(value)),
        [typeof(byte)] = new Scalar<byte>(FitsInt, FromPython.Byte, value => ToPython.Value(value)),
        [typeof(short)] = new Scalar<short>(FitsInt, FromPython.Int16, value => ToPython.Value(value)),
        [typeof(ushort)] = new Scalar<ushort>(FitsInt, FromPython.UInt16, value => ToPython.Value(value)),
        [typeof(int)] = new Scalar<int>(FitsInt, FromPython.Int32, ToPython.Value),
        [typeof(uint)] = new Scalar<uint>(FitsInt, FromPython.UInt32, ToPython.Value),
        [typeof(long)] = new Scalar<long>(FitsInt, FromPython.Int64, ToPython.Value),
        [typeof(ulong)] = new Scalar<ulong>(FitsInt, FromPython.UInt64, ToPython.Value),
        [typeof(float)] = new Scalar<float>(FitsFloat, FromPython.Single, value => ToPython.Value(value)),
        [typeof(double)] = new Scalar<double>(FitsFloat, FromPython.Double, ToPython.Value),
        [typeof(string)] = new Scalar<string?>(FitsText, FromPython.String, ToPython.Value),
        [typeof(byte[])] = new Scalar<byte[]?>(FitsBytes, value => FromPython.Bytes(value).ToArray(), ToPython.Value),
        [typeof(Type)] = new Scalar<Type>((value, _) => false, NoType, PyTypes.ToPython),
    };

    internal static object? Find(Type type) => converters.GetValueOrDefault(type);

    static bool FitsBool(BorrowedRef value, bool exact) => !exact || InPlace.Type(value) == Known.Bool;

    static bool FitsInt(BorrowedRef value, bool exact) =>
        exact
            ? Kinds.Is(value, TypeFlags.IntSubclass) && InPlace.Type(value) != Known.Bool
            : InPlace.Type(value) != Known.Float && Kinds.IsInteger(value);

    static bool FitsFloat(BorrowedRef value, bool exact) => exact ? InPlace.Type(value) == Known.Float : Kinds.IsNumber(value);

    static bool FitsText(BorrowedRef value, bool exact) => Kinds.Is(value, TypeFlags.StringSubclass);

    static bool FitsBytes(BorrowedRef value, bool exact) =>
        Kinds.Is(value, TypeFlags.BytesSubclass) || (!exact && Kinds.IsBytesLike(value));

    static Type NoType(BorrowedRef value) => throw new NotSupportedException("Scripts cannot pass types.");

    sealed class Scalar<T>(Func<BorrowedRef, bool, bool> fits, Func<BorrowedRef, T> read, Func<T, NewRef> write) : PyConverter<T>
    {
        public override bool Fits(BorrowedRef value, bool exact) => fits(value, exact);

        public override T Read(BorrowedRef value) => read(value);

        public override NewRef Write(T value) => write(value);
    }
}
