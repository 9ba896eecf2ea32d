using Engine;
using Interpreter.Binding;
using Tests.Scripts;

namespace ScriptHost.Tests;

/// <summary>Runs test scripts that can import the sample classes.</summary>
static class HostScript
{
    static int publishedSessionId;

    /// <summary>
    /// Runs a script whose assertions must hold. In the script, <c>raises(f, ...)</c> returns the error message of a call.
    /// </summary>
    public static void Run(string script) => RunOnInterpreterThread(() => Python.Execute(Prelude + script));

    /// <summary>Runs a test body on the interpreter's thread.</summary>
    public static void RunOnInterpreterThread(Action body) =>
        Python.Run(() =>
        {
            if (publishedSessionId != InterpreterSession.CurrentId)
                Publish();
            body();
        });

    /// <summary>Makes the sample classes available in the current interpreter.</summary>
    public static void Publish()
    {
        publishedSessionId = InterpreterSession.CurrentId;
        MainThread.Claim();
        ScriptModules.Publish(typeof(HostScript).Assembly);
    }

    /// <summary>
    /// Returns the number of objects that scripts reference, after both garbage collectors have released the objects of earlier
    /// tests. These objects would otherwise be released during the next test.
    /// </summary>
    public static int CountProxies()
    {
        int previousCount;
        do
        {
            previousCount = Proxies.Pool.Count;
            Python.Execute("import gc\ngc.collect()");
            GC.Collect();
            GC.WaitForPendingFinalizers();
            VAzavizEnv.CollectUpdate();
        } while (Proxies.Pool.Count < previousCount);
        return previousCount;
    }

    const string Prelude = """
        import gc
        from Sample import *
        from vosk_math import Vector3

        def raises(function, *arguments):
            try:
                function(*arguments)
            except Exception as e:
                return type(e).__name__ + ': ' + str(e).split('\n')[0]
            raise AssertionError('nothing was raised')


        """;
}
