/*
 * Runs Python scripts in a real client process and checks its exit code, its standard error and
 * the logs it leaves. Run writes the script to a temporary directory, selects the interpreter
 * through a player setting and lets the client end by itself after a few frames. Only the test of
 * a hanging script starts the client directly, because that script never returns. Logs are deleted
 * before each start, as ReadLog throws unless exactly one file has the prefix.
 */
using System.Text;
using Engine;
using Tests;
using Tests.Scripts;

namespace ClientTests;

/// <summary>Tests boot scripts with every interpreter that is installed.</summary>
public class BootScriptTests
{
    const string Script = """
        # coding: latin-1
        import atexit, sys, threading
        from concurrent.futures import ThreadPoolExecutor
        import VAzaviz, xlog, vosk_math
        from beside import name

        class Spot(vosk_math.Vector3):
            name = name

        assert sys.stdout.encoding == 'utf-8' and not sys.stdout.isatty()
        print('é', Spot.name, Spot(1, 2, 3) + vosk_math.Vector3(1, 1, 1))
        for name in ('debug', 'info', 'warn', 'error', 'critical'):
            getattr(xlog, name)('at ' + name)
        thread = threading.Thread(target=lambda: print('from a thread'))
        thread.start()
        thread.join()
        ThreadPoolExecutor().submit(len, '').result()  # its worker continues to wait for work
        atexit.register(lambda: xlog.info('over'))

        def fail():
            raise SystemExit('a script cannot end the client')
        fail()
        """;

    [Theory]
    [MemberData(nameof(Interpreters.All), MemberType = typeof(Interpreters))]
    public void BootScriptCanPrintLogAndFail(string library)
    {
        var (code, output, log) = Run(Script, library);

        // SystemExit ends only the script. The client goes on to its last frame, so its exit code
        // is still 0.
        Assert.Equal(0, code);
        Assert.StartsWith("é door Vector3(2.0,3.0,4.0)\nfrom a thread\nTraceback (most recent call last):\n", output);
        Assert.EndsWith("\nSystemExit: a script cannot end the client\n", output);
        // A * stands for a line number in the C# or Python source that may change. For example,
        // the record with "over" is split into "[info] [client] [boot.py:<lambda>:" and "] [dev]
        // over".
        string[] records =
        [
            "[info] [client] [VAzavizEnv.cs:HookWriteFunc:*] [dev] é door Vector3(2.0,3.0,4.0)",
            "[info] [client] [boot.py:<module>:13] [dev] at info",
            "[warning] [client] [boot.py:<module>:13] [dev] at warn",
            "[error] [client] [boot.py:<module>:13] [dev] at error",
            "[critical] [client] [boot.py:<module>:13] [dev] at critical",
            "[info] [client] [VAzavizEnv.cs:HookWriteFunc:*] [dev] Traceback (most recent call last):",
            "[info] [client] [boot.py:<lambda>:*] [dev] over",
            "[info] [client] [VAzaviz.Lifecycle.cs:Shutdown:*] [dev] [VAzaviz] VAzaviz_Finalize End!",
        ];
        int index = 0;
        foreach (string record in records)
        {
            string[] parts = record.Split('*');
            // Each search starts at the previous match, so the records have to appear in this
            // order.
            index = log.IndexOf(parts[0], index, StringComparison.Ordinal);
            Assert.True(
                index >= 0 && log.IndexOf(parts[^1], index, StringComparison.Ordinal) > 0,
                $"{record} is missing in:\n{log}"
            );
        }
        Assert.DoesNotContain("at debug", log);

        // The engine log also has the error, as not every player sees the terminal.
        Assert.Contains("SystemExit: a script cannot end the client", ReadLog("halvorn_engine_log"));
    }

    /// <summary>Newer versions of Python have syntax that older versions reject.</summary>
    [Theory]
    [MemberData(nameof(Interpreters.All), MemberType = typeof(Interpreters))]
    public void ContentScriptsCompileWithEveryInterpreter(string library)
    {
        const string Reader = """
            import stores
            from Ambrix.AssetBundles import AssetSystem
            from Engine import TextAsset

            paths = [asset.AssetPath for asset in stores.patches._localPatchManifest.AssetList if asset.AssetPath.endswith('.py')]
            for path in paths:
                compile(AssetSystem.LoadAssetSync(path, TextAsset).AssetObject.bytes, path, 'exec')
            print('read', len(paths))
            """;

        // The pattern needs a number with two digits or more: "read 10" matches, "read 9" does
        // not. A script that does not compile raises an exception before the count is printed.
        Assert.Matches(@"\nread [1-9]\d+\n$", Run(Reader, library).Output);
    }

