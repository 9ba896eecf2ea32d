using System.Diagnostics;
using Tmds.DBus.Protocol;
using static SDL.SDL3;

namespace SdkTests.Desktop;

/// <summary>
/// Programs in the place of those that a desktop has. They write down what they get, so that no test opens pages, dialogs or
/// notifications before a person who works here.
/// </summary>
static class TestDesktop
{
    const string WriteDown = """
        #!/bin/sh
        printf '[%s]\n' "$@" >> "$0.got"
        """;

    /// <summary>Chooses the file that a test has named, or none.</summary>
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
        Set("SDL_AUDIO_DRIVER", "dummy"); // with a microphone that hears silence
    }

    public static string Pictures { get; } = Path.Combine(folder, "Pictures");

    /// <summary>Has to be called before anything else asks for the desktop.</summary>
    public static void Prepare() { }

    /// <summary>For this program and for the libraries in it.</summary>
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

    /// <summary>What a program was called with up to now, a line for each argument.</summary>
    public static string GotBy(string program)
    {
        string got = Path.Combine(folder, program + ".got");
        return File.Exists(got) ? File.ReadAllText(got) : "";
    }

    /// <summary>The file that the next dialogs choose; null cancels them.</summary>
    public static void ChooseFile(string? path)
    {
        string answer = Path.Combine(folder, "zenity.answer");
        if (path is null)
            File.Delete(answer); // and cat fails
        else
            File.WriteAllText(answer, path + "\n");
    }

    /// <summary>Starts the session's bus, with a program on it that gets the notifications.</summary>
    public static NotificationDesk ShowNotifications() => Task.Run(StartBus).GetAwaiter().GetResult();

    static async Task<NotificationDesk> StartBus()
    {
        Process daemon = Process.Start(
            new ProcessStartInfo("dbus-daemon", ["--session", "--nofork", "--print-address", $"--address={address}"])
            {
                RedirectStandardOutput = true,
            }
        )!;
        await daemon.StandardOutput.ReadLineAsync(); // it can be reached now
        var connection = new DBusConnection(address);
        await connection.ConnectAsync();
        var desk = new NotificationDesk(daemon, connection);
        connection.AddMethodHandler(desk);
        await connection.RequestNameAsync("org.freedesktop.Notifications");
        return desk;
    }
}

/// <summary>Notifications as whoever shows them gets them: title and text.</summary>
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
