using System.Net;
using Interpreter.Binding;
using Level = Ambrix.XLog.Level;

namespace Modules.Dido;

public abstract partial class Conn
{
    /// <summary>
    /// The current step of a connect: name resolution, connection of the socket or handshake. Disposing it cancels the step.
    /// </summary>
    IDisposable? connectStep;
    Action<ErrorCode>? connectCallback;

    /// <summary>Keeps the connection alive until the connect has succeeded or failed.</summary>
    PyObject? connectReference;

    [Py(Doc = "Connects and then calls the function with the result.")]
    public void Connect(IPEndPoint endpoint, Action<ErrorCode>? callback)
    {
        if (TryBeginConnect(callback))
            ConnectTo(endpoint);
    }

    [Py]
    public void Connect(string url, Action<ErrorCode>? callback)
    {
        if (Url.TryParse(url, out Url parsedUrl))
            Connect(parsedUrl.Host, parsedUrl.Service, callback);
        else
        {
            loop.KeepAlive(callback);
            loop.Post(() => callback.InvokeAndRelease(ErrorCode.InvalidArgument));
        }
    }

    [Py]
    public void Connect(string host, int port, Action<ErrorCode>? callback) => Connect(host, Resolver.FormatPort(port), callback);

    [Py]
    public void Connect(string host, string service, Action<ErrorCode>? callback)
    {
        if (!TryBeginConnect(callback))
            return;
        HostName = host;
        Log.Write(Level.Trace, $"{Log.GetId(this)} resolving, host:{host}, service:{service}");
        connectStep = new Resolver(
            loop,
            host,
            service,
            (error, endpoints) =>
            {
                Log.Write(Level.Trace, $"{Log.GetId(this)} resolve finished, ec:{error}, host:{host}, service:{service}");
                if (error.Failed)
                    EndConnect(error);
                else
                    ConnectTo(endpoints[0]);
            }
        );
    }

    /// <summary>Gets the name or address of the peer, as the script specified it.</summary>
    private protected string? HostName { get; private set; }

    /// <summary>Called when the socket is connected. TLS connections override the method to perform their handshake.</summary>
    private protected virtual void OnConnected() => EndConnect(default);

    private protected void SetStep(IDisposable step) => connectStep = step;

    /// <summary>
    /// Starts a connect. A connection can only be connected once: for a second attempt, the method returns false and the event
    /// loop passes an error to the callback.
    /// </summary>
    bool TryBeginConnect(Action<ErrorCode>? callback)
    {
        loop.KeepAlive(callback);
        if (status != ConnStatus.Born)
        {
            ErrorCode error = status == ConnStatus.Closed ? ErrorCode.BadDescriptor : ErrorCode.AlreadyOpen;
            loop.Post(() => callback.InvokeAndRelease(error));
            return false;
        }
        status = ConnStatus.Connecting;
        connectCallback = callback;
        connectReference = loop.AddReference(this);
        return true;
    }

    void ConnectTo(IPEndPoint endpoint)
    {
        remoteEndPoint = endpoint;
        HostName ??= endpoint.Address.ToString();
        Log.Write(Level.Trace, $"{Log.GetId(this)} connecting, remote:{Endpoints.Describe(remoteEndPoint)}");
        if (Open(endpoint.AddressFamily))
            connectStep = new SocketConnector(loop, Socket!, endpoint, OnSocketConnected);
        else
            loop.Post(() => OnSocketConnected(socketError));
    }

    void OnSocketConnected(ErrorCode error)
    {
        if (status != ConnStatus.Connecting)
            return;
        if (!error.Failed)
        {
            OnConnected();
            return;
        }
        Log.Write(Level.Debug, $"{Log.GetId(this)} connect failed, ec:{error}, remote:{Endpoints.Describe(remoteEndPoint)}");
        EndConnect(error);
    }

    /// <summary>
    /// Completes a connect. After a failure, the callbacks of the connect and of queued sends run separately, so that an
    /// exception in one callback does not prevent the others.
    /// </summary>
    private protected void EndConnect(ErrorCode error, bool reportSendsFirst = true)
    {
        using var reference = connectReference;
        var callback = connectCallback;
        (connectCallback, connectReference) = (null, null);
        if (!error.Failed)
        {
            connectStep = null;
            Establish();
            Start();
            callback.InvokeAndRelease(default);
            return;
        }
        CloseWithLog();
        if (!reportSendsFirst)
            loop.Post(() => callback.InvokeAndRelease(error));
        FailSends(error);
        if (reportSendsFirst)
            loop.Post(() => callback.InvokeAndRelease(error));
    }
}
