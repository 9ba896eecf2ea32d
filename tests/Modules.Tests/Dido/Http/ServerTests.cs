/*
 * Tests the HTTP server with real clients (curl and Python) and with raw sockets that send exact
 * bytes. The constructor opens a server on a free local port, and the test's thread runs the
 * server by driving the shared loop. EchoRequests answers at once, while CollectRequests stores
 * requests so that a test can answer them later and in another order. SendAndReceive and
 * ReceiveToEnd read until the server closes the connection, so a test that uses them must bring
 * about that close, for example with Connection: close, invalid input or a timeout.
 */
using System.Globalization;
using System.Net.Sockets;
using System.Text;
using Modules.Dido;
using Modules.Dido.Http;
using Tests;

namespace Modules.Tests.Dido.Http;

public sealed class ServerTests : IDisposable
{
    readonly IOContext loop = new();
    readonly HttpServer server;
    readonly List<(Request Request, Exchange Exchange)> requests = [];

    public ServerTests()
    {
        server = new(loop);
        // Port 0 lets the system choose a free port, which the property Port reads back. xUnit
        // creates an instance for each test case, so tests do not share a server.
        Assert.False(server.Open("127.0.0.1", 0).Failed);
    }

    public void Dispose()
    {
        server.Dispose();
    }

    int Port => server.LocalEndpoint().Port;

    /// <summary>Responds to each request with its method, target and body.</summary>
    void EchoRequests() =>
        server.SetRequestHandler(
            (request, exchange) =>
            {
                var response = new Response(Status.OK);
                response.Header.SetField("X-Method", VerbNames.GetName(request.Header.Method));
                response.Body.Append(request.Header.Target + " ");
                // LargeBodyIsStoredOnce relies on this call adding the received body without
                // copying its bytes.
                response.Body.Extand(request.Body);
                Assert.False(exchange.Respond(response).Failed);
            }
        );

    /// <summary>
    /// The server waits for the stored exchange to be answered, so the test decides when and in
    /// which order to respond.
    /// </summary>
    void CollectRequests() => server.SetRequestHandler((request, exchange) => requests.Add((request, exchange)));

    /// <summary>Sends raw data and returns everything that the server sends until it closes the connection.</summary>
    string SendAndReceive(string input, Action? onPoll = null)
    {
        // The input is written before the loop runs. It must therefore fit into the system's
        // socket buffers, or Write would block the thread that has to read it.
        using var socket = new TcpClient("127.0.0.1", Port);
        socket.GetStream().Write(Encoding.Latin1.GetBytes(input));
        return ReceiveToEnd(socket.GetStream(), onPoll);
    }

    /// <summary>Returns everything that the server still sends until it closes the connection.</summary>
    string ReceiveToEnd(NetworkStream peer, Action? onPoll = null)
    {
        // The read must be asynchronous, because the server runs on this thread and could not
        // respond during a blocking read.
        var received = new StreamReader(peer).ReadToEndAsync();
        loop.RunUntil(() =>
        {
            // The loop evaluates this condition repeatedly, so onPoll must tolerate being called
            // before its moment has come and again after it.
            onPoll?.Invoke();
            return received.IsCompleted;
        });
        return received.Result;
    }

    [Fact]
    public void CurlReceivesResponses()
    {
        EchoRequests();
        string url = $"http://localhost:{Port}";
        Assert.Equal("/a?b ", Peer.Run(loop, "curl", "-sS", url + "/a?b"));
        Assert.Equal("/post text", Peer.Run(loop, "curl", "-sS", "-d", "text", url + "/post"));
        // Use chunks, and send a second request over the same connection.
        string text = new('x', 5000);
        string[] options = ["-sS", "-w", "%{num_connects} ", "-H", "Transfer-Encoding: chunked", "-d", text];
        // curl prints the number of new connections after each body: 1 for the first request and 0
        // for the second, which shows that the connection was reused.
        Assert.Equal($"/1 {text}1 /2 {text}0 ", Peer.Run(loop, "curl", [.. options, url + "/1", url + "/2"]));
        // The response to HEAD has the header of a GET response but no body, and the connection stays usable.
        string header = Peer.Run(loop, "curl", "-sS", "-I", url + "/1", url + "/2");
        // The GET body would be "/1 " or "/2 ", 3 bytes each. Split returns one part more than
        // there are matches.
        Assert.Equal(2, header.Split("Content-Length: 3\r\n").Length - 1);
        Assert.Contains("Server: dido", header, StringComparison.Ordinal);
    }

