using System.Runtime.InteropServices;

namespace Engine.Sound;

/// <summary>The sound server of most desktops.</summary>
static partial class PulseServer
{
    const string Library = "libpulse-simple.so.0";
    const int Playback = 1;
    const int Floats = 5;
    const int NoSuchThing = 5;

    /// <summary>
    /// There is a server, but it has nothing to play on, not even a stand-in. SDL must not meet it then: it takes the missing name of
    /// the device for a text, and the program ends. When the last device goes while SDL listens to the server, the same happens on a
    /// thread of SDL's own, before anybody here hears of it.
    /// </summary>
    public static bool IsWithoutDevice
    {
        get
        {
            try
            {
                var format = new Format(Floats, Mixer.Rate, 2);
                nint stream = pa_simple_new(null, "Sound", Playback, null, "Sound", format, 0, 0, out int error);
                if (stream == 0)
                    return error == NoSuchThing;
                pa_simple_free(stream);
            }
            catch (DllNotFoundException)
            {
                // SDL will not find it either.
            }
            return false;
        }
    }

    [LibraryImport(Library, StringMarshalling = StringMarshalling.Utf8)]
    private static partial nint pa_simple_new(
        string? server,
        string program,
        int direction,
        string? device,
        string stream,
        in Format format,
        nint channels,
        nint buffer,
        out int error
    );

    [LibraryImport(Library)]
    private static partial void pa_simple_free(nint stream);

    readonly record struct Format(int Kind, int Rate, byte Channels);
}
