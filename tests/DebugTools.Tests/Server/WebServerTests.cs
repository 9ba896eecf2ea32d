using System.Net;
using System.Net.Sockets;
using System.Text;
using Engine;
using EngineTests;
using VoskEngine;

namespace DebugToolsTests.Server;

public sealed class WebServerTests : EngineTest
{
    readonly WebServer server = new(IPAddress.Loopback, 8080) { logRequests = false };

    public WebServerTests()
    {
        server.HandleRequest += (request, response) =>
        {
            Assert.True(MainThread.IsCurrent);
            (response.statusCode, response.message) = (200, "OK");
            response.Write($"{request.method} {request.query ?? "nothing"}");
        };
        server.Start();
    }

    const string Form = "content-type: Application/x-www-form-urlencoded\r\n";

    [Theory]
    [InlineData("POST / HTTP/1.1\r\nHost: localhost\r\n" + Form + "content-length: 5\r\n\r\nwhere", "200 OK", "POST where")]
    [InlineData("POST / HTTP/1.1\n" + Form + "Content-Length: 2\n\né", "200 OK", "POST é")]
    [InlineData("POST / HTTP/1.1\r\n" + Form + "Content-Length: 0\r\n\r\n", "200 OK", "POST ")]
    [InlineData("POST / HTTP/1.1\r\n" + Form + "\r\n", "200 OK", "POST nothing")]
    [InlineData("GET / HTTP/1.1\r\nHost: 127.0.0.1:8080\r\nOrigin: http://127.0.0.1:8080\r\n\r\n", "200 OK", "GET nothing")]
    [InlineData("GET / HTTP/1.1\r\nHost: village.example\r\n\r\n", "403 Forbidden", "")]
    [InlineData("GET / HTTP/1.1\r\nHost: 10.0.0.1\r\n\r\n", "403 Forbidden", "")]
    [InlineData("GET / HTTP/1.1\r\nHost: localhost\r\nOrigin: https://village.example\r\n\r\n", "403 Forbidden", "")]
    [InlineData("GET / HTTP/1.1\r\nHost: localhost\r\nOrigin: null\r\n\r\n", "403 Forbidden", "")]
    [InlineData("GET /\r\n\r\n", null, null)]
    [InlineData("POST / HTTP/1.1\r\nContent-Length: 2000000000\r\n\r\n", null, null)]
    [InlineData("POST / HTTP/1.1\r\nContent-Length: -1\r\n\r\n", null, null)]
    public void RequestIsAnsweredOrRejected(string request, string? status, string? body)
    {
        string expected = status is null
            ? ""
            : $"HTTP/1.1 {status}\r\nConnection: Close\r\nContent-Length: {Encoding.UTF8.GetByteCount(body!)}\r\n\r\n{body}";
        Assert.Equal(expected, SendRequest(request));
    }

    [Fact]
    public void SecondServerUsesNextPort()
    {
        using var second = new WebServer(IPAddress.Loopback, server.port);
        second.Start();
        Assert.True(second.port > server.port);
    }

    string SendRequest(string request)
    {
        Task<string> response = SendRequest(server.port, request);
        RunFramesUntil(() =>
        {
            server.ProcessRequests();
            return response.IsCompleted;
        });
        return response.Result;
    }

    /// <summary>Sends a request byte by byte and returns the response.</summary>
    static Task<string> SendRequest(int port, string request) =>
        Task.Run(async () =>
        {
            using var client = new TcpClient { NoDelay = true };
            await client.ConnectAsync(IPAddress.Loopback, port);
            NetworkStream stream = client.GetStream();
            foreach (byte value in Encoding.UTF8.GetBytes(request))
                await stream.WriteAsync(new[] { value });
            return await new StreamReader(stream).ReadToEndAsync();
        });

    public override void Dispose()
    {
        server.Dispose();
        base.Dispose();
    }
}