    [Fact]
    public void PythonClientReceivesResponses()
    {
        EchoRequests();
        // The braces are inserted as strings because this is an interpolated C# string; Python
        // receives f'/{i}' and a dictionary in plain braces. The last request asks for the
        // connection to be closed, which the response must confirm, and then the session must
        // disappear.
        string script = $"""
            import http.client
            c = http.client.HTTPConnection('127.0.0.1', {Port})
            for i in range(3):
                c.request('PUT', f'/{'{'}i{'}'}', body=b'body', headers={'{'}'Connection': 'close' if i == 2 else 'keep-alive'{'}'})
                r = c.getresponse()
                print(r.status, r.reason, r.getheader('X-Method'), r.getheader('Connection'), r.read().decode())
            """;
        Assert.Equal(
            "200 OK PUT None /0 body\n200 OK PUT None /1 body\n200 OK PUT close /2 body\n",
            Peer.Run(loop, "python3", "-c", script)
        );
        loop.RunUntil(() => server.GetSessionCount() == 0);
    }

    [Fact]
    public void PipelinedResponsesKeepOrderOfRequests()
    {
        CollectRequests();
        string received = SendAndReceive(
            "GET /1 HTTP/1.1\r\n\r\nGET /2 HTTP/1.1\r\nConnection: close\r\n\r\n",
            () =>
            {
                // The block must run once, when both requests have arrived. The entry added at its
                // end raises the count to 3, so later calls return here.
                if (requests.Count != 2)
                    return;
                Assert.Equal("127.0.0.1", requests[0].Request.Header.GetField("X-Remote-Addr").ToString());
                Assert.Equal(2, server.GetSessionStat().Single().Value["unrespond"]);
                // The second request is answered first. The server must hold this response back
                // until the first one is sent, since a client matches responses by their order.
                Assert.False(requests[1].Exchange.Respond(new(Status.NotFound)).Failed);
                // An exchange accepts one response, so a second one is refused with an error and
                // does not reach the client.
                Assert.Equal("HttpError:2:Response Invalid.", requests[1].Exchange.Respond(new()).ToString());
                Assert.False(requests[0].Exchange.Respond(new()).Failed);
                requests.Add(requests[0]);
            }
        );
        Assert.Equal(
            "HTTP/1.1 200 OK\r\nServer: dido\r\nContent-Length: 0\r\n\r\n"
                + "HTTP/1.1 404 Not Found\r\nServer: dido\r\nConnection: close\r\nContent-Length: 0\r\n\r\n",
            received
        );
        // The session is gone by now, so this gives another error than the repeated answer above.
        Assert.Equal("HttpError:1:Session Closed.", requests[0].Exchange.Respond(new()).ToString());
    }

    /// <summary>
    /// The client stops sending or sends invalid data. Earlier requests are still answered before the connection is closed.
    /// </summary>
    [Theory]
    [InlineData("", true)]
    [InlineData("nonsense\r\n\r\n", false)]
    public void EarlierRequestsAreAnsweredBeforeClose(string suffix, bool closesSendSide)
    {
        CollectRequests();
        using var peer = new TcpClient("127.0.0.1", Port);
        peer.Client.Send(Encoding.ASCII.GetBytes("GET /1 HTTP/1.1\r\n\r\nGET /2 HTTP/1.1\r\n\r\n" + suffix));
        using NetworkStream stream = peer.GetStream();
        // This ends the sending direction; the peer can still receive the responses.
        if (closesSendSide)
            peer.Client.Shutdown(SocketShutdown.Send);
        loop.RunUntil(() => requests.Count == 2);
        loop.RunFor(Modules.Chrono.Duration.FromMilliseconds(50)); // usually long enough to read the end, too
        foreach (var (_, exchange) in requests)
            Assert.False(exchange.Respond(new(Status.NoContent)).Failed);
        // The first response must not announce the close, because another one follows. The last
        // one does, although neither request asked for it.
        Assert.Equal(
            "HTTP/1.1 204 No Content\r\nServer: dido\r\n\r\nHTTP/1.1 204 No Content\r\nServer: dido\r\nConnection: close\r\n\r\n",
            ReceiveToEnd(stream)
        );
    }

