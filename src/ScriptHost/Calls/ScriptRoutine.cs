using System.Collections;
using Interpreter.Binding;
using Interpreter.CApi;

namespace ScriptHost;

/// <summary>A script's generator as a routine: it goes on in each frame until it returns. What it raises ends it and is shown. None is over at once.</summary>
public sealed class ScriptRoutine(PyObject? generator) : IEnumerator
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

    public void Reset() => throw new NotSupportedException();
}
