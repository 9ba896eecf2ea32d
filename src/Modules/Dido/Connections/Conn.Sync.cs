using System.Net;
using System.Net.Sockets;
using Interpreter.Binding;

namespace Modules.Dido;

// Blocking methods, for scripts that do not run the event loop.
public abstract partial class Conn
{
    [Py(Doc = "Connects and waits for the result.")]
    public ErrorCode SyncConnect(IPEndPoint endpoint) =>
        status == ConnStatus.Born ? ConnectBlocking([endpoint], default) : ErrorCode.AlreadyOpen;

    [Py]
    public ErrorCode SyncConnect(string url) =>
        Url.TryParse(url, out Url parsedUrl) ? SyncConnect(parsedUrl.Host, parsedUrl.Service) : ErrorCode.InvalidArgument;

    [Py]
    public ErrorCode SyncConnect(string host, int port) => SyncConnect(host, Resolver.FormatPort(port));

    [Py]
    public ErrorCode SyncConnect(string host, string service)
    {
        if (status != ConnStatus.Born)
            return ErrorCode.AlreadyOpen;
        HostName = host;
        return ConnectBlocking(Resolver.Resolve(host, service, out ErrorCode error), error);
    }

    /// <summary>Sends bytes, waits until all are sent or an error occurs, and returns the number of sent bytes.</summary>
    [Py(Doc = "Sends bytes, waits until they are sent and returns their number.")]
    public long SyncSend(Slice data, ref ErrorCode ec) => SendBlocking(new(data), ref ec);

    /// <summary>Sends the bytes of a stream, waits until they are sent and removes the sent bytes from the stream.</summary>
    [Py]
    public long SyncSend(Stream data, ref ErrorCode ec)
    {
        long sent = SendBlocking(new(data), ref ec);
        data.Ignore(sent);
        return sent;
    }

    [Py(Doc = "Waits for bytes and returns them.")]
    public Slice SyncRecv(ref ErrorCode ec) => ReceiveBlocking(Watermark > 0 ? Watermark : BufferSize, Watermark > 0, ref ec);

    /// <summary>Receives exactly <paramref name="size"/> bytes, or fewer if an error occurs.</summary>
    [Py]
    public Slice SyncRecv(int size, ref ErrorCode ec) => ReceiveBlocking(size, true, ref ec);

    /// <summary>
    /// Connects to the first endpoint that accepts the connection. If the TLS handshake then fails, no other endpoint is tried.
    /// </summary>
    ErrorCode ConnectBlocking(IPEndPoint[] endpoints, ErrorCode error)
    {
        foreach (IPEndPoint endpoint in endpoints)
        {
            remoteEndPoint = endpoint;
            HostName ??= endpoint.Address.ToString();
            error = ConnectBlocking(endpoint);
            if (!error.Failed)
                break;
            // The system may not support this address family, but the family of the next endpoint.
            if (Socket is null)
                socketError = default;
            Socket?.Dispose();
            Socket = null;
        }
        if (!error.Failed)
            error = SecureBlocking();
        if (error.Failed)
        {
            CloseWithLog();
            return error;
        }
        Establish();
        isOpen = true;
        if (receiveHandler is not null)
            Receive();
        return default;
    }

    ErrorCode ConnectBlocking(IPEndPoint endpoint)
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
            return SystemErrors.ToErrorCode(e.SocketErrorCode);
        }
    }

    /// <summary>Performs the TLS handshake. Connections without TLS do nothing here.</summary>
    private protected virtual ErrorCode SecureBlocking() => default;

    /// <summary>
    /// Sends data and waits until it is written. This also works in a server's accept callback, before the event loop starts to
    /// use the connection.
    /// </summary>
    long SendBlocking(SendBuffer data, ref ErrorCode error)
    {
        error = ErrorCode.BadDescriptor;
        if (status != ConnStatus.Established)
            return 0;
        error = FlushSends();
        if (!error.Failed)
            channel!.SendBlocking(data, out error);
        if (error.Failed)
            Fail(error);
        return data.Sent;
    }

    /// <summary>Writes all queued data and waits until it is written. The event loop calls the callbacks afterwards.</summary>
    ErrorCode FlushSends()
    {
        ErrorCode error = default;
        if (isSending && !isNotificationQueued && channel!.CompleteSend(out error))
            QueueSentNotification(error);
        while (!error.Failed && TryDequeue(out SendOperation operation))
        {
            channel!.SendBlocking(operation.Data!, out error);
            completedBytes += operation.Sent;
            var (callback, result, sent) = (operation.Callback, error, operation.Sent);
            loop.Post(() => callback.InvokeAndRelease(result, sent));
        }
        return error;
    }

    Slice ReceiveBlocking(int size, bool fillsBuffer, ref ErrorCode error)
    {
        error = ErrorCode.BadDescriptor;
        if (status != ConnStatus.Established || size <= 0)
            return default;
        var data = new byte[size];
        int length = 0;
        do
        {
            length += channel!.ReceiveBlocking(data.AsSpan(length), out error);
        } while (fillsBuffer && length < size && !error.Failed);
        if (error.Failed)
            Fail(error);
        return new(data, 0, length);
    }
}
