using ScriptHost;

[assembly: BindsScriptApi]

namespace ScriptApi;

/// <summary>
/// The script API: the bindings of all exported classes, which the generator writes into this project when it is built.
/// "left-out.txt" lists the members that scripts cannot use and why.
/// </summary>
public static class VAzavizBinder
{
    /// <summary>Makes the classes importable. Call it after each start of the interpreter.</summary>
    public static void Bind() => ScriptModules.Publish(typeof(VAzavizBinder).Assembly);
}
