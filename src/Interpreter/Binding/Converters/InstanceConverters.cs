/*
 * Adapts single objects, structs, handles and nullable values to PyConverter, mostly by passing
 * the call on. The class and struct converters work with the PyClass that T declares, and the
 * nullable one goes back to PyConvert for the type inside. Only the nullable converter uses the
 * exact flag; the others give the same answer in both passes of overload matching.
 */
using Interpreter.CApi;

namespace Interpreter.Binding;

/// <summary>Converts objects of a class with a <see cref="PyTypeAttribute"/>.</summary>
sealed class InstanceConverter<T> : PyConverter<T?>
    where T : class, IPyInstance, IPyDeclared
{
    readonly PyClass type = T.Declaration;

    public override bool Matches(BorrowedRef value, bool exact) => type.Accepts(value);

    /// <summary>
    /// None becomes null here, so type.Read only sees other values.
    /// </summary>
    public override T? Read(BorrowedRef value) => value == Builtins.None ? null : type.Read<T>(value);

    public override NewRef Write(T? value) => PyInstances.ToPython(value);
}

/// <summary>Converts structs with a <see cref="PyTypeAttribute"/>. Values are copied.</summary>
sealed class StructConverter<T> : PyConverter<T>
    where T : unmanaged, IPyDeclared
{
    readonly PyClass type = T.Declaration;

    public override bool Matches(BorrowedRef value, bool exact) => type.Accepts(value);

    public override T Read(BorrowedRef value) => PyStructs.Read<T>(value, type);

    public override NewRef Write(T value) => PyStructs.ToPython(value, type);
}

/// <summary>Converts handles of any Python object, or of callables for <see cref="PyFunction"/>.</summary>
sealed class HandleConverter<T> : PyConverter<T?>
    where T : PyObject, IPyHandle<T>
{
    public override bool Matches(BorrowedRef value, bool exact) => T.Accepts(value);

    public override T? Read(BorrowedRef value) => T.Create(value);

    public override NewRef Write(T? value) => ToPython.Value(value);
}

sealed class NullableConverter<T> : PyConverter<T?>
    where T : struct
{
    /// <summary>
    /// None matches even in the exact pass. For other values the flag means what it means for T, so
    /// the int 3 is no exact match for a nullable double.
    /// </summary>
    public override bool Matches(BorrowedRef value, bool exact) => value == Builtins.None || PyConvert<T>.Matches(value, exact);

    public override T? Read(BorrowedRef value) => value == Builtins.None ? null : PyConvert<T>.Read(value);

    public override NewRef Write(T? value) => value is { } present ? PyConvert<T>.Write(present) : ToPython.None;
}
