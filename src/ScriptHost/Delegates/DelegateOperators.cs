using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using Interpreter.Binding;
using Interpreter.CApi;

namespace ScriptHost;

/// <summary>
/// <c>obj.callback += f</c> for a callback that is no event: the type "Delegate" has + and -, which C# knows only as methods.
/// </summary>
static unsafe class DelegateOperators
{
    public static void Members(PyMembers members)
    {
        members.Slot(SlotId.Add, (delegate* unmanaged[Cdecl]<BorrowedRef, BorrowedRef, nint>)&Add);
        members.Slot(SlotId.Subtract, (delegate* unmanaged[Cdecl]<BorrowedRef, BorrowedRef, nint>)&Subtract);
    }

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static nint Add(BorrowedRef left, BorrowedRef right) => Apply(left, right, Delegate.Combine);

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static nint Subtract(BorrowedRef left, BorrowedRef right) => Apply(left, right, Delegate.Remove);

    static nint Apply(BorrowedRef left, BorrowedRef right, Func<Delegate?, Delegate?, Delegate?> operation)
    {
        try
        {
            InterpreterRun.CheckThread();
            if (Proxies.Target(left) is not Delegate self || !VAzavizEnv.PyObjectDelegateCheck(right))
                return Known.NotImplemented.Own().Pointer;
            Delegate other = VAzavizEnv.PyObjectDelegateAs(self.GetType(), right);
            return Proxies.ToPython(operation(self, other)).Pointer;
        }
        catch (Exception e)
        {
            return ScriptErrors.FailToOperate(e);
        }
    }
}
