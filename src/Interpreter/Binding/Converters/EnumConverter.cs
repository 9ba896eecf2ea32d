using System.Runtime.CompilerServices;
using Interpreter.CApi;

namespace Interpreter.Binding;

/// <summary>Converts members of an enum with a <see cref="PyTypeAttribute"/>.</summary>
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

    public override NewRef Write(T value) => type.ToPython(Binding.ToPython.NumberOf(value));
}
