using Interpreter.CApi;

namespace Interpreter.Binding;

/// <summary>The Python types of C# types, for places that have only a <see cref="Type"/>.</summary>
public static class PyTypes
{
    /// <summary>The Python type of a type with a <see cref="PyTypeAttribute"/>.</summary>
    public static BorrowedRef Find(Type type)
    {
        if (type.IsEnum)
            return PyEnum.Of(type).Type;
        if (type.IsSubclassOf(typeof(Exception)))
            return PyExceptions.TypeOf(type);
        if (!type.IsAssignableTo(typeof(IPyDeclared)))
            throw new NotSupportedException($"{type} has no [PyType].");
        return ((PyClass)type.GetInterfaceMap(typeof(IPyDeclared)).TargetMethods[0].Invoke(null, null)!).Type;
    }

    /// <summary>
    /// Lets scripts set no attributes of the type itself: C# would never see them. Versions before 3.10 cannot refuse it.
    /// </summary>
    public static unsafe void Seal(BorrowedRef type)
    {
        const int FlagsInType = 168;
        if (PythonLibrary.Version.Minor >= 10)
            *(nuint*)(type.Pointer + FlagsInType) |= (nuint)TypeFlags.Immutable;
    }

    internal static NewRef ToPython(Type type) => Find(type).Own();
}
