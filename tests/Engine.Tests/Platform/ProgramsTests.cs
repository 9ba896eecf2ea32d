using System.ComponentModel;
using System.Diagnostics;
using Engine.Platform;

namespace EngineTests.Platform;

public class ProgramsTests
{
    /// <summary>Otherwise, a file in the working directory could replace a program that the client starts.</summary>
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
