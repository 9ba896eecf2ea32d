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
        using var folder = new TempFolder();
        Directory.CreateDirectory(folder["sdk/host/fxr"]);
        foreach (string name in (string[])["links", "version manager"])
            Directory.CreateDirectory(folder[name]);
        // Any executable file is sufficient.
        File.Copy("/bin/true", folder["sdk/dotnet"]);
        File.Copy("/bin/true", folder["version manager/dotnet"]);
        File.CreateSymbolicLink(folder["links/dotnet"], "../sdk/dotnet");

        string path = $"{folder[directory]}:/usr/bin:/bin";
        string setup = Path.GetFullPath("../../../../../build/setup.sh", ClientProcess.Folder);
        var start = new ProcessStartInfo("/bin/bash", ["-c", """source "$0"; echo "$PATH|${DOTNET_ROOT-}" """, setup])
        {
            WorkingDirectory = folder["sdk"],
            RedirectStandardOutput = true,
        };
        start.Environment["PATH"] = $".:{path}::sdk:";
        start.Environment.Remove("DOTNET_ROOT");
        using Process shell = Process.Start(start)!;
        Assert.Equal($"{path}|{(root == "" ? "" : folder[root])}\n", shell.StandardOutput.ReadToEnd());
    }
}