    [Fact]
    public void ExceptionInHandlerIsAnsweredWithServerError()
    {
        server.SetRequestHandler(
            (request, exchange) =>
            {
                if (request.Header.Target == "/bad")
                    throw new InvalidOperationException("mine");
                exchange.Respond(new());
            }
        );
        using var peer = new TcpClient("127.0.0.1", Port);
        peer.Client.Send("GET /bad HTTP/1.1\r\n\r\nGET / HTTP/1.1\r\nConnection: close\r\n\r\n"u8);
        // The condition is never true, so the exception from the handler is what ends this run. It
        // must reach the caller of the loop and not be swallowed.
        Assert.Throws<InvalidOperationException>(() => loop.RunUntil(() => false));
        // The loop runs again here. The client must still receive an error for the failed request
        // and the normal response to the next one on the same connection.
        Assert.Matches("^HTTP/1.1 500 Internal Server Error\r\n(.*\r\n)+HTTP/1.1 200 OK\r\n", ReceiveToEnd(peer.GetStream()));
    }

    /// <summary>
    /// Clients that never send data must be disconnected. On a secure server, they only count as sessions after the TLS
    /// handshake.
    /// </summary>
    [Fact]
    public void SilentClientsOfSecureServerAreDisconnected()
    {
        using var secure = new HttpsServer(loop, new(Modules.Dido.TlsMethod.tls_server));
        secure.SetSessionTimeout(1);
        Assert.False(secure.Open("127.0.0.1", 0).Failed);
        using var peer = new TcpClient("127.0.0.1", secure.LocalEndpoint().Port);
        // Poll reports a readable socket both for data and for a closed connection. The result 0
        // of Receive then proves the close.
        loop.RunUntil(() => peer.Client.Poll(0, SelectMode.SelectRead));
        Assert.Equal(0, peer.Client.Receive(new byte[1]));
    }

    [Theory]
    [InlineData(
        "POST / HTTP/1.1\r\nContent-Length: 4\r\nTransfer-Encoding: chunked\r\n\r\n0\r\n\r\nGET /smuggled HTTP/1.1\r\n\r\n"
    )]
    [InlineData("GET / HTTP/1.1\nHost: x\n\n")]
    [InlineData("\x16\x03\x01\x02\x00")]
    [InlineData("POST / HTTP/1.1\r\nContent-Length: 999999999\r\n\r\n")]
    public void InvalidRequestEndsSession(string input)
    {
        EchoRequests();
        // The handler would echo whatever request gets through, so an empty result shows that none
        // did, not even /smuggled, and that no error response is sent. The case with a length of
        // 999999999 must fail on its header alone, since no body follows.
        Assert.Equal("", SendAndReceive(input));
        Assert.Equal(0, server.GetSessionCount());
    }

    [Fact]
    public void FlushResponseAnswersOverdueRequests()
    {
        CollectRequests();
        string received = SendAndReceive(
            "GET /1 HTTP/1.1\r\n\r\n",
            () =>
            {
                // The response announces the end of the connection, even to a client that would keep it open.
                server.FlushResponse(Modules.Chrono.Duration.FromMilliseconds(60_000));
                // With a limit of -1 ms, even a request that has just arrived is overdue, so the
                // test needs no waiting. The call has to wait until the handler has stored the
                // request.
                if (requests.Count == 1)
                    server.FlushResponse(Modules.Chrono.Duration.FromMilliseconds(-1));
            }
        );
        Assert.StartsWith("HTTP/1.1 408 Request Timeout\r\n", received);
        Assert.Contains("Connection: close\r\n", received, StringComparison.Ordinal);
    }

