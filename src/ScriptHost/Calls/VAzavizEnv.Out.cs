using Interpreter.Binding;

namespace ScriptHost;

// Calls of script functions that return several values.
public static partial class VAzavizEnv
{
    /// <summary>
    /// Calls a script function that implements a delegate with four out parameters. The function receives a dict for each
    /// parameter and stores the value under the key "out", as C# does in calls from scripts.
    /// </summary>
    public static R PyObjectInvokeOut<A, B, C, D, R>(this PyObject callable, out A a, out B b, out C c, out D d)
    {
        (a, b, c, d) = (default!, default!, default!, default!);
        if (!CheckInvoke())
            return default!;
        PyObject[] dictionaries = [NewDict(), NewDict(), NewDict(), NewDict()];
        R result = ReadResult<R>(Call(callable, [dictionaries[0], dictionaries[1], dictionaries[2], dictionaries[3]]), callable);
        try
        {
            a = OutParameters.Read<A>(dictionaries[0].Ref);
            b = OutParameters.Read<B>(dictionaries[1].Ref);
            c = OutParameters.Read<C>(dictionaries[2].Ref);
            d = OutParameters.Read<D>(dictionaries[3].Ref);
        }
        catch (Exception e) when (IsConversionError(e))
        {
            LogConversionError(Describe(callable), e);
        }
        foreach (PyObject dict in dictionaries)
            dict.Dispose();
        return result;
    }

    static PyObject NewDict() => PyObject.FromOwned(PyValue.Dict().Detach())!;
}
