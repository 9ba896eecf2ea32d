/*
 * Tests the HTTP client against a Python file server and against a raw TCP listener whose replies
 * are written byte by byte in the test. Requests report to RecordResponse, which turns the outcome
 * into a string in the shared list responses. The callbacks run while the test drives the shared
 * loop, so a test starts requests, runs the loop until the list has the expected length, and then
 * compares the strings. Connect supplies a connected client together with the server's end of the
 * connection.
 */
using System.Net;
using System.Net.Sockets;
using System.Text;
using Modules.Chrono;
using Modules.Dido;
using Modules.Dido.Http;
using Tests;
using HttpClient = Modules.Dido.Http.HttpClient;

namespace Modules.Tests.Dido.Http;

public sealed class ClientTests : IDisposable
{
    readonly IOContext loop = new();
    readonly TcpListener listener = new(IPAddress.Loopback, 0);
    readonly List<Socket> accepted = [];
    readonly List<string> responses = [];

    public ClientTests() => listener.Start();

    public void Dispose()
    {
        accepted.ForEach(socket => socket.Dispose());
        listener.Dispose();
    }

    /// <summary>
    /// The error, if any, comes first, then the numeric status and the body: "200 content" for a
    /// success, "HttpError:1000:Timeout. 408 " for a timeout with an empty body.
    /// </summary>
    void RecordResponse(ErrorCode error, Response response) =>
        responses.Add($"{(error.Failed ? error + " " : "")}{(int)response.Header.Result} {response.Body.Peek()}");

    (HttpClient Client, Socket Peer) Connect()
    {
        var client = new HttpClient(loop);
        client.Connect((IPEndPoint)listener.LocalEndpoint, null);
        // The operating system completes the handshake for a listening socket, so the client gets
        // established before the connection is accepted, and AcceptSocket then returns without
        // blocking the loop's thread.
        loop.RunUntil(() => client.Status() == ConnStatus.Established);
        // Keep a reference, because a garbage-collected socket closes its connection.
        accepted.Add(listener.AcceptSocket());
        return (client, accepted[^1]);
    }

    [Fact]
    public void PythonServerAnswersRequests()
    {
        using var directory = new TempDirectory();
        directory.WriteFile("a.txt", "content"u8);
        using var peer = new Peer("python3", "-c", FileServerScript, directory.Path);
        int port = peer.ReadNumber();

        // Nothing runs this separate loop, so the request must not report a response. Otherwise,
        // it would take the place of the first expected one.
        HttpModule.Get(new IOContext(), "http://nobody", RecordResponse, Duration.FromMilliseconds(0));
        HttpModule.Get(loop, $"http://localhost:{port}/a.txt", RecordResponse, Duration.FromMilliseconds(60_000));
        loop.RunUntil(() => responses.Count == 1);
        // The server announces the 7 bytes of the file in its answer to HEAD but sends no body, so
        // the client must not wait for one.
        HttpModule.Request(
            loop,
            $"127.0.0.1:{port}",
            new Request(new(Verb.Head, "/a.txt")),
            RecordResponse,
            Duration.FromMilliseconds(60_000)
        );
        loop.RunUntil(() => responses.Count == 2);
        HttpModule.Get(
            loop,
            new IPEndPoint(IPAddress.Loopback, port),
            "/missing",
            RecordResponse,
            Duration.FromMilliseconds(60_000)
        );
        loop.RunUntil(() => responses.Count == 3);

        Assert.Equal("200 content", responses[0]);
        Assert.Equal("200 ", responses[1]);
        Assert.StartsWith("404 <!DOCTYPE", responses[2]);
    }

    /// <summary>
    /// Port 0 lets the system choose a free port, which the script prints for ReadNumber. Without
    /// flush, the number would stay in Python's output buffer, because serve_forever does not
    /// return. With -c, the first argument after the script is sys.argv[1].
    /// </summary>
    const string FileServerScript = """
        import http.server, sys, functools
        handler = functools.partial(http.server.SimpleHTTPRequestHandler, directory=sys.argv[1])
        server = http.server.ThreadingHTTPServer(('127.0.0.1', 0), handler)
        print(server.server_port, flush=True)
        server.serve_forever()
        """;

    [Fact]
    public void HttpsRequestIsNotSentUnencrypted()
    {
        foreach (string scheme in (string[])["https", "HTTPS"])
            HttpModule.Get(
                loop,
                $"{scheme}://{listener.LocalEndpoint}/secret",
                RecordResponse,
                Duration.FromMilliseconds(60_000)
            );
        loop.RunUntil(() => responses.Count == 2);

        Assert.All(
            responses,
            response => Assert.Equal("system:93:Protocol not supported 0 system:93:Protocol not supported", response)
        );
        // The listener is the address in both URLs, so a pending connection would mean that the
        // client had tried to send the request in plain text.
        Assert.False(listener.Pending());
    }