    [Fact]
    public void ExpectContinueIsAnsweredAfterPreviousRequest()
    {
        CollectRequests();
        using var peer = new TcpClient("127.0.0.1", Port);
        peer.Client.Send("GET /1 HTTP/1.1\r\n\r\nPUT /2 HTTP/1.1\r\nContent-Length: 2\r\nExpect: 100-Continue\r\n\r\n"u8);
        // The second request is not handed to the handler yet, because its body is missing.
        loop.RunUntil(() => requests.Count == 1);
        // The peer first receives the response to the previous request.
        requests[0].Exchange.Respond(new());
        // If 100 Continue came before the response to /1, the client would take it as belonging to
        // that request.
        string expected = "HTTP/1.1 200 OK\r\nServer: dido\r\nContent-Length: 0\r\n\r\nHTTP/1.1 100 Continue\r\n\r\n";
        var received = new byte[expected.Length];
        loop.RunUntil(() => peer.Available >= expected.Length);
        peer.GetStream().ReadExactly(received);
        Assert.Equal(expected, Encoding.ASCII.GetString(received));

        // The client sends the body after the permission, which completes the second request.
        peer.Client.Send("ab"u8);
        loop.RunUntil(() => requests.Count == 2);
        Assert.Equal("ab", requests[1].Request.Body.Peek().ToString());
    }

    /// <summary>
    /// The server must not read more requests from a client that does not read the responses. Otherwise, the responses would
    /// accumulate in memory.
    /// </summary>
    [Fact]
    public void ServerStopsReadingFromClientThatDoesNotRead()
    {
        const int RequestCount = 100;
        // The responses share one array of 1 MiB, so 100 of them need little memory in the test
        // itself. Zero bytes decode to one character each, so the length of the received text can
        // be compared with the number of bytes.
        byte[] body = new byte[1 << 20];
        int responseCount = 0;
        server.SetRequestHandler(
            (_, exchange) =>
            {
                responseCount++;
                var response = new Response(Status.OK);
                response.Body.Append(new Slice(body, 0, body.Length));
                exchange.Respond(response);
            }
        );
        using var peer = new TcpClient("127.0.0.1", Port);
        string finalRequest = "GET / HTTP/1.1\r\nConnection: close\r\n\r\n";
        peer.GetStream()
            .Write(
                Encoding.ASCII.GetBytes(
                    string.Concat(Enumerable.Repeat("GET / HTTP/1.1\r\n\r\n", RequestCount - 1)) + finalRequest
                )
            );
        loop.RunUntil(() => responseCount > 0);
        loop.Restart();
        // PollOne returns 0 when no handler is ready. After this, the server has gone as far as it
        // can while the peer does not read, and at most 33 of the 100 requests may have been
        // handled.
        while (loop.PollOne() > 0) { }
        // The operating system buffers a few megabytes for the peer.
        Assert.InRange(responseCount, 1, RequestCount / 3);

        // Reading frees the buffers, so the server must resume and answer the remaining requests.
        Assert.True(ReceiveToEnd(peer.GetStream()).Length > RequestCount * body.Length);
        Assert.Equal(RequestCount, responseCount);
    }

