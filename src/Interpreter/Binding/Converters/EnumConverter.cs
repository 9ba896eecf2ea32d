using System.Runtime.CompilerServices;
using Interpreter.CApi;

namespace Interpreter.Binding;

/// <summary>Members of an enum with a <see cref="PyTypeAttribute"/>.</summary>
sealed class EnumConverter<T> : PyConverter<T>
    where T : struct, Enum
{
    readonly PyEnum type = PyEnum.Of(typeof(T));

    public override bool Fits(BorrowedRef value, bool exact) => type.Accepts(value);

    public override T Read(BorrowedRef value)
    {
        long number = type.Read(value);
        return Unsafe.As<long, T>(ref number);
    }

    public override NewRef Write(T value) => type.ToPython(Number(value));

    static long Number(T value) =>
        Type.GetTypeCode(typeof(T)) switch
        {
            TypeCode.SByte => Unsafe.BitCast<T, sbyte>(value),
            TypeCode.Byte => Unsafe.BitCast<T, byte>(value),
            TypeCode.Int16 => Unsafe.BitCast<T, short>(value),
            TypeCode.UInt16 => Unsafe.BitCast<T, ushort>(value),
            TypeCode.Int32 => Unsafe.BitCast<T, int>(value),
            TypeCode.UInt32 => Unsafe.BitCast<T, uint>(value),
            _ => Unsafe.BitCast<T, long>(value),
        };
}
