using ScriptHost;

[assembly: BindsScriptApi]

namespace ScriptApi;

/// <summary>
/// Provides the bindings of all exported classes, which the binding generator adds to this project during the build.
/// "left-out.txt" lists the members that scripts cannot use and the reasons.
/// </summary>
public static class VAzavizBinder
{
    /// <summary>Makes the exported classes importable. Call this after each start of the interpreter.</summary>
    public static void Bind() => ScriptModules.Publish(typeof(VAzavizBinder).Assembly);
}