    /// <summary>
    /// Three peers fill the memory almost to the limit, each with less than a single peer may use. The next peer is served, and
    /// one of the three is disconnected.
    /// </summary>
    /// <param name="end">The end of each request. A complete request takes memory until it is answered.</param>
    [Theory]
    [InlineData("")]
    [InlineData("0\r\n\r\n")]
    public void PeersThatUseTheMostMemoryAreDisconnected(string end)
    {
        // POST requests stay unanswered and so keep their memory, even when they are complete. The
        // PUT of the fourth peer gets a response.
        server.SetRequestHandler(
            (request, exchange) =>
            {
                if (request.Header.Method == Verb.Put)
                    exchange.Respond(new());
            }
        );
        const int ChunkCost = 256;
        // Each chunk carries one byte but is counted here with 256. Leaving out 20 chunks per peer
        // keeps the three together about 3 * 20 * 256 = 15,360 bytes below the maximum, which the
        // 50,000 bytes of the next peer then exceed.
        long chunks = Engine.Limits.UnansweredRequests.Maximum / 3 / ChunkCost - 20;
        byte[] body = Encoding.ASCII.GetBytes(string.Concat(Enumerable.Repeat("1\r\nx\r\n", (int)chunks)) + end);
        var peers = Enumerable.Range(0, 3).Select(_ => new TcpClient("127.0.0.1", Port)).ToList();
        // The writes are asynchronous because they exceed what the system buffers: the loop must
        // read on this thread while they proceed.
        var writes = peers.ConvertAll(async peer =>
        {
            await peer.GetStream().WriteAsync("POST / HTTP/1.1\r\nTransfer-Encoding: chunked\r\n\r\n"u8.ToArray());
            await peer.GetStream().WriteAsync(body);
        });
        loop.RunUntil(() => writes.All(write => write.IsCompletedSuccessfully));
        loop.Restart();
        // Written data can still wait in the system's buffers, so the server reads it before the
        // sessions are counted.
        while (loop.PollOne() > 0) { }
        Assert.Equal(3, server.GetSessionCount());

        using var next = new TcpClient("127.0.0.1", Port);
        // One byte of the announced 50001 is held back, so this request stays open while the
        // sessions are counted.
        next.GetStream()
            .Write(
                Encoding.ASCII.GetBytes(
                    "PUT / HTTP/1.1\r\nConnection: close\r\nContent-Length: 50001\r\n\r\n" + new string('x', 50_000)
                )
            );
        // The count must first rise to 4 with the new peer and then fall to 3. The response below
        // shows that the new peer is not the one that was disconnected.
        loop.RunUntil(() => server.GetSessionCount() == 4);
        loop.RunUntil(() => server.GetSessionCount() == 3);
        next.GetStream().Write("x"u8);
        Assert.StartsWith("HTTP/1.1 200 OK", ReceiveToEnd(next.GetStream()));
        peers.ForEach(peer => peer.Dispose());
    }

    [Fact]
    public void IdleSessionsAreClosed()
    {
        // Set the timeout with the response, so that a slow computer has enough time for the request.
        server.SetRequestHandler(
            (_, exchange) =>
            {
                server.SetSessionTimeout(1);
                exchange.Respond(new());
            }
        );
        // The request does not ask for a close, so the read ends because the idle session times
        // out.
        Assert.StartsWith("HTTP/1.1 200 OK", SendAndReceive("GET / HTTP/1.1\r\n\r\n"));
    }

    /// <summary>A large body must be stored only once while the server receives and returns it.</summary>
    [Fact]
    public void LargeBodyIsStoredOnce()
    {
        const int Size = 100_000_000;
        using var directory = new TempDirectory();
        string file = directory["large"];
        // Setting the length creates the large file without writing its contents.
        using (FileStream stream = File.OpenWrite(file))
            stream.SetLength(Size);
        EchoRequests();
        // The counter covers this thread, which is also the one that runs the server.
        long initialBytes = GC.GetAllocatedBytesForCurrentThread();
        string url = $"http://localhost:{Port}/";
        string[] options = ["-sS", "-T", file, "-o", "/dev/null", "-w", "%{size_download}"];
        string received = Peer.Run(loop, "curl", [.. options, url]);
        long allocated = GC.GetAllocatedBytesForCurrentThread() - initialBytes;
        // The URL ends with a slash, so curl appends the file name, and the echoed body is
        // "/large", a space and the data: 100,000,000 + 5 + 2 bytes.
        Assert.Equal(Size + Path.GetFileName(file).Length + 2, int.Parse(received, CultureInfo.InvariantCulture));
        // The lower bound shows that the body was counted at all; the upper bound leaves no room
        // for a second copy.
        Assert.InRange(allocated, Size, Size * 1.1);
    }
}
