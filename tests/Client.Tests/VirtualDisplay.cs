using System.Buffers.Binary;
using System.Diagnostics;
using Tests;

namespace ClientTests;

/// <summary>
/// An X server that writes its screen to a file, which tests can read. By default, such a server resets when the last client
/// disconnects, and rejects new connections during the reset. This server does not reset.
/// </summary>
sealed class VirtualDisplay : IDisposable
{
    readonly TempDirectory directory = new();
    readonly Process server;

    public VirtualDisplay(int width, int height)
    {
        server = Process.Start(
            new ProcessStartInfo(
                "Xvfb",
                [
                    "-displayfd",
                    "1",
                    "-screen",
                    "0",
                    $"{width}x{height}x24",
                    "-wr",
                    "-noreset",
                    "-nolisten",
                    "tcp",
                    "-fbdir",
                    directory.Path,
                ]
            )
            {
                RedirectStandardOutput = true,
                RedirectStandardError = true,
            }
        )!;
        Name = ":" + server.StandardOutput.ReadLine();
    }

    public string Name { get; }

    /// <summary>Gets the color of a pixel, counted from the top left, as 0xRRGGBB. An empty display is white.</summary>
    public int this[int x, int y]
    {
        get
        {
            // The file starts with a header of big-endian numbers and a color table. The pixels are little-endian.
            byte[] file = File.ReadAllBytes(directory["Xvfb_screen0"]);
            int ReadHeader(int index) => BinaryPrimitives.ReadInt32BigEndian(file.AsSpan(index * 4));
            int pixels = ReadHeader(0) + ReadHeader(19) * 12;
            return BinaryPrimitives.ReadInt32LittleEndian(file.AsSpan(pixels + y * ReadHeader(12) + x * 4)) & 0xFFFFFF;
        }
    }

    public void Dispose()
    {
        server.Kill();
        server.WaitForExit();
        server.Dispose();
        directory.Dispose();
    }
}
