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
    public const int SmallFileCount = 3_000;
    public const int SmallFileSize = 20 << 10;
    public const int LargeFileSize = 512 << 20;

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
    public byte[] GetSmallFile(int index)
    {
        byte[] file = bytes[..SmallFileSize];
        BinaryPrimitives.WriteInt32LittleEndian(file, index);
        return file;
    }

    /// <summary>Returns the chunks of the large file.</summary>
    public IEnumerable<byte[]> GetLargeFile() => Enumerable.Repeat(bytes, LargeFileSize / bytes.Length);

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
        byte[] response = new byte[SmallFileSize + 256];
        try
        {
            for (int read = 0, received; (received = connection.Receive(request.AsSpan(read))) > 0; )
            {
                read += received;
                if (!request.AsSpan(0, read).EndsWith("\r\n\r\n"u8))
                    continue;
                string path = Encoding.ASCII.GetString(request, 5, request.AsSpan(5).IndexOf((byte)' '));
                read = 0;
                int length =
                    path == "list" ? List.Length
                    : path == "large" ? LargeFileSize
                    : SmallFileSize;
                int headerLength = Encoding.ASCII.GetBytes(
                    $"HTTP/1.1 200 OK\r\nContent-Length: {length}\r\nETag: \"{path}\"\r\n\r\n",
                    response
                );
                if (path is "list" or "large")
                {
                    connection.Send(response.AsSpan(0, headerLength));
                    foreach (byte[] chunk in path == "list" ? [List] : GetLargeFile())
                        connection.Send(chunk);
                    continue;
                }
                bytes.AsSpan(0, SmallFileSize).CopyTo(response.AsSpan(headerLength));
                BinaryPrimitives.WriteInt32LittleEndian(response.AsSpan(headerLength), int.Parse(path));
                connection.Send(response.AsSpan(0, headerLength + SmallFileSize));
            }
        }
        catch (SocketException) { }
        connection.Dispose();
    }
}
