using Interpreter.CApi;

namespace Interpreter.Binding;

/// <summary>Finds the Python types of C# types that are only known at run time.</summary>
public static class PyTypes
{
    /// <summary>Returns the Python type of a C# type with a <see cref="PyTypeAttribute"/>.</summary>
    public static BorrowedRef Find(Type type)
    {
        if (type.IsEnum)
            return PyEnum.Of(type).Type;
        if (type.IsSubclassOf(typeof(Exception)))
            return PyExceptions.GetPythonType(type);
        if (!type.IsAssignableTo(typeof(IPyDeclared)))
            throw new NotSupportedException($"{type} has no [PyType].");
        return ((PyClass)type.GetInterfaceMap(typeof(IPyDeclared)).TargetMethods[0].Invoke(null, null)!).Type;
    }

    /// <summary>
    /// Prevents scripts from setting attributes of the type itself, which C# would ignore. Has no effect before Python 3.10.
    /// </summary>
    public static unsafe void Seal(BorrowedRef type)
    {
        const int FlagsOffset = 168;
        if (PythonLibrary.Version.Minor >= 10)
            *(nuint*)(type.Pointer + FlagsOffset) |= (nuint)TypeFlags.Immutable;
    }

    internal static NewRef ToPython(Type type) => Find(type).Own();
}
