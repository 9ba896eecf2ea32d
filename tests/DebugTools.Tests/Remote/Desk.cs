using System.Collections.Concurrent;
using System.Net;
using System.Net.Security;
using System.Net.Sockets;
using System.Net.WebSockets;
using System.Security.Cryptography;
using System.Security.Cryptography.X509Certificates;
using System.Text;
using System.Text.Json.Nodes;

namespace DebugToolsTests.Remote;

/// <summary>A local debug desk: a WebSocket server that accepts one client after the other.</summary>
sealed class Desk : IDisposable
{
    readonly TcpListener listener = new(IPAddress.Loopback, 0);
    readonly X509Certificate2? certificate;
    volatile WebSocket? socket;

    /// <param name="isSecret">Whether to encrypt the connection, with a self-signed certificate.</param>
    public Desk(bool isSecret = false)
    {
        if (isSecret)
        {
            using var key = RSA.Create(2048);
            var request = new CertificateRequest("CN=localhost", key, HashAlgorithmName.SHA256, RSASignaturePadding.Pkcs1);
            certificate = request.CreateSelfSigned(DateTimeOffset.UtcNow.AddDays(-1), DateTimeOffset.UtcNow.AddDays(1));
        }
        listener.Start();
        _ = Task.Run(Accept);
    }

    public string Address =>
        $"{(certificate is null ? "ws" : "wss")}://localhost:{((IPEndPoint)listener.LocalEndpoint).Port}/desk";

    /// <summary>Gets whether the desk accepts several clients at the same time and ignores their close messages.</summary>
    public bool IsStubborn { get; init; }

    /// <summary>Whether the desk accepts connections without reading from them or responding.</summary>
    public volatile bool IsHung;

    /// <summary>Gets the request lines with which clients connected.</summary>
    public ConcurrentQueue<string> Greetings { get; } = [];

    /// <summary>Gets the messages of all clients.</summary>
    public ConcurrentQueue<JsonNode> Messages { get; } = [];

    public void Send(string text) =>
        socket!.SendAsync(Encoding.UTF8.GetBytes(text), WebSocketMessageType.Text, true, CancellationToken.None).Wait();

    /// <summary>Aborts the connection without a close message.</summary>
    public void Drop() => socket!.Abort();

    async Task Accept()
    {
        while (true)
        {
            TcpClient client = await listener.AcceptTcpClientAsync();
            Task serving = Serve(client);
            if (!IsStubborn)
                await serving;
        }
    }

    async Task Serve(TcpClient client)
    {
        using (client)
        {
            try
            {
                await Serve(client.GetStream());
            }
            catch (Exception)
            {
                // The client disconnected, or the test aborted the connection.
            }
        }
    }

    async Task Serve(Stream stream)
    {
        if (certificate is not null)
        {
            var secret = new SslStream(stream);
            await secret.AuthenticateAsServerAsync(certificate);
            stream = secret;
        }
        await EndOfHang();
        var head = new StringBuilder();
        while (!head.ToString().EndsWith("\r\n\r\n"))
        {
            int next = stream.ReadByte();
            if (next < 0)
                return;
            head.Append((char)next);
        }
        string[] lines = head.ToString().Split("\r\n");
        string key = lines.Single(line => line.StartsWith("Sec-WebSocket-Key:"))["Sec-WebSocket-Key:".Length..].Trim();
        string answer = Convert.ToBase64String(
            SHA1.HashData(Encoding.ASCII.GetBytes(key + "258EAFA5-E914-47DA-95CA-C5AB0DC85B11"))
        );
        await stream.WriteAsync(
            Encoding.ASCII.GetBytes(
                "HTTP/1.1 101 Switching Protocols\r\nUpgrade: websocket\r\nConnection: Upgrade\r\n"
                    + $"Sec-WebSocket-Accept: {answer}\r\n\r\n"
            )
        );
        socket = WebSocket.CreateFromStream(stream, new WebSocketCreationOptions { IsServer = true });
        Greetings.Enqueue(lines[0]);

        byte[] buffer = new byte[1 << 20];
        while (socket.State == WebSocketState.Open)
        {
            int length = 0;
            ValueWebSocketReceiveResult part;
            do
            {
                await EndOfHang();
                part = await socket.ReceiveAsync(buffer.AsMemory(length), CancellationToken.None);
                length += part.Count;
            } while (!part.EndOfMessage);
            if (part.MessageType == WebSocketMessageType.Close && IsStubborn)
                await stream.ReadExactlyAsync(buffer);
            else if (part.MessageType == WebSocketMessageType.Close)
                await socket.CloseAsync(WebSocketCloseStatus.NormalClosure, "", CancellationToken.None);
            else
                Messages.Enqueue(JsonNode.Parse(buffer.AsSpan(0, length))!);
        }
    }

    async Task EndOfHang()
    {
        while (IsHung)
            await Task.Delay(10);
    }

    public void Dispose()
    {
        listener.Stop();
        socket?.Abort();
        certificate?.Dispose();
    }
}
