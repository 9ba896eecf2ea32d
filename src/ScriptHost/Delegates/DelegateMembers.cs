using System.Reflection;
using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using Interpreter.Binding;
using Interpreter.CApi;

namespace ScriptHost;

/// <summary>
/// The additional members of the Python type "Delegate". Scripts can call a delegate like a function, and <c>obj.callback +=
/// f</c> works for callbacks that are not events. Arguments are converted to the parameter types of the delegate.
/// </summary>
static unsafe class DelegateMembers
{
    public static void Members(PyMembers members) =>
        members
            .Add(
                "aDynamicInvoke\0DynamicInvoke(arguments: list | None)\0"u8,
                stackalloc nint[] { (nint)(delegate* unmanaged[Cdecl]<nint, BorrowedRef*, nint, nint>)&DynamicInvoke }
            )
            .Slot(SlotId.Call, (delegate* unmanaged[Cdecl]<nint, BorrowedRef, BorrowedRef, nint>)&Call)
            .Slot(SlotId.Add, (delegate* unmanaged[Cdecl]<BorrowedRef, BorrowedRef, nint>)&Add)
            .Slot(SlotId.Subtract, (delegate* unmanaged[Cdecl]<BorrowedRef, BorrowedRef, nint>)&Subtract);

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static nint DynamicInvoke(nint self, BorrowedRef* a, nint n)
    {
        try
        {
            if (n != 1 || (a[0] != Builtins.None && !PySequence.Is(a[0])))
                throw ScriptErrors.InvalidArguments("Delegate.DynamicInvoke");
            return Invoke(self, a[0], "Delegate.DynamicInvoke").Pointer;
        }
        catch (Exception e)
        {
            return ScriptErrors.Fail(e, self);
        }
    }

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static nint Call(nint self, BorrowedRef arguments, BorrowedRef _)
    {
        try
        {
            return Invoke(self, arguments, "Delegate").Pointer;
        }
        catch (Exception e)
        {
            return ScriptErrors.Fail(e, self);
        }
    }

    static NewRef Invoke(nint self, BorrowedRef arguments, string caller)
    {
        InterpreterSession.CheckThread();
        Delegate target = Proxies.Self<Delegate>(self);
        MethodInfo signature = target.GetType().GetMethod("Invoke")!;
        ParameterInfo[] parameters = signature.GetParameters();
        if ((arguments == Builtins.None ? 0 : PySequence.Count(arguments)) != parameters.Length)
            throw ScriptErrors.InvalidArguments(caller);
        var values = new object?[parameters.Length];
        for (int i = 0; i < values.Length; i++)
        {
            if (parameters[i].IsOut)
                continue;
            var traits = TypeTraits.Of(parameters[i].ParameterType);
            BorrowedRef argument = PySequence.Item(arguments, i);
            values[i] = traits.Check(argument) ? traits.As(argument) : throw ScriptErrors.InvalidArguments(caller);
        }
        object? result = signature.Invoke(target, BindingFlags.DoNotWrapExceptions, null, values, null);
        for (int i = 0; i < values.Length; i++)
            if (parameters[i].IsOut)
                OutParameters.Write(PySequence.Item(arguments, i), TypeTraits<object?>.From(values[i]));
        return TypeTraits<object?>.From(result);
    }

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static nint Add(BorrowedRef left, BorrowedRef right) => Apply(left, right, Delegate.Combine);

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static nint Subtract(BorrowedRef left, BorrowedRef right) => Apply(left, right, Delegate.Remove);

    static nint Apply(BorrowedRef left, BorrowedRef right, Func<Delegate?, Delegate?, Delegate?> operation)
    {
        try
        {
            InterpreterSession.CheckThread();
            if (Proxies.Target(left) is not Delegate self || !VAzavizEnv.PyObjectDelegateCheck(right))
                return Builtins.NotImplemented.Own().Pointer;
            Delegate other = VAzavizEnv.PyObjectDelegateAs(self.GetType(), right);
            return Proxies.ToPython(operation(self, other)).Pointer;
        }
        catch (Exception e)
        {
            return ScriptErrors.FailOperator(e);
        }
    }
}
