using System.Reflection;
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

    internal static NewRef ToPython(Type type) => Find(type).Own();
}
