using Client;

namespace ClientTests;

public class TerminalTests
{
    [Fact]
    public void AFullDiskBehindItHurtsNobody()
    {
        using var full = new FileStream("/dev/full", FileMode.Open, FileAccess.Write, FileShare.ReadWrite, bufferSize: 0);
        using var terminal = new Terminal(full);
        terminal.WriteLine("lost");
        terminal.Write('x');
    }
}
