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
    const int MostClients = 32;

    static readonly TimeSpan longestRequest = TimeSpan.FromSeconds(10);
    static readonly TimeSpan longestAnswer = TimeSpan.FromSeconds(60);

    readonly ConcurrentQueue<(Request Request, TaskCompletionSource<Response> Answer)> mainThreadRequests = [];
    readonly CancellationTokenSource closing = new();
    TcpListener? listener;
    int clients;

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
            catch (SocketException fault)
                when (fault.SocketErrorCode is SocketError.AddressAlreadyInUse or SocketError.AccessDenied
                    && port < IPEndPoint.MaxPort
                )
            {
                port++;
            }
        }
        Debug.Log(port);
        _ = Task.Run(Accept);
    }

    /// <summary>Handles the received requests. Must be called on the main thread in every frame.</summary>
    public void ProcessRequests()
    {
        while (mainThreadRequests.TryDequeue(out var waiting))
            waiting.Answer.SetResult(ProcessRequest(waiting.Request));
    }

    /// <summary>Stops the server. Pending requests are not answered.</summary>
    public void Stop()
    {
        closing.Cancel();
        listener?.Stop();
        mainThreadRequests.Clear();
    }

    public void Dispose() => Stop();

    async Task Accept()
    {
        try
        {
            while (true)
            {
                TcpClient client = await listener!.AcceptTcpClientAsync(closing.Token);
                if (Interlocked.Increment(ref clients) <= MostClients)
                    _ = Serve(client);
                else
                    Leave(client);
            }
        }
        catch (Exception fault) when (fault is OperationCanceledException or SocketException or ObjectDisposedException) { }
    }

    void Leave(TcpClient client)
    {
        Interlocked.Decrement(ref clients);
        client.Dispose();
    }

    async Task Serve(TcpClient client)
    {
        try
        {
            NetworkStream stream = client.GetStream();
            Request? request;
            using (CancellationTokenSource time = Limit(longestRequest))
                request = await Request.Read(stream, time.Token);
            if (request is null)
                return;
            Response response = IsForeign(request, (IPEndPoint)client.Client.LocalEndPoint!)
                ? new() { statusCode = 403, message = "Forbidden" }
                : await Answer(request);
            using (CancellationTokenSource time = Limit(longestAnswer))
                await stream.WriteAsync(response.ToBytes(), time.Token);
            client.Client.Shutdown(SocketShutdown.Send);
            if (logRequests)
                Debug.Log($"{response.statusCode} {Printable.Quote(request.path)}");
        }
        catch (Exception fault) when (fault is IOException or OperationCanceledException or SocketException)
        {
            if (!closing.IsCancellationRequested)
                Debug.Log($"Lost the connection to a client of the debug server: {fault.Message}");
        }
        finally
        {
            Leave(client);
        }
    }

    CancellationTokenSource Limit(TimeSpan time)
    {
        var limit = CancellationTokenSource.CreateLinkedTokenSource(closing.Token);
        limit.CancelAfter(time);
        return limit;
    }

    Task<Response> Answer(Request request)
    {
        if (!processRequestsInMainThread)
            return Task.FromResult(ProcessRequest(request));
        var answer = new TaskCompletionSource<Response>(TaskCreationOptions.RunContinuationsAsynchronously);
        mainThreadRequests.Enqueue((request, answer));
        return answer.Task.WaitAsync(closing.Token);
    }

    Response ProcessRequest(Request request)
    {
        var response = new Response();
        try
        {
            HandleRequest?.Invoke(request, response);
        }
        catch (Exception fault)
        {
            Debug.LogException(fault);
            return new() { statusCode = 500, message = "Internal Server Error" };
        }
        return response;
    }

    /// <summary>
    /// Returns whether a request comes from another website. Browsers send the origin of the page and the host name that the page
    /// uses. Legitimate clients use the address at which they have reached this server.
    /// </summary>
    static bool IsForeign(Request request, IPEndPoint reached)
    {
        string host = request.headers.Get("Host");
        if (request.headers.Contains("Origin") && request.headers.Get("Origin") != "http://" + host)
            return true;
        if (host == "" || !Uri.TryCreate("http://" + host, UriKind.Absolute, out Uri? named))
            return host != "";
        IPAddress own = reached.Address.IsIPv4MappedToIPv6 ? reached.Address.MapToIPv4() : reached.Address;
        return named.Host == "localhost"
            ? !IPAddress.IsLoopback(own)
            : !IPAddress.TryParse(named.Host.Trim('[', ']'), out IPAddress? asked) || !asked.Equals(own);
    }
}
