using System.Collections;
using System.Runtime.CompilerServices;
using Interpreter.Binding;
using Interpreter.CApi;

namespace ScriptHost;

/// <summary>Converts objects of exported classes. None is converted to null.</summary>
sealed class ProxyConverter<T> : PyConverter<T?>
    where T : class
{
    public override bool Matches(BorrowedRef value, bool exact) => Proxies.IsInstanceOrNone<T>(value);

    public override T? Read(BorrowedRef value) => Proxies.Get<T>(value);

    public override NewRef Write(T? value) => Proxies.ToPython(value);
}

/// <summary>Converts exported structs by copying them.</summary>
sealed class StructProxyConverter<T> : PyConverter<T>
    where T : struct
{
    public override bool Matches(BorrowedRef value, bool exact) => Proxies.IsStruct<T>(value);

    public override T Read(BorrowedRef value) => Proxies.GetStruct<T>(value);

    public override NewRef Write(T value) => Proxies.StructToPython(value);
}

sealed class NullableConverter<T> : PyConverter<T?>
    where T : struct
{
    public override bool Matches(BorrowedRef value, bool exact) => value == Builtins.None || TypeTraits<T>.Check(value);

    public override T? Read(BorrowedRef value) => value == Builtins.None ? null : TypeTraits<T>.As(value);

    public override NewRef Write(T? value) => value is { } present ? TypeTraits<T>.From(present) : ToPython.None;
}

/// <summary>Converts enums, which are integers in scripts.</summary>
sealed class EnumConverter<T> : PyConverter<T>
    where T : struct, Enum
{
    public override bool Matches(BorrowedRef value, bool exact) => PrimitiveConverters.IsInt(value);

    public override T Read(BorrowedRef value)
    {
        long number = FromPython.Int64(value);
        return Unsafe.As<long, T>(ref number);
    }

    public override NewRef Write(T value) => ToPython.Value(ToPython.GetNumber(value));
}

/// <summary>Converts vectors and rotations from and to the types of the Python module "vosk_math".</summary>
sealed class MathConverter<T> : PyConverter<T>
{
    public override bool Matches(BorrowedRef value, bool exact) => PyConvert<T>.Matches(value, exact);

    public override T Read(BorrowedRef value) => PyConvert<T>.Read(value);

    public override NewRef Write(T value) => PyConvert<T>.Write(value);
}

/// <summary>
/// Converts between C# types and the exported classes of scripts, as in <c>sceneObject.AddComponent(Light)</c>.
/// </summary>
sealed class TypeConverter : PyConverter<Type?>
{
    public override bool Matches(BorrowedRef value, bool exact) => value == Builtins.None || ProxyClass.Find(value) is not null;

    public override Type? Read(BorrowedRef value) =>
        value == Builtins.None
            ? null
            : (ProxyClass.Find(value) ?? throw new PyTypeMismatchException(value, "a class of the client")).Type;

    public override NewRef Write(Type? value) => value is null ? Interpreter.Binding.ToPython.None : ToPython(value);

    internal static NewRef ToPython(Type type) =>
        ScriptModules.Find(type) is { } exportedClass && exportedClass.Type == type
            ? exportedClass.PyType.Own()
            : throw new NotSupportedException($"SystemTypeFrom type({type.Name}) not register");
}

/// <summary>Passes script objects to C# as handles. None becomes null.</summary>
sealed class HandleConverter : PyConverter<PyObject?>
{
    public override bool Matches(BorrowedRef value, bool exact) => true;

    public override PyObject? Read(BorrowedRef value) => value == Builtins.None ? null : new(value);

    public override NewRef Write(PyObject? value) => ToPython.Value(value);
}

/// <summary>
/// Converts routines. A generator of a script becomes a routine, and a routine becomes an iterator that advances by one frame
/// with each step.
/// </summary>
sealed class RoutineConverter : PyConverter<IEnumerator?>
{
    public override bool Matches(BorrowedRef value, bool exact)
    {
        if (value == Builtins.None)
            return true;
        using NewRef nextMethod = PyNames.GetAttribute(value, "__next__");
        if (nextMethod.IsNull)
            CPython.PyErr_Clear();
        return !nextMethod.IsNull;
    }

    public override IEnumerator? Read(BorrowedRef value) =>
        value == Builtins.None ? null
        : Matches(value, exact: false) ? new ScriptRoutine(new(value))
        : throw new PyTypeMismatchException(value, "a generator");

    public override NewRef Write(IEnumerator? value) =>
        value is null ? ToPython.None : PyConvert<IEnumerator<PyObject?>>.Write(Iterate(value));

    static IEnumerator<PyObject?> Iterate(IEnumerator routine)
    {
        while (routine.MoveNext())
            yield return null;
    }
}

/// <summary>Converts script functions to delegates, and delegates to proxies that scripts can call.</summary>
sealed class DelegateConverter<T> : PyConverter<T?>
    where T : Delegate
{
    public override bool Matches(BorrowedRef value, bool exact) =>
        value == Builtins.None || VAzavizEnv.PyObjectDelegateCheck(value);

    public override T? Read(BorrowedRef value) =>
        value == Builtins.None ? null
        : VAzavizEnv.PyObjectDelegateCheck(value) && VAzavizEnv.PyObjectDelegateAs(typeof(T), value) is T found ? found
        : throw new PyTypeMismatchException(value, "a function of this kind");

    public override NewRef Write(T? value) => Proxies.ToPython(value);
}
