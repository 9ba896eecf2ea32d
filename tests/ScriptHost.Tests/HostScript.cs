using Engine;
using Interpreter.Binding;
using Tests.Scripts;

namespace ScriptHost.Tests;

/// <summary>Runs test scripts that can import the sample classes.</summary>
static class HostScript
{
    static int published;

    /// <summary>Runs the text; its asserts are the test. <c>raises(f, ...)</c> gives the text of what a call raises.</summary>
    public static void Run(string text) => Do(() => Python.Execute(Prelude + text));

    /// <summary>Runs the test body on the interpreter's thread.</summary>
    public static void Do(Action body) =>
        Python.Run(() =>
        {
            if (published != InterpreterRun.Number)
                Publish();
            body();
        });

    /// <summary>Makes the sample classes importable in the present interpreter.</summary>
    public static void Publish()
    {
        published = InterpreterRun.Number;
        MainThread.Claim();
        ScriptModules.Publish(typeof(HostScript).Assembly);
    }

    /// <summary>
    /// How many objects scripts hold, once both collectors have taken what earlier tests have left behind. It would go at some
    /// moment of the next test otherwise.
    /// </summary>
    public static int CountHeld()
    {
        int held;
        do
        {
            held = Proxies.Pool.Count;
            Python.Execute("import gc\ngc.collect()");
            GC.Collect();
            GC.WaitForPendingFinalizers();
            VAzavizEnv.CollectUpdate();
        } while (Proxies.Pool.Count < held);
        return held;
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