    [Fact]
    public void ResponsesAreAssignedToRequestsInOrder()
    {
        var (client, peer) = Connect();
        // The client is already connected, so this call fails and changes nothing.
        client.Connect("http://elsewhere/", null);
        var customRequest = new Request(new(Verb.Get, "/2"));
        customRequest.Header.SetField("user-agent", "mine");
        client.Request(new(new(Verb.Get, "/1")), RecordResponse, Duration.FromMilliseconds(60_000));
        client.Request(customRequest, RecordResponse, Duration.FromMilliseconds(60_000));
        // The loop has not run since the requests were made, so both are still open and within
        // their time.
        Assert.Equal((2, 2), (client.Unresponded(), client.Unexpired()));

        // The client adds the fields that are missing and keeps the user agent that the second
        // request brings. That field was set before the request was handed over, so it precedes
        // Host there.
        string expected =
            $"GET /1 HTTP/1.1\r\nHost: {listener.LocalEndpoint}\r\nUser-Agent: dido\r\nContent-Length: 0\r\n\r\n"
            + $"GET /2 HTTP/1.1\r\nUser-Agent: mine\r\nHost: {listener.LocalEndpoint}\r\nContent-Length: 0\r\n\r\n";
        var received = new byte[expected.Length];
        loop.RunUntil(() => peer.Available >= expected.Length);
        peer.Receive(received);
        Assert.Equal(expected, Encoding.UTF8.GetString(received));
        // An informational response does not complete a request. The last response ends with the connection.
        peer.Send("HTTP/1.1 103 Early Hints\r\n\r\nHTTP/1.1 200 OK\r\nContent-Length: 1\r\n\r\naHTTP/1.1 200 OK\r\n\r\nbc"u8);
        // The second 200 response has no Content-Length, so its body "bc" is complete only when
        // the connection closes.
        peer.Close();
        loop.RunUntil(() => responses.Count == 2);
        Assert.Equal(["200 a", "200 bc"], responses);
        Assert.Equal(ConnStatus.Closed, client.Status());
    }

    [Fact]
    public void LateResponseIsNotAssignedToNextRequest()
    {
        var (client, peer) = Connect();
        client.Request(new(), RecordResponse, Duration.FromMilliseconds(1));
        client.Request(new(), RecordResponse, Duration.FromMilliseconds(60_000));
        loop.RunUntil(() => responses.Count == 1);
        Assert.Equal(["HttpError:1000:Timeout. 408 "], responses);
        // The expired request still counts as unresponded, because its response can arrive later
        // and must then be matched to it and dropped.
        Assert.Equal((2, 1), (client.Unresponded(), client.Unexpired()));

        peer.Send("HTTP/1.1 200 OK\r\nContent-Length: 4\r\n\r\nlateHTTP/1.1 200 OK\r\nContent-Length: 4\r\n\r\nnext"u8);
        loop.RunUntil(() => responses.Count == 2);
        Assert.Equal("200 next", responses[1]);
    }

    /// <summary>
    /// Requests that were pending on the old connection fail later, which must not affect the new connection.
    /// </summary>
    [Fact]
    public void ClosedClientCanConnectToAnotherServer()
    {
        var client = new HttpClient(loop);
        using var closedPort = new ClosedPort();
        client.Connect(closedPort.Address, null);
        client.Request(new(), RecordResponse, Duration.FromMilliseconds(60_000));
        client.Close();
        client.Connect((IPEndPoint)listener.LocalEndpoint, null);
        client.Request(new(), RecordResponse, Duration.FromMilliseconds(60_000));
        // This blocks the thread that would run the loop, so it relies on Connect having started
        // the handshake without the loop.
        accepted.Add(listener.AcceptSocket());
        accepted[0].Send("HTTP/1.1 200 OK\r\nContent-Length: 3\r\n\r\nnew"u8);
        loop.RunUntil(() => responses.Count == 2);
        Assert.Equal(["system:125:Operation canceled 0 system:125:Operation canceled", "200 new"], responses);
    }

    [Fact]
    public void PendingRequestsFailWithTheirConnection()
    {
        var (client, peer) = Connect();
        for (int i = 0; i < 2; i++)
            client.Request(new(), RecordResponse, Duration.FromMilliseconds(60_000));
        peer.Send("nonsense\r\n"u8);
        loop.RunUntil(() => responses.Count == 2);
        // Once the input is invalid, later responses can no longer be found in it, so both
        // requests fail, not just the first.
        Assert.All(responses, response => Assert.StartsWith("HttpError:8:HPE_INVALID_CONSTANT 0 HttpError:8:", response));

        responses.Clear();
        using var closedPort = new ClosedPort();
        // The parse error has ended the connection, so the same client can connect again.
        client.Connect(closedPort.Address, null);
        client.Request(new(), RecordResponse, Duration.FromMilliseconds(60_000));
        loop.RunUntil(() => responses.Count == 1);
        Assert.StartsWith("system:111:Connection refused", responses[0]);
    }
}
