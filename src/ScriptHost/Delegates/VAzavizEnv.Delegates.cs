using Interpreter.Binding;
using Interpreter.CApi;

namespace ScriptHost;

// The conversion of script functions to delegates. In the other direction, C# delegates are passed to scripts as proxies of the
// type "Delegate".
public static partial class VAzavizEnv
{
    /// <summary>Returns whether a value can be converted to a delegate: it is callable or the proxy of a C# delegate.</summary>
    public static bool PyObjectDelegateCheck(BorrowedRef value) =>
        Proxies.Target(value) is Delegate || TypeChecks.IsCallable(value);

    /// <summary>Returns the C# delegate of a proxy, or a delegate that calls the script function.</summary>
    public static Delegate PyObjectDelegateAs(Type type, BorrowedRef value) =>
        Proxies.Target(value) as Delegate ?? PyDelegateMgr.GetDelegate(type, value);
}
