/*
 * Acts as a WebSocket server on the loopback interface, to which the client of the same process
 * connects, and times how fast a requested file arrives. Run creates the file, starts the listener
 * and the client, and calls Receive twice: the first transfer is a warm-up, the second one is
 * reported. Both use one connection, which the first call accepts and the socket field keeps.
 */
using System.Diagnostics;
using System.Net;
using System.Net.Sockets;
using System.Net.WebSockets;
using System.Security.Cryptography;
using System.Text;
using Engine;
using Pellix;

namespace Benchmarks.DebugTools;

/// <summary>
/// Measures the speed at which the client sends a large file to the debug desk, and the memory that the transfer needs.
/// </summary>
public sealed class DeskFileTransfer : Benchmark
{
    /// <summary>
    /// These are 419,430,400 bytes, or 419.4 MB in the report, which divides by 1e6. The goal of
    /// 100 MB/s therefore allows about 4.2 seconds.
    /// </summary>
    const int Size = 400 << 20;

    public override void Run()
    {
        MainThread.Claim();
        string file = Path.Combine(Application.persistentDataPath, "large.bin");
        using (FileStream stream = File.Create(file))
            stream.SetLength(Size);
        // Port 0 lets the system choose a free port. It is known only after Start, so the address
        // for the client is built afterwards.
        var listener = new TcpListener(IPAddress.Loopback, 0);
        listener.Start();
        API.Start(new LocalSettings($"ws://127.0.0.1:{((IPEndPoint)listener.LocalEndpoint).Port}/"), null);
        Receive(listener, file);
        // Taken after the warm-up, so that only memory beyond that of the first transfer counts.
        // Client and receiver share the process, so the value includes both.
        long initialBytes = Environment.WorkingSet;
        var (seconds, maxMemory) = Receive(listener, file);
        Report("transfer rate of a file", Size / 1e6 / seconds, "MB/s", 100, isMinimum: true);
        Report("    additional memory", (maxMemory - initialBytes) / 1e6, "MB", 20);
        File.Delete(file);
    }

    WebSocket? socket;

    (double Seconds, long MaxMemory) Receive(TcpListener listener, string file)
    {
        socket ??= Accept(listener.AcceptTcpClient().GetStream());
        string request = $$"""{"requestId":1,"params":{"path":"{{file}}","action":"get"},"method":"v1.fileAction.request"}""";
        long start = Stopwatch.GetTimestamp();
        socket.SendAsync(Encoding.UTF8.GetBytes(request), WebSocketMessageType.Text, true, default).Wait();
        byte[] buffer = new byte[1 << 18];
        long maxMemory = 0;
        for (int messages = 0; ; messages++)
        {
            int length = 0;
            ValueWebSocketReceiveResult result;
            // A message can arrive in pieces. Each piece is stored behind the previous one until
            // the end of the message, so a whole message has to fit into the 262,144 bytes of the
            // buffer.
            do
            {
                result = socket.ReceiveAsync(buffer.AsMemory(length), default).AsTask().GetAwaiter().GetResult();
                length += result.Count;
            } while (!result.EndOfMessage);
            if (messages % 200 == 0)
                maxMemory = Math.Max(maxMemory, Environment.WorkingSet);
            // A short message with this text ends the transfer. The length is checked first, so
            // that large messages are not searched.
            if (length < 1000 && buffer.AsSpan(0, length).IndexOf(" suc"u8) >= 0)
                return (Stopwatch.GetElapsedTime(start).TotalSeconds, maxMemory);
        }
    }

    static WebSocket Accept(Stream stream)
    {
        // Reads single bytes to stop exactly after the empty line. A larger read could take bytes
        // that belong to the first WebSocket message.
        var header = new StringBuilder();
        while (!header.ToString().EndsWith("\r\n\r\n"))
            header.Append((char)stream.ReadByte());
        string key = header.ToString().Split("Sec-WebSocket-Key: ")[1].Split('\r')[0];
        string acceptKey = Convert.ToBase64String(
            SHA1.HashData(Encoding.ASCII.GetBytes(key + "258EAFA5-E914-47DA-95CA-C5AB0DC85B11"))
        );
        stream.Write(
            Encoding.ASCII.GetBytes(
                "HTTP/1.1 101 Switching Protocols\r\nUpgrade: websocket\r\nConnection: Upgrade\r\n"
                    + $"Sec-WebSocket-Accept: {acceptKey}\r\n\r\n"
            )
        );
        return WebSocket.CreateFromStream(stream, new WebSocketCreationOptions { IsServer = true });
    }

    sealed class LocalSettings(string address) : BaseSettings
    {
        public override string ProjectKey => "";
        public override string ServiceUri => address;
        public override bool AllowsCommands => false;
    }
}
