using System.Net;
using System.Net.Sockets;
using Interpreter.Binding;

namespace Modules.Dido;

// Blocking methods, for scripts that do not run the event loop.
public abstract partial class Conn
{
    [Py(Doc = "Connects, and returns when that is done.")]
    public ErrorCode SyncConnect(IPEndPoint endpoint) =>
        status == ConnStatus.Born ? ConnectNow([endpoint], default) : ErrorCode.AlreadyOpen;

    [Py]
    public ErrorCode SyncConnect(string url) =>
        Url.TryParse(url, out Url parts) ? SyncConnect(parts.Host, parts.Service) : ErrorCode.InvalidArgument;

    [Py]
    public ErrorCode SyncConnect(string host, int port) => SyncConnect(host, Resolver.Service(port));

    [Py]
    public ErrorCode SyncConnect(string host, string service)
    {
        if (status != ConnStatus.Born)
            return ErrorCode.AlreadyOpen;
        HostName = host;
        return ConnectNow(Resolver.Resolve(host, service, out ErrorCode error), error);
    }

    /// <summary>Sends all bytes and returns their number. After an error, the number is smaller.</summary>
    [Py(Doc = "Sends, and returns how many bytes have gone.")]
    public long SyncSend(Slice data, ref ErrorCode ec) => SendNow(new(data), ref ec);

    /// <summary>Sends all bytes of the stream and removes them from the stream.</summary>
    [Py]
    public long SyncSend(Stream data, ref ErrorCode ec)
    {
        long sent = SendNow(new(data), ref ec);
        data.Ignore(sent);
        return sent;
    }

    [Py(Doc = "Waits for bytes and returns them.")]
    public Slice SyncRecv(ref ErrorCode ec) => ReceiveNow(Watermark > 0 ? Watermark : BufferSize, Watermark > 0, ref ec);

    /// <summary>Receives exactly this many bytes, or fewer if an error occurs.</summary>
    [Py]
    public Slice SyncRecv(int size, ref ErrorCode ec) => ReceiveNow(size, true, ref ec);

    /// <summary>
    /// Connects to the first endpoint that accepts the connection, even if the TLS handshake with it then fails.
    /// </summary>
    ErrorCode ConnectNow(IPEndPoint[] endpoints, ErrorCode error)
    {
        foreach (IPEndPoint endpoint in endpoints)
        {
            remote = endpoint;
            HostName ??= endpoint.Address.ToString();
            error = ConnectNow(endpoint);
            if (!error.Failed)
                break;
            // The system may not support this address family, but the family of the next endpoint.
            if (Socket is null)
                socketError = default;
            Socket?.Dispose();
            Socket = null;
        }
        if (!error.Failed)
            error = SecureNow();
        if (error.Failed)
        {
            Shut();
            return error;
        }
        Establish();
        open = true;
        if (receiveHandler is not null)
            Receive();
        return default;
    }

    ErrorCode ConnectNow(IPEndPoint endpoint)
    {
        try
        {
            if (!Open(endpoint.AddressFamily))
                return socketError;
            Socket!.Blocking = true;
            Socket.Connect(endpoint);
            return default;
        }
        catch (SocketException e)
        {
            return SystemErrors.From(e.SocketErrorCode);
        }
    }

    /// <summary>Performs the TLS handshake. Connections without TLS do nothing here.</summary>
    private protected virtual ErrorCode SecureNow() => default;

    /// <summary>
    /// Sends data and waits until it is written. This also works in a server's accept callback, where the loop does not read or
    /// write yet.
    /// </summary>
    long SendNow(Outgoing data, ref ErrorCode error)
    {
        error = ErrorCode.BadDescriptor;
        if (status != ConnStatus.Established)
            return 0;
        error = FinishSends();
        if (!error.Failed)
            channel!.SendNow(data, out error);
        if (error.Failed)
            Fail(error);
        return data.Sent;
    }

    /// <summary>Writes all data that was queued before and waits for it. The event loop calls the callbacks as usual.</summary>
    ErrorCode FinishSends()
    {
        ErrorCode error = default;
        if (sending && !noticed && channel!.FinishSend(out error))
            Notice(error);
        while (!error.Failed && TryDequeue(out SendOperation next))
        {
            channel!.SendNow(next.Data!, out error);
            sentBefore += next.Sent;
            var (callback, outcome, sent) = (next.Callback, error, next.Sent);
            loop.Post(() => callback.Finish(outcome, sent));
        }
        return error;
    }

    Slice ReceiveNow(int size, bool exactly, ref ErrorCode error)
    {
        error = ErrorCode.BadDescriptor;
        if (status != ConnStatus.Established || size <= 0)
            return default;
        var received = new byte[size];
        int filled = 0;
        do
        {
            filled += channel!.ReceiveNow(received.AsSpan(filled), out error);
        } while (exactly && filled < size && !error.Failed);
        if (error.Failed)
            Fail(error);
        return new(received, 0, filled);
    }
}
