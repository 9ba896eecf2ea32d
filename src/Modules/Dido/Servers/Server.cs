using System.Net;
using Interpreter.Binding;
using Level = Ambrix.XLog.Level;

namespace Modules.Dido;

/// <summary>
/// The base class for servers. A server listens on a local endpoint and passes a connection for each new peer to a callback. It
/// keeps itself alive until it is closed, but does not keep its connections alive.
/// </summary>
[PyType("dido.asio._Server")]
public abstract partial class Server(_IOContext loop) : IPyDependent, IDisposable
{
    PyObject? selfReference;

    IPyInstance IPyDependent.Owner => loop;

    [Py(Doc = "Returns the event loop.")]
    public _IOContext Ioc() => loop;

    [Py(Doc = "Returns the address at which the server listens.")]
    public abstract IPEndPoint LocalEndpoint();

    /// <summary>Starts listening and returns the result. A server that could not be opened can be opened again.</summary>
    [Py(
        Doc = "Starts listening. The callback receives each new connection, which is closed unless the script or its handler refers to it."
    )]
    public ErrorCode Open(IPEndPoint endpoint, Action<ErrorCode, Conn>? callback)
    {
        loop.KeepAlive(callback);
        ErrorCode error = Listen(endpoint, callback);
        if (!error.Failed)
            selfReference ??= loop.AddReference(this);
        else
            Callbacks.Release(callback);
        Log.Write(
            Level.Debug,
            $"{Log.GetId(this)} server {(error.Failed ? "open failed" : "opened")}, at:{Endpoints.Describe(endpoint)}, ec:{error}"
        );
        return error;
    }

    /// <summary>Stops accepting connections.</summary>
    [Py(Doc = "Stops listening.")]
    public ErrorCode Close()
    {
        if (!IsOpen)
            return default;
        Log.Write(Level.Debug, $"{Log.GetId(this)} server closed, at:{Endpoints.Describe(LocalEndpoint())}");
        StopListening();
        selfReference?.Dispose();
        selfReference = null;
        return default;
    }

    public void Dispose()
    {
        Close();
        GC.SuppressFinalize(this);
    }

    internal abstract bool IsOpen { get; }

    private protected abstract ErrorCode Listen(IPEndPoint endpoint, Action<ErrorCode, Conn>? callback);

    private protected abstract void StopListening();
}
