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
    PyObject? connectHold;

    [Py(Doc = "Connects, and then calls the function.")]
    public void Connect(IPEndPoint endpoint, Action<ErrorCode>? callback)
    {
        if (BeginConnect(callback))
            ConnectTo(endpoint);
    }

    [Py]
    public void Connect(string url, Action<ErrorCode>? callback)
    {
        if (Url.TryParse(url, out Url parts))
            Connect(parts.Host, parts.Service, callback);
        else
        {
            loop.Keep(callback);
            loop.Post(() => callback.Finish(ErrorCode.InvalidArgument));
        }
    }

    [Py]
    public void Connect(string host, int port, Action<ErrorCode>? callback) => Connect(host, Resolver.Service(port), callback);

    [Py]
    public void Connect(string host, string service, Action<ErrorCode>? callback)
    {
        if (!BeginConnect(callback))
            return;
        HostName = host;
        Log.Write(Level.Trace, $"{Log.Id(this)} resolving, host:{host}, service:{service}");
        connectStep = new Resolver(
            loop,
            host,
            service,
            (error, found) =>
            {
                Log.Write(Level.Trace, $"{Log.Id(this)} resolve finished, ec:{error}, host:{host}, service:{service}");
                if (error.Failed)
                    EndConnect(error);
                else
                    ConnectTo(found[0]);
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
    bool BeginConnect(Action<ErrorCode>? callback)
    {
        loop.Keep(callback);
        if (status != ConnStatus.Born)
        {
            ErrorCode error = status == ConnStatus.Closed ? ErrorCode.BadDescriptor : ErrorCode.AlreadyOpen;
            loop.Post(() => callback.Finish(error));
            return false;
        }
        status = ConnStatus.Connecting;
        connectCallback = callback;
        connectHold = loop.Hold(this);
        return true;
    }

    void ConnectTo(IPEndPoint endpoint)
    {
        remote = endpoint;
        HostName ??= endpoint.Address.ToString();
        Log.Write(Level.Trace, $"{Log.Id(this)} connecting, remote:{Endpoints.Describe(remote)}");
        if (Open(endpoint.AddressFamily))
            connectStep = new SocketConnect(loop, Socket!, endpoint, OnSocketConnected);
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
        Log.Write(Level.Debug, $"{Log.Id(this)} connect failed, ec:{error}, remote:{Endpoints.Describe(remote)}");
        EndConnect(error);
    }

    /// <summary>
    /// Completes a connect. After a failure, each callback runs separately, so that an exception in one does not prevent the
    /// next.
    /// </summary>
    private protected void EndConnect(ErrorCode error, bool tellSendsFirst = true)
    {
        using var hold = connectHold;
        var callback = connectCallback;
        (connectCallback, connectHold) = (null, null);
        if (!error.Failed)
        {
            connectStep = null;
            Establish();
            Start();
            callback.Finish(default);
            return;
        }
        Shut();
        if (!tellSendsFirst)
            loop.Post(() => callback.Finish(error));
        FailSends(error);
        if (tellSendsFirst)
            loop.Post(() => callback.Finish(error));
    }
}
