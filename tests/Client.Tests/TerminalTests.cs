using Client;

namespace ClientTests;

public class TerminalTests
{
    [Fact]
    public void WritingToFullDiskDoesNotThrow()
    {
        using var full = new FileStream("/dev/full", FileMode.Open, FileAccess.Write, FileShare.ReadWrite, bufferSize: 0);
        using var terminal = new TerminalWriter(full);
        terminal.WriteLine("lost");
        terminal.Write('x');
    }
}
