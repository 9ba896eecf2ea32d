using Interpreter.Binding;
using Interpreter.CApi;

namespace ScriptHost;

// Script functions where C# wants delegates. Delegates of C# reach scripts as proxies of the type "Delegate".
public static partial class VAzavizEnv
{
    /// <summary>Whether a value can be a delegate: a callable, or a delegate that came from C#.</summary>
    public static bool PyObjectDelegateCheck(BorrowedRef value) => Proxies.Target(value) is Delegate || Kinds.IsCallable(value);

    /// <summary>The delegate that came from C#, or one that calls the function.</summary>
    public static Delegate PyObjectDelegateAs(Type type, BorrowedRef value) =>
        Proxies.Target(value) as Delegate ?? PyDelegateMgr.GetDelegate(type, value);
}
