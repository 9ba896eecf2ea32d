using System.Reflection;
using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using Interpreter.Binding;
using Interpreter.CApi;
using ScriptHost;

[assembly: ScriptApiOf(typeof(Delegate))]
[assembly: ScriptApiOf(typeof(MethodInfo), WithoutMembers = true)]

namespace ScriptHost;

/// <summary>What every proxy offers, whatever its class.</summary>
public static unsafe class CommonMembers
{
    public static void Members(PyMembers members)
    {
        members.Function(PyMembers.Define("Equals"u8, &Equals));
        members.Function(PyMembers.Define("GetHashCode"u8, &GetHashCode));
        members.Function(PyMembers.Define("GetType"u8, &GetType));
        members.Function(PyMembers.Define("ToString"u8, &ToString));
        members.Function(PyMembers.Define("ReferenceEquals"u8, &ReferenceEquals), isStatic: true);
    }

    /// <summary>For structs that compare by value, which equal ones must then be found by.</summary>
    public static void HashByValue(PyMembers members) => members.Slot(SlotId.Hash, (delegate* unmanaged[Cdecl]<nint, nint>)&Hash);

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static nint Equals(nint self, BorrowedRef* a, nint n)
    {
        try
        {
            if (n != 1)
                throw ScriptErrors.BadArguments(self, "Equals");
            return ToPython.Value(Proxies.Self<object>(self).Equals(TypeTraits<object?>.As(a[0]))).Pointer;
        }
        catch (Exception e)
        {
            return ScriptErrors.Fail(e, self);
        }
    }

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static nint GetHashCode(nint self, nint _)
    {
        try
        {
            return ToPython.Value(Proxies.Self<object>(self).GetHashCode()).Pointer;
        }
        catch (Exception e)
        {
            return ScriptErrors.Fail(e, self);
        }
    }

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static nint GetType(nint self, nint _) => InPlace.Type(new(self)).Own().Pointer;

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static nint ToString(nint self, nint _)
    {
        try
        {
            return ToPython.Value(Proxies.Self<object>(self).ToString()).Pointer;
        }
        catch (Exception e)
        {
            return ScriptErrors.Fail(e, self);
        }
    }

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static nint ReferenceEquals(nint self, BorrowedRef* a, nint n)
    {
        try
        {
            if (n != 2)
                throw ScriptErrors.BadArguments("Object.ReferenceEquals");
            return ToPython.Value(a[0] == a[1]).Pointer;
        }
        catch (Exception e)
        {
            return ScriptErrors.Fail(e, self);
        }
    }

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static nint Hash(nint self)
    {
        try
        {
            return PyAnswers.Number(Proxies.Self<object>(self).GetHashCode());
        }
        catch (Exception e)
        {
            return PyError.FailNumber(e);
        }
    }
}