    /// <summary>
    /// A null reference must raise an exception in the script, even if the script handles the signal with which .NET detects null
    /// references.
    /// </summary>
    [Theory]
    [MemberData(nameof(Interpreters.All), MemberType = typeof(Interpreters))]
    public void NullReferenceIsRaisedWhenScriptsHandleSignals(string library)
    {
        const string Watcher = """
            import faulthandler, os, signal
            from Engine import SceneObject
            from VoskEngine import CameraComp

            faulthandler.enable(open(os.devnull, 'w'))
            signal.signal(signal.SIGSEGV, print)
            try:
                SceneObject('Rig').AddComponent(CameraComp).SetTargetPos(SceneObject('Goal'), 1, 50, 10)
            except Exception as error:
                print(str(error).partition('\n')[0])
            """;

        var (code, output, _) = Run(Watcher, library);

        Assert.Equal(0, code);
        // The comparison is exact. If the signal reached the script's handler, which is print, the
        // additional output would fail the test.
        Assert.Equal("a required object is missing or has not been set yet\n", output);
    }

    [Fact]
    public void ScriptsStartNoProgramFromWorkingDirectory()
    {
        string program = $"program-{Guid.NewGuid():N}";
        string? path = Environment.GetEnvironmentVariable("PATH");
        // The link is created in the working directory of the tests, which the client inherits.
        // Its unique name ensures that no other directory in PATH has such a program.
        File.CreateSymbolicLink(program, "/bin/true");
        // In a search of PATH, both the dot and the empty entry after the last colon mean the
        // working directory. The change affects the whole test process, and the client receives it
        // when it starts, so the finally block has to restore the old value.
        Environment.SetEnvironmentVariable("PATH", $".:{path}:");
        try
        {
            string script = $"import subprocess\nfor name in 'true', '{program}':\n    print(subprocess.call([name]))";
            string output = Run(script, Interpreters.Find().First()).Output;
            // The first name, true, is found in the rest of PATH and returns 0. The second exists
            // only in the working directory, so the call raises an exception.
            Assert.StartsWith("0\nTraceback", output);
            Assert.EndsWith($"No such file or directory: '{program}'\n", output);
        }
        finally
        {
            Environment.SetEnvironmentVariable("PATH", path);
            File.Delete(program);
        }
    }

    [Fact]
    public void UnusableInterpreterIsReportedInOneSentence()
    {
        var (code, output, log) = Run("", "/nowhere/libpython3.11.so", frames: 1);
        Assert.Equal(1, code);
        Assert.Equal(
            "The interpreter library /nowhere/libpython3.11.so cannot be loaded: "
                + "cannot open shared object file: No such file or directory.",
            output.Trim()
        );
        Assert.Contains("[critical]", log);
    }

    [Fact]
    public void SecondSignalStopsClientWithHangingScript()
    {
        using var directory = new TempDirectory();
        string file = directory["boot.py"];
        string startedFile = directory["reached"];
        File.WriteAllText(file, $"def spin():\n    open('{startedFile}', 'w').close()\n    while True: pass\nspin()");
        DeleteLogs();

        using var client = new ClientProcess(null, "--offscreen", "--boot", file);
        Assert.True(SpinWait.SpinUntil(() => File.Exists(startedFile), ClientProcess.Timeout), "The script did not start.");
        client.Terminate();
        Thread.Sleep(500); // An immediate second signal would count as the first one.
        client.Terminate();
        // By convention, 128 plus the number of the signal, here 143, is the exit code of a
        // program that was ended by a signal.
        Assert.Equal(128 + 15, client.WaitForExit().ExitCode);
        string log = ReadLog("halvorn_log");
        Assert.Contains($"File \"{file}\", line 3 in spin", log);
    }

    static (int Code, string Output, string Log) Run(string script, string library, int frames = 3)
    {
        // Variables with using are disposed in reverse order, so the client has ended before its
        // settings and its script are removed.
        using var directory = new TempDirectory();
        DeleteLogs();
        string file = directory["boot.py"];
        File.WriteAllText(file, script, Encoding.Latin1);
        File.WriteAllText(directory["beside.py"], "name = 'door'");
        using var settings = new PlayerSettings($"{{ \"python.library\": \"{library}\" }}");
        // The number of frames makes the client quit without any action of the script. That is why
        // a script that fails or ends early does not leave it running.
        using var client = new ClientProcess(null, "--offscreen", "--frames", $"{frames}", "--boot", file);
        var (code, output) = client.WaitForExit();
        // The publisher's services write the first line.
        Assert.Matches(@"^\[QSDK\]:Pallad SDK Version: [\d.]+\n", output);
        output = output[(output.IndexOf('\n') + 1)..];
        return (code, output, ReadLog("halvorn_log"));
    }

    static void DeleteLogs()
    {
        foreach (string file in Directory.GetFiles(Application.persistentDataPath, "*.log"))
            File.Delete(file);
    }

    /// <summary>Returns the content of the only log file of a type.</summary>
    static string ReadLog(string prefix) =>
        File.ReadAllText(Directory.GetFiles(Application.persistentDataPath, prefix + "_*.log").Single());
}
