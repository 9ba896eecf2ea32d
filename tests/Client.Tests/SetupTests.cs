using System.Diagnostics;
using Tests;

namespace ClientTests;

/// <summary>Tests the environment that build/setup.sh provides for ./play, ./check and ./bench.</summary>
public class SetupTests
{
    /// <param name="directory">The directory in PATH with the command "dotnet".</param>
    /// <param name="root">The directory of .NET, or an empty string if it cannot be determined.</param>
    [Theory]
    [InlineData("sdk", "sdk")]
    [InlineData("links", "sdk")]
    [InlineData("version manager", "")]
    public void DotnetRootIsFoundAndPathIsAbsolute(string directory, string root)
    {
        using var files = new TempDirectory();
        Directory.CreateDirectory(files["sdk/host/fxr"]);
        foreach (string name in (string[])["links", "version manager"])
            Directory.CreateDirectory(files[name]);
        // Any executable file is sufficient.
        File.Copy("/bin/true", files["sdk/dotnet"]);
        File.Copy("/bin/true", files["version manager/dotnet"]);
        File.CreateSymbolicLink(files["links/dotnet"], "../sdk/dotnet");

        string path = $"{files[directory]}:/usr/bin:/bin";
        string setup = Path.GetFullPath("../../../../../build/setup.sh", ClientProcess.ProgramDirectory);
        var startInfo = new ProcessStartInfo("/bin/bash", ["-c", """source "$0"; echo "$PATH|${DOTNET_ROOT-}" """, setup])
        {
            WorkingDirectory = files["sdk"],
            RedirectStandardOutput = true,
        };
        startInfo.Environment["PATH"] = $".:{path}::sdk:";
        startInfo.Environment.Remove("DOTNET_ROOT");
        using Process shell = Process.Start(startInfo)!;
        Assert.Equal($"{path}|{(root == "" ? "" : files[root])}\n", shell.StandardOutput.ReadToEnd());
    }
}
