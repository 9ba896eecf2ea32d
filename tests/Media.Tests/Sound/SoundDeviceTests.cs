/*
 * Checks that a sound device plays, finishes, reports its loss and can be opened again. The
 * constructor starts a private PulseAudio server on a socket in a temporary folder and points SDL
 * to it, so the tests do not touch the sound of the machine. The server has a silent speaker and a
 * microphone that hears it, which lets a test record what it plays. Dispose stops the server
 * before it deletes the folder.
 */
using System.Diagnostics;
using Engine.Sound;
using SDL;
using Tests;
using static SDL.SDL3;

namespace MediaTests.Sound;

/// <summary>Tests the sound device with a private PulseAudio server, whose microphone records what the server plays.</summary>
public sealed class SoundDeviceTests : IDisposable
{
    const string Speaker = "module-null-sink sink_name=speaker sink_properties=device.description=Headset";
    const string Microphone = "module-remap-source master=speaker.monitor";

    static readonly SDL_AudioSpec format = new()
    {
        format = SDL_AudioFormat.SDL_AUDIO_S16LE,
        channels = 1,
        freq = 16000,
    };

    readonly TempDirectory folder = new();
    /// <summary>
    /// Null until the first server has started, which StopServer allows for.
    /// </summary>
    Process? server;

    public SoundDeviceTests()
    {
        Assert.SkipUnless(File.Exists("/usr/bin/pulseaudio"), "The package pulseaudio is missing.");
        // SDL loads its audio in this process, so the address must be in this process's
        // environment before a device is opened.
        Assert.Equal(0, SDL_setenv_unsafe("PULSE_SERVER", $"unix:{folder["socket"]}", 1));
        server = StartServer();
    }

    [Fact]
    public void SoundReturnsAfterDeviceOrServerDisappears()
    {
        using (SoundDevice player = OpenDevice(isRecording: false)!)
        {
            Assert.Equal("Headset", player.ReadName());
            using (SoundDevice microphone = OpenDevice(isRecording: true)!)
            {
                // One second of mono sound with two bytes per sample, 32000 bytes. Filled with
                // 0x20, each sample is a constant value other than zero, which the microphone can
                // tell from silence.
                var second = new byte[2 * format.freq];
                second.AsSpan().Fill(0x20);
                Waiting.Until(
                    () => microphone.Read().Any(value => value != 0),
                    () =>
                    {
                        // Another second is added when less than half a second is queued, so the
                        // sound does not run dry while the recording starts.
                        if (player.QueuedBytes < second.Length / 2)
                            player.Write(second);
                    }
                );
            }
            // Nothing more is written, so the queue runs out. That counts as finished but not as
            // lost.
            WaitUntil(() => player.IsFinished);
            Assert.False(player.IsLost);

            // Removing the speaker while the server keeps running is the first kind of loss;
            // stopping the whole server below is the second.
            using (Process remover = StartProcess("pactl", "unload-module", "module-null-sink"))
                remover.WaitForExit();
            WaitUntil(() => player.IsLost);
            Assert.Null(player.QueuedBytes);
        }
        Assert.Null(OpenDevice(isRecording: false));

        StopServer();
        Assert.Null(OpenDevice(isRecording: false));
        server = StartServer();
        using SoundDevice? newDevice = OpenDevice(isRecording: false);
        Assert.Equal("Headset", newDevice?.ReadName());
    }

    [Fact]
    public void EmptySoundFinishes()
    {
        using SoundDevice player = OpenDevice(isRecording: false)!;
        // Finishing must not depend on any data having been played.
        player.Write([]);
        WaitUntil(() => player.IsFinished);
    }

    static SoundDevice? OpenDevice(bool isRecording) => SoundDevice.Open(format, isRecording);

    static void WaitUntil(Func<bool> condition) => Waiting.Until(condition, static () => { });

    Process StartServer()
    {
        string protocol = $"module-native-protocol-unix auth-anonymous=1 socket={folder["socket"]}";
        // The option -n leaves out the default configuration, so only the modules named here are
        // loaded. The idle time of -1 keeps the server running while no client is connected.
        Process process = StartProcess(
            "pulseaudio",
            ["-n", "--daemonize=no", "--use-pid-file=no", "--exit-idle-time=-1", "-L", Speaker, "-L", Microphone, "-L", protocol]
        );
        // The socket exists before the server accepts connections.
        WaitUntil(() =>
        {
            using SoundDevice? device = OpenDevice(isRecording: false);
            // A device that opens proves that both the connection and the speaker are ready. It is
            // closed again at once.
            return device is not null;
        });
        return process;
    }

    void StopServer()
    {
        if (server is null)
            return;
        // A killed server does not remove its socket, so the file is deleted once the process is
        // gone. The next server can then use the same path.
        server.Kill();
        server.WaitForExit();
        server.Dispose();
        File.Delete(folder["socket"]);
    }

    Process StartProcess(string program, params string[] arguments)
    {
        var start = new ProcessStartInfo(program, arguments) { RedirectStandardError = true };
        // With these folders, the server and pactl use neither the settings of the user nor the
        // user's running server.
        start.Environment["HOME"] = start.Environment["XDG_RUNTIME_DIR"] = folder.Path;
        start.Environment["PULSE_SERVER"] = $"unix:{folder["socket"]}";
        return Process.Start(start)!;
    }

    public void Dispose()
    {
        StopServer();
        folder.Dispose();
    }
}
