using System.Collections.Concurrent;
using System.Net;
using System.Net.Sockets;
using Engine;
using Logging;

namespace VoskEngine;

/// <summary>
/// A small HTTP server. Requests are received and responses are sent in the background; only the handlers can run on the main
/// thread. Requests from other websites in the player's browser are rejected.
/// </summary>
public sealed class WebServer(IPAddress address, int port, bool processRequestsInMainThread = true) : IDisposable
{
    const int MaxClients = 32;

    static readonly TimeSpan requestTimeout = TimeSpan.FromSeconds(10);
    static readonly TimeSpan responseTimeout = TimeSpan.FromSeconds(60);

    readonly ConcurrentQueue<(Request Request, TaskCompletionSource<Response> Completion)> mainThreadRequests = [];
    readonly CancellationTokenSource cancellation = new();
    TcpListener? listener;
    int clientCount;

    /// <summary>Raised for each request. The handler fills in the response.</summary>
    public event Action<Request, Response>? HandleRequest;

    /// <summary>Gets the port of the server. If the requested port is in use, the next free port is used.</summary>
    public int port { get; private set; } = port;

    public bool logRequests { get; set; } = true;

    /// <summary>Starts the server. Throws a <see cref="SocketException"/> if the address cannot be used.</summary>
    public void Start()
    {
        while (true)
        {
            listener = new(address, port);
            try
            {
                listener.Start(backlog: 8);
                break;
            }
            catch (SocketException exception)
                when (exception.SocketErrorCode is SocketError.AddressAlreadyInUse or SocketError.AccessDenied
                    && port < IPEndPoint.MaxPort
                )
            {
                port++;
            }
        }
        Debug.Log(port);
        _ = Task.Run(AcceptClients);
    }

    /// <summary>Handles the received requests. Must be called on the main thread in every frame.</summary>
    public void ProcessRequests()
    {
        while (mainThreadRequests.TryDequeue(out var pending))
            pending.Completion.SetResult(ProcessRequest(pending.Request));
    }

    /// <summary>Stops the server. Pending requests are not answered.</summary>
    public void Stop()
    {
        cancellation.Cancel();
        listener?.Stop();
        mainThreadRequests.Clear();
    }

    public void Dispose() => Stop();

    async Task AcceptClients()
    {
        try
        {
            while (true)
            {
                TcpClient client = await listener!.AcceptTcpClientAsync(cancellation.Token);
                if (Interlocked.Increment(ref clientCount) <= MaxClients)
                    _ = ServeClient(client);
                else
                    CloseClient(client);
            }
        }
        catch (Exception exception) when (exception is OperationCanceledException or SocketException or ObjectDisposedException)
        { }
    }

    void CloseClient(TcpClient client)
    {
        Interlocked.Decrement(ref clientCount);
        client.Dispose();
    }

    async Task ServeClient(TcpClient client)
    {
        try
        {
            NetworkStream stream = client.GetStream();
            Request? request;
            using (CancellationTokenSource timeout = CreateTimeout(requestTimeout))
                request = await Request.Read(stream, timeout.Token);
            if (request is null)
                return;
            Response response = IsCrossOrigin(request, (IPEndPoint)client.Client.LocalEndPoint!)
                ? new() { statusCode = 403, message = "Forbidden" }
                : await GetResponse(request);
            using (CancellationTokenSource timeout = CreateTimeout(responseTimeout))
                await stream.WriteAsync(response.ToBytes(), timeout.Token);
            client.Client.Shutdown(SocketShutdown.Send);
            if (logRequests)
                Debug.Log($"{response.statusCode} {Printable.Escape(request.path)}");
        }
        catch (Exception exception) when (exception is IOException or OperationCanceledException or SocketException)
        {
            if (!cancellation.IsCancellationRequested)
                Debug.Log($"Lost the connection to a client of the debug server: {exception.Message}");
        }
        finally
        {
            CloseClient(client);
        }
    }

    CancellationTokenSource CreateTimeout(TimeSpan duration)
    {
        var timeout = CancellationTokenSource.CreateLinkedTokenSource(cancellation.Token);
        timeout.CancelAfter(duration);
        return timeout;
    }

    Task<Response> GetResponse(Request request)
    {
        if (!processRequestsInMainThread)
            return Task.FromResult(ProcessRequest(request));
        var completion = new TaskCompletionSource<Response>(TaskCreationOptions.RunContinuationsAsynchronously);
        mainThreadRequests.Enqueue((request, completion));
        return completion.Task.WaitAsync(cancellation.Token);
    }

    Response ProcessRequest(Request request)
    {
        var response = new Response();
        try
        {
            HandleRequest?.Invoke(request, response);
        }
        catch (Exception exception)
        {
            Debug.LogException(exception);
            return new() { statusCode = 500, message = "Internal Server Error" };
        }
        return response;
    }

    /// <summary>
    /// Returns whether a request comes from another website. Browsers send the origin of the page and the host name that the page
    /// uses. Legitimate clients use the address at which they have reached this server.
    /// </summary>
    static bool IsCrossOrigin(Request request, IPEndPoint localEndPoint)
    {
        string host = request.headers.Get("Host");
        if (request.headers.Contains("Origin") && request.headers.Get("Origin") != "http://" + host)
            return true;
        if (host == "" || !Uri.TryCreate("http://" + host, UriKind.Absolute, out Uri? hostAddress))
            return host != "";
        IPAddress localAddress = localEndPoint.Address.IsIPv4MappedToIPv6
            ? localEndPoint.Address.MapToIPv4()
            : localEndPoint.Address;
        return hostAddress.Host == "localhost"
            ? !IPAddress.IsLoopback(localAddress)
            : !IPAddress.TryParse(hostAddress.Host.Trim('[', ']'), out IPAddress? requestedAddress)
                || !requestedAddress.Equals(localAddress);
    }
}
