using System.Collections;
using Interpreter.Binding;
using Interpreter.CApi;

namespace ScriptHost;

/// <summary>
/// A script's generator as a routine: it goes on in each frame until it returns. What it raises ends it and is shown. When it is left
/// early, its finally blocks run. None is over at once.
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
            if (error.Is(Known.ErrorType("StopIteration")))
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
            // Iterators of other kinds have nothing to end.
            if (!generator.TryGet("close", out PyObject? close))
                return;
            close.Dispose();
            generator.CallMethod("close");
        }
        catch (PyError error)
        {
            error.Show();
        }
    }

    public void Reset() => throw new NotSupportedException();
}
