using System.Buffers.Binary;
using System.Net;
using System.Net.Sockets;
using System.Text;

namespace Benchmarks.Download;

/// <summary>
/// An HTTP server that sends files from memory. Each connection has its own thread, so that the client limits the speed.
/// </summary>
sealed class MemoryServer : IDisposable
{
    public const int SmallFiles = 3_000;
    public const int SmallSize = 20 << 10;
    public const int LargeSize = 512 << 20;

    readonly TcpListener listener = new(IPAddress.Loopback, 0);
    readonly byte[] bytes = new byte[1 << 20];

    public MemoryServer()
    {
        new Random(1).NextBytes(bytes);
        listener.Start();
        new Thread(Accept) { IsBackground = true }.Start();
    }

    public string Url => $"http://{listener.LocalEndpoint}/";

    /// <summary>Gets or sets the response to requests of "/list". Set it before the first request.</summary>
    public byte[] List { get; set; } = [];

    public void Dispose() => listener.Stop();

    /// <summary>Returns the content of a small file. It starts with the file's number, so that all files differ.</summary>
    public byte[] SmallFile(int number)
    {
        byte[] file = bytes[..SmallSize];
        BinaryPrimitives.WriteInt32LittleEndian(file, number);
        return file;
    }

    /// <summary>Returns the chunks of the large file.</summary>
    public IEnumerable<byte[]> LargeFile() => Enumerable.Repeat(bytes, LargeSize / bytes.Length);

    void Accept()
    {
        try
        {
            while (true)
            {
                Socket connection = listener.AcceptSocket();
                connection.NoDelay = true;
                new Thread(() => Serve(connection)) { IsBackground = true }.Start();
            }
        }
        catch (SocketException) { }
    }

    void Serve(Socket connection)
    {
        byte[] request = new byte[4096];
        byte[] answer = new byte[SmallSize + 256];
        try
        {
            for (int read = 0, got; (got = connection.Receive(request.AsSpan(read))) > 0; )
            {
                read += got;
                if (!request.AsSpan(0, read).EndsWith("\r\n\r\n"u8))
                    continue;
                string path = Encoding.ASCII.GetString(request, 5, request.AsSpan(5).IndexOf((byte)' '));
                read = 0;
                int length =
                    path == "list" ? List.Length
                    : path == "large" ? LargeSize
                    : SmallSize;
                int head = Encoding.ASCII.GetBytes(
                    $"HTTP/1.1 200 OK\r\nContent-Length: {length}\r\nETag: \"{path}\"\r\n\r\n",
                    answer
                );
                if (path is "list" or "large")
                {
                    connection.Send(answer.AsSpan(0, head));
                    foreach (byte[] piece in path == "list" ? [List] : LargeFile())
                        connection.Send(piece);
                    continue;
                }
                bytes.AsSpan(0, SmallSize).CopyTo(answer.AsSpan(head));
                BinaryPrimitives.WriteInt32LittleEndian(answer.AsSpan(head), int.Parse(path));
                connection.Send(answer.AsSpan(0, head + SmallSize));
            }
        }
        catch (SocketException) { }
        connection.Dispose();
    }
}
