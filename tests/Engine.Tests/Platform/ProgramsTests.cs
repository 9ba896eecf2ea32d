using System.ComponentModel;
using System.Diagnostics;
using Engine.Platform;

namespace EngineTests.Platform;

public class ProgramsTests
{
    /// <summary>
    /// Programs must not be started from the working directory. Otherwise, a file there could replace a program that the client
    /// starts.
    /// </summary>
    [Fact]
    public void ProgramsAreNotStartedFromWorkingDirectory()
    {
        string name = $"program-{Guid.NewGuid():N}";
        File.CreateSymbolicLink(name, "/bin/true");
        try
        {
            Assert.Throws<Win32Exception>(() => Programs.Start(new(name)));
            using Process process = Programs.Start(new("true"));
            process.WaitForExit();
            Assert.Equal(0, process.ExitCode);
        }
        finally
        {
            File.Delete(name);
        }
    }
}
