using System.Collections;
using Interpreter.Binding;
using Interpreter.CApi;

namespace ScriptHost;

/// <summary>
/// Runs a script's generator as a routine. The generator continues in each frame until it returns. An exception ends the routine
/// and is logged. If the routine is stopped early, the finally blocks of the generator run. If the generator is null, the routine
/// ends immediately.
/// </summary>
public sealed class ScriptRoutine(PyObject? generator) : IEnumerator<object?>
{
    public object? Current => null;

    public bool MoveNext()
    {
        if (!VAzavizEnv.CheckEnv() || generator is not { IsAlive: true })
            return false;
        try
        {
            generator.CallMethod("__next__");
            return true;
        }
        catch (PyError error)
        {
            if (error.Is(Builtins.ErrorType("StopIteration")))
                error.Dispose();
            else
                error.Show();
            return false;
        }
    }

    public void Dispose()
    {
        if (!VAzavizEnv.CheckEnv() || generator is not { IsAlive: true })
            return;
        try
        {
            // Only generators have a "close" method; other iterators need no cleanup.
            if (!generator.TryGet("close", out PyObject? closeMethod))
                return;
            closeMethod.Dispose();
            generator.CallMethod("close");
        }
        catch (PyError error)
        {
            error.Show();
        }
    }

    public void Reset() => throw new NotSupportedException();
}
