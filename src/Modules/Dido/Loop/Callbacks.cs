using Interpreter.Binding;

namespace Modules.Dido;

/// <summary>
/// Callbacks come from scripts or from C#. One of a script keeps the script's function, and all that it refers to, alive until
/// it is released.
/// </summary>
static class Callbacks
{
    public static void Release(Delegate? callback) => (callback?.Target as PyObject)?.Dispose();

    /// <summary>Calls back for the only time.</summary>
    public static void Finish<T>(this Action<T>? callback, T argument)
    {
        try
        {
            callback?.Invoke(argument);
        }
        finally
        {
            Release(callback);
        }
    }

    /// <inheritdoc cref="Finish{T}"/>
    public static void Finish<T1, T2>(this Action<T1, T2>? callback, T1 first, T2 second)
    {
        try
        {
            callback?.Invoke(first, second);
        }
        finally
        {
            Release(callback);
        }
    }
}
