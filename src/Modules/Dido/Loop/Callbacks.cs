using Interpreter.Binding;
using Interpreter.CApi;
using Modules.Chrono;
using Modules.Dido;
using Modules.Dido.Http;

[assembly: PyConverter(typeof(CallbackConverter))]
[assembly: PyConverter(typeof(ErrorCallbackConverter))]
[assembly: PyConverter(typeof(SentCallbackConverter))]
[assembly: PyConverter(typeof(ReceivedCallbackConverter))]
[assembly: PyConverter(typeof(AcceptedCallbackConverter))]
[assembly: PyConverter(typeof(TimeCallbackConverter))]
[assembly: PyConverter(typeof(ResponseCallbackConverter))]
[assembly: PyConverter(typeof(RequestCallbackConverter))]

namespace Modules.Dido;

/// <summary>
/// Calls and releases callbacks, which come from scripts or from C#. A callback of a script keeps the script's function, and
/// everything that the function refers to, alive until it is released.
/// </summary>
static class Callbacks
{
    public static void Release(Delegate? callback) => (callback?.Target as ScriptCallback)?.Dispose();

    /// <summary>Calls a callback for the last time and releases it.</summary>
    public static void InvokeAndRelease(this Action? callback)
    {
        try
        {
            callback?.Invoke();
        }
        finally
        {
            Release(callback);
        }
    }

    /// <inheritdoc cref="InvokeAndRelease(Action?)"/>
    public static void InvokeAndRelease<T>(this Action<T>? callback, T argument)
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

    /// <inheritdoc cref="InvokeAndRelease(Action?)"/>
    public static void InvokeAndRelease<T1, T2>(this Action<T1, T2>? callback, T1 first, T2 second)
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

/// <summary>A script's function that can be called with the arguments of each type of callback.</summary>
sealed class ScriptCallback(BorrowedRef function) : PyFunction(CheckCallable(function))
{
    public void Run() => Call();

    public void Run(ErrorCode error) => Call(PyValue.Of(error));

    public void Run(ErrorCode error, long size) => Call(PyValue.Of(error), size);

    public void Run(ErrorCode error, Slice data) => Call(PyValue.Of(error), data.Span);

    public void Run(ErrorCode error, Conn conn) => Call(PyValue.Of(error), conn);

    public void Run(TimePoint now) => Call(PyValue.Of(now));

    public void Run(ErrorCode error, Response response) => Call(PyValue.Of(error), response);

    public void Run(Request request, Exchange exchange) => Call(request, exchange);
}

/// <summary>The base class for converters from script functions to callbacks. The opposite direction is not supported.</summary>
abstract class CallbackConverter<TDelegate> : PyConverter<TDelegate>
    where TDelegate : Delegate
{
    public override bool Matches(BorrowedRef value, bool exact) => TypeChecks.IsCallable(value);

    public override TDelegate Read(BorrowedRef value) => Bind(new(value));

    public override NewRef Write(TDelegate value) => throw new NotSupportedException("Callbacks cannot be passed to scripts.");

    protected abstract TDelegate Bind(ScriptCallback callback);
}

sealed class CallbackConverter : CallbackConverter<Action>
{
    protected override Action Bind(ScriptCallback callback) => callback.Run;
}

sealed class ErrorCallbackConverter : CallbackConverter<Action<ErrorCode>>
{
    protected override Action<ErrorCode> Bind(ScriptCallback callback) => callback.Run;
}

sealed class SentCallbackConverter : CallbackConverter<Action<ErrorCode, long>>
{
    protected override Action<ErrorCode, long> Bind(ScriptCallback callback) => callback.Run;
}

sealed class ReceivedCallbackConverter : CallbackConverter<Action<ErrorCode, Slice>>
{
    protected override Action<ErrorCode, Slice> Bind(ScriptCallback callback) => callback.Run;
}

sealed class AcceptedCallbackConverter : CallbackConverter<Action<ErrorCode, Conn>>
{
    protected override Action<ErrorCode, Conn> Bind(ScriptCallback callback) => callback.Run;
}

sealed class TimeCallbackConverter : CallbackConverter<Action<TimePoint>>
{
    protected override Action<TimePoint> Bind(ScriptCallback callback) => callback.Run;
}

sealed class ResponseCallbackConverter : CallbackConverter<Action<ErrorCode, Response>>
{
    protected override Action<ErrorCode, Response> Bind(ScriptCallback callback) => callback.Run;
}

sealed class RequestCallbackConverter : CallbackConverter<Action<Request, Exchange>>
{
    protected override Action<Request, Exchange> Bind(ScriptCallback callback) => callback.Run;
}
