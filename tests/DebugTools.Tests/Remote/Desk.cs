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

    /// <param name="isEncrypted">Whether to encrypt the connection, with a self-signed certificate.</param>
    public Desk(bool isEncrypted = false)
    {
        if (isEncrypted)
        {
            using var key = RSA.Create(2048);
            var request = new CertificateRequest("CN=localhost", key, HashAlgorithmName.SHA256, RSASignaturePadding.Pkcs1);
            certificate = request.CreateSelfSigned(DateTimeOffset.UtcNow.AddDays(-1), DateTimeOffset.UtcNow.AddDays(1));
        }
        listener.Start();
        _ = Task.Run(AcceptClients);
    }

    public string Address =>
        $"{(certificate is null ? "ws" : "wss")}://localhost:{((IPEndPoint)listener.LocalEndpoint).Port}/desk";

    /// <summary>Gets whether the desk accepts several clients at the same time and ignores their close messages.</summary>
    public bool IgnoresClose { get; init; }

    /// <summary>Whether the desk accepts connections without reading from them or responding.</summary>
    public volatile bool IsHung;

    /// <summary>Gets the request lines with which clients connected.</summary>
    public ConcurrentQueue<string> RequestLines { get; } = [];

    /// <summary>Gets the messages of all clients.</summary>
    public ConcurrentQueue<JsonNode> Messages { get; } = [];

    public void Send(string text) =>
        socket!.SendAsync(Encoding.UTF8.GetBytes(text), WebSocketMessageType.Text, true, CancellationToken.None).Wait();

    /// <summary>Aborts the connection without a close message.</summary>
    public void Abort() => socket!.Abort();

    async Task AcceptClients()
    {
        while (true)
        {
            TcpClient client = await listener.AcceptTcpClientAsync();
            Task connection = Serve(client);
            if (!IgnoresClose)
                await connection;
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
            var encryptedStream = new SslStream(stream);
            await encryptedStream.AuthenticateAsServerAsync(certificate);
            stream = encryptedStream;
        }
        await WaitWhileHung();
        var header = new StringBuilder();
        while (!header.ToString().EndsWith("\r\n\r\n"))
        {
            int next = stream.ReadByte();
            if (next < 0)
                return;
            header.Append((char)next);
        }
        string[] lines = header.ToString().Split("\r\n");
        string key = lines.Single(line => line.StartsWith("Sec-WebSocket-Key:"))["Sec-WebSocket-Key:".Length..].Trim();
        string acceptKey = Convert.ToBase64String(
            SHA1.HashData(Encoding.ASCII.GetBytes(key + "258EAFA5-E914-47DA-95CA-C5AB0DC85B11"))
        );
        await stream.WriteAsync(
            Encoding.ASCII.GetBytes(
                "HTTP/1.1 101 Switching Protocols\r\nUpgrade: websocket\r\nConnection: Upgrade\r\n"
                    + $"Sec-WebSocket-Accept: {acceptKey}\r\n\r\n"
            )
        );
        socket = WebSocket.CreateFromStream(stream, new WebSocketCreationOptions { IsServer = true });
        RequestLines.Enqueue(lines[0]);

        byte[] buffer = new byte[1 << 20];
        while (socket.State == WebSocketState.Open)
        {
            int length = 0;
            ValueWebSocketReceiveResult chunk;
            do
            {
                await WaitWhileHung();
                chunk = await socket.ReceiveAsync(buffer.AsMemory(length), CancellationToken.None);
                length += chunk.Count;
            } while (!chunk.EndOfMessage);
            if (chunk.MessageType == WebSocketMessageType.Close && IgnoresClose)
                await stream.ReadExactlyAsync(buffer);
            else if (chunk.MessageType == WebSocketMessageType.Close)
                await socket.CloseAsync(WebSocketCloseStatus.NormalClosure, "", CancellationToken.None);
            else
                Messages.Enqueue(JsonNode.Parse(buffer.AsSpan(0, length))!);
        }
    }

    async Task WaitWhileHung()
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
