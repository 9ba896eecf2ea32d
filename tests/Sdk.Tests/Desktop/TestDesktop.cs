using System.Diagnostics;
using Tmds.DBus.Protocol;
using static SDL.SDL3;

namespace SdkTests.Desktop;

/// <summary>
/// Replaces programs of the desktop with scripts that record their arguments, so that tests open no pages, dialogs or
/// notifications on the desktop of the person who runs them.
/// </summary>
static class TestDesktop
{
    const string RecordArgumentsScript = """
        #!/bin/sh
        printf '[%s]\n' "$@" >> "$0.got"
        """;

    /// <summary>Prints the path that <see cref="SelectFile"/> has set, or fails.</summary>
    const string SelectFileScript = """
        #!/bin/sh
        [ "$1" = --version ] && exit
        cat "$0.answer"
        """;

    static readonly string directory = Directory.CreateTempSubdirectory("desktop-").FullName;
    static readonly string address = $"unix:path={directory}/bus";

    static TestDesktop()
    {
        AppDomain.CurrentDomain.ProcessExit += (_, _) => Directory.Delete(directory, recursive: true);
        CreateProgram("xdg-open", RecordArgumentsScript);
        CreateProgram("zenity", SelectFileScript);
        SetVariable("PATH", $"{directory}:{Environment.GetEnvironmentVariable("PATH")}");
        SetVariable("DBUS_SESSION_BUS_ADDRESS", address);
        SetVariable("XDG_PICTURES_DIR", PicturesDirectory);
        SetVariable("SDL_AUDIO_DRIVER", "dummy"); // with a silent microphone
    }

    public static string PicturesDirectory { get; } = Path.Combine(directory, "Pictures");

    /// <summary>Runs the static constructor. Call this method before any other access to the desktop.</summary>
    public static void Prepare() { }

    /// <summary>Sets an environment variable for .NET and for native libraries.</summary>
    static void SetVariable(string name, string value)
    {
        Environment.SetEnvironmentVariable(name, value);
        Assert.Equal(0, SDL_setenv_unsafe(name, value, 1));
    }

    static void CreateProgram(string program, string script)
    {
        string path = Path.Combine(directory, program);
        File.WriteAllText(path, script.ReplaceLineEndings("\n") + "\n");
        if (!OperatingSystem.IsWindows())
            File.SetUnixFileMode(path, UnixFileMode.UserRead | UnixFileMode.UserWrite | UnixFileMode.UserExecute);
    }

    /// <summary>Returns the arguments of all calls of a program, one per line.</summary>
    public static string GetArguments(string program)
    {
        string argumentsFile = Path.Combine(directory, program + ".got");
        return File.Exists(argumentsFile) ? File.ReadAllText(argumentsFile) : "";
    }

    /// <summary>Sets the file that the next dialogs return. Null cancels the dialogs.</summary>
    public static void SelectFile(string? path)
    {
        string answerFile = Path.Combine(directory, "zenity.answer");
        if (path is null)
            File.Delete(answerFile); // cat fails, which cancels the dialog
        else
            File.WriteAllText(answerFile, path + "\n");
    }

    /// <summary>Starts a session bus and a server on it that receives notifications.</summary>
    public static NotificationServer StartNotificationServer() => Task.Run(StartBus).GetAwaiter().GetResult();

    static async Task<NotificationServer> StartBus()
    {
        Process daemon = Process.Start(
            new ProcessStartInfo("dbus-daemon", ["--session", "--nofork", "--print-address", $"--address={address}"])
            {
                RedirectStandardOutput = true,
            }
        )!;
        await daemon.StandardOutput.ReadLineAsync(); // The bus is ready.
        var connection = new DBusConnection(address);
        await connection.ConnectAsync();
        var server = new NotificationServer(daemon, connection);
        connection.AddMethodHandler(server);
        await connection.RequestNameAsync("org.freedesktop.Notifications");
        return server;
    }
}

/// <summary>A notification server that records the title and the text of each notification.</summary>
sealed class NotificationServer(Process daemon, DBusConnection connection) : IPathMethodHandler, IDisposable
{
    readonly List<string> notifications = [];

    public string Path => "/org/freedesktop/Notifications";
    public bool HandlesChildPaths => false;

    public string[] Notifications
    {
        get
        {
            lock (notifications)
                return [.. notifications];
        }
    }

    public ValueTask HandleMethodAsync(MethodContext context)
    {
        if (context.Request.MemberAsString == "GetCapabilities")
        {
            using MessageWriter capabilities = context.CreateReplyWriter("as");
            capabilities.WriteArray(new string[] { "body", "body-markup" });
            context.Reply(capabilities.CreateMessage());
            return default;
        }
        Reader reader = context.Request.GetBodyReader();
        reader.ReadString();
        reader.ReadUInt32();
        reader.ReadString();
        lock (notifications)
            notifications.Add($"{reader.ReadString()}: {reader.ReadString()}");
        using MessageWriter id = context.CreateReplyWriter("u");
        id.WriteUInt32(1);
        context.Reply(id.CreateMessage());
        return default;
    }

    public void Dispose()
    {
        connection.Dispose();
        daemon.Kill();
        daemon.WaitForExit();
        daemon.Dispose();
    }
}
