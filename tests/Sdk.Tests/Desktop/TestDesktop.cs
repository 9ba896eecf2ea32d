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
    const string WriteDown = """
        #!/bin/sh
        printf '[%s]\n' "$@" >> "$0.got"
        """;

    /// <summary>Prints the path that <see cref="ChooseFile"/> has set, or fails.</summary>
    const string Choose = """
        #!/bin/sh
        [ "$1" = --version ] && exit
        cat "$0.answer"
        """;

    static readonly string folder = Directory.CreateTempSubdirectory("desktop-").FullName;
    static readonly string address = $"unix:path={folder}/bus";

    static TestDesktop()
    {
        AppDomain.CurrentDomain.ProcessExit += (_, _) => Directory.Delete(folder, recursive: true);
        Make("xdg-open", WriteDown);
        Make("zenity", Choose);
        Set("PATH", $"{folder}:{Environment.GetEnvironmentVariable("PATH")}");
        Set("DBUS_SESSION_BUS_ADDRESS", address);
        Set("XDG_PICTURES_DIR", Pictures);
        Set("SDL_AUDIO_DRIVER", "dummy"); // with a silent microphone
    }

    public static string Pictures { get; } = Path.Combine(folder, "Pictures");

    /// <summary>Runs the static constructor. Call this method before any other access to the desktop.</summary>
    public static void Prepare() { }

    /// <summary>Sets an environment variable for .NET and for native libraries.</summary>
    static void Set(string name, string value)
    {
        Environment.SetEnvironmentVariable(name, value);
        Assert.Equal(0, SDL_setenv_unsafe(name, value, 1));
    }

    static void Make(string program, string text)
    {
        string path = Path.Combine(folder, program);
        File.WriteAllText(path, text.ReplaceLineEndings("\n") + "\n");
        if (!OperatingSystem.IsWindows())
            File.SetUnixFileMode(path, UnixFileMode.UserRead | UnixFileMode.UserWrite | UnixFileMode.UserExecute);
    }

    /// <summary>Returns the arguments of all calls of a program, one per line.</summary>
    public static string GotBy(string program)
    {
        string got = Path.Combine(folder, program + ".got");
        return File.Exists(got) ? File.ReadAllText(got) : "";
    }

    /// <summary>Sets the file that the next dialogs return. Null cancels the dialogs.</summary>
    public static void ChooseFile(string? path)
    {
        string answer = Path.Combine(folder, "zenity.answer");
        if (path is null)
            File.Delete(answer); // cat fails, which cancels the dialog
        else
            File.WriteAllText(answer, path + "\n");
    }

    /// <summary>Starts a session bus and a server on it that receives notifications.</summary>
    public static NotificationDesk ShowNotifications() => Task.Run(StartBus).GetAwaiter().GetResult();

    static async Task<NotificationDesk> StartBus()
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
        var desk = new NotificationDesk(daemon, connection);
        connection.AddMethodHandler(desk);
        await connection.RequestNameAsync("org.freedesktop.Notifications");
        return desk;
    }
}

/// <summary>A notification server that records the title and the text of each notification.</summary>
sealed class NotificationDesk(Process daemon, DBusConnection connection) : IPathMethodHandler, IDisposable
{
    readonly List<string> shown = [];

    public string Path => "/org/freedesktop/Notifications";
    public bool HandlesChildPaths => false;

    public string[] Shown
    {
        get
        {
            lock (shown)
                return [.. shown];
        }
    }

    public ValueTask HandleMethodAsync(MethodContext context)
    {
        if (context.Request.MemberAsString == "GetCapabilities")
        {
            using MessageWriter abilities = context.CreateReplyWriter("as");
            abilities.WriteArray(new string[] { "body", "body-markup" });
            context.Reply(abilities.CreateMessage());
            return default;
        }
        Reader reader = context.Request.GetBodyReader();
        reader.ReadString();
        reader.ReadUInt32();
        reader.ReadString();
        lock (shown)
            shown.Add($"{reader.ReadString()}: {reader.ReadString()}");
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
