using System.Buffers.Binary;
using System.Diagnostics;
using Tests;

namespace ClientTests;

/// <summary>
/// An X server without a screen. What it would show lies in a file, so that tests can look at it. Usually such a server begins anew when
/// nobody is connected any more, and whoever comes at that moment is sent away; this one does not.
/// </summary>
sealed class VirtualDisplay : IDisposable
{
    readonly TempFolder folder = new();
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
                    folder.Path,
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

    /// <summary>The colour of a pixel from the top left as 0xRRGGBB. An empty display is white.</summary>
    public int this[int x, int y]
    {
        get
        {
            // The file begins with a header of big-endian numbers and a colour table; pixels are little-endian.
            byte[] file = File.ReadAllBytes(folder["Xvfb_screen0"]);
            int Number(int index) => BinaryPrimitives.ReadInt32BigEndian(file.AsSpan(index * 4));
            int pixels = Number(0) + Number(19) * 12;
            return BinaryPrimitives.ReadInt32LittleEndian(file.AsSpan(pixels + y * Number(12) + x * 4)) & 0xFFFFFF;
        }
    }

    public void Dispose()
    {
        server.Kill();
        server.WaitForExit();
        server.Dispose();
        folder.Dispose();
    }
}
