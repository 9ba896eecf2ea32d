/*
 * Carries enum members to and from Python as 64-bit numbers, with the PyEnum of T doing the work
 * on the Python side.
 */
using System.Runtime.CompilerServices;
using Interpreter.CApi;

namespace Interpreter.Binding;

/// <summary>Converts members of an enum with a <see cref="PyTypeAttribute"/>.</summary>
sealed class EnumConverter<T> : PyConverter<T>
    where T : struct, Enum
{
    readonly PyEnum enumType = PyEnum.Of(typeof(T));

    public override bool Matches(BorrowedRef value, bool exact) => enumType.Accepts(value);

    public override T Read(BorrowedRef value)
    {
        long number = enumType.Read(value);
        // Takes only the first bytes of the number, as many as T has. On a little-endian machine
        // these are the low ones, so 3 stays 3 for an enum based on byte.
        return Unsafe.As<long, T>(ref number);
    }

    public override NewRef Write(T value) => enumType.ToPython(Binding.ToPython.GetNumber(value));
}
