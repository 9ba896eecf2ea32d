/*
 * Binds the libpulse calls with which the device plays, records and asks for the sink's name.
 * Control runs from a threaded main loop to a context on it and then to a stream in that context,
 * and teardown goes in reverse. Connecting and most requests only begin work that the loop's
 * thread completes, so callers poll the state functions, releasing the lock between polls to let
 * that thread progress. Handles are plain nint values, with 0 for failure or none, and nothing
 * releases them automatically.
 */
using System.Runtime.InteropServices;

namespace Engine.Sound;

// The functions and types of libpulse.
sealed unsafe partial class PulseSoundDevice
{
    /// <summary>
    /// Lower values mean that connecting is still under way and higher ones that it failed or
    /// ended, so Connect waits while the state is below Ready and then tests for equality.
    /// </summary>
    enum ContextState
    {
        Ready = 4,
    }

    enum StreamState
    {
        Creating = 1,
        Ready = 2,
    }

    enum OperationState
    {
        Running = 0,
    }

    /// <summary>
    /// Passed by reference to native code, so the order and types of the fields must match the
    /// library's struct.
    /// </summary>
    readonly record struct SampleFormat(int Format, int Rate, byte Channels);

    /// <summary>The sizes of a stream's buffer in bytes.</summary>
    readonly record struct BufferSizes(uint Max, uint Target, uint BeforeStart, uint MinRequest, uint Fragment);

    [LibraryImport(Library)]
    private static partial nint pa_threaded_mainloop_new();

    [LibraryImport(Library)]
    private static partial nint pa_threaded_mainloop_get_api(nint loop);

    /// <summary>
    /// Connect calls this after pa_context_connect, which therefore needs no lock: no other thread
    /// uses the loop yet.
    /// </summary>
    [LibraryImport(Library)]
    private static partial int pa_threaded_mainloop_start(nint loop);

    /// <summary>
    /// Waits for the thread to end, so the caller must have released the lock, or both would wait
    /// forever.
    /// </summary>
    [LibraryImport(Library)]
    private static partial void pa_threaded_mainloop_stop(nint loop);

    [LibraryImport(Library)]
    private static partial void pa_threaded_mainloop_free(nint loop);

    [LibraryImport(Library)]
    private static partial void pa_threaded_mainloop_lock(nint loop);

    [LibraryImport(Library)]
    private static partial void pa_threaded_mainloop_unlock(nint loop);

    [LibraryImport(Library, StringMarshalling = StringMarshalling.Utf8)]
    private static partial nint pa_context_new(nint api, string name);

    [LibraryImport(Library, StringMarshalling = StringMarshalling.Utf8)]
    private static partial int pa_context_connect(nint context, string? server, int flags, nint spawn);

    [LibraryImport(Library)]
    private static partial ContextState pa_context_get_state(nint context);

    /// <summary>
    /// The callback runs on the loop's thread. The returned operation must be released with
    /// pa_operation_unref.
    /// </summary>
    [LibraryImport(Library)]
    private static partial nint pa_context_get_sink_info_by_index(
        nint context,
        uint index,
        delegate* unmanaged[Cdecl]<nint, nint*, int, nint, void> callback,
        nint data
    );

    [LibraryImport(Library)]
    private static partial void pa_context_disconnect(nint context);

    [LibraryImport(Library)]
    private static partial void pa_context_unref(nint context);

    [LibraryImport(Library, StringMarshalling = StringMarshalling.Utf8)]
    private static partial nint pa_stream_new(nint context, string name, in SampleFormat format, nint channels);

    [LibraryImport(Library, StringMarshalling = StringMarshalling.Utf8)]
    private static partial int pa_stream_connect_playback(
        nint stream,
        string? device,
        in BufferSizes buffer,
        int flags,
        nint volume,
        nint leader
    );

    [LibraryImport(Library, StringMarshalling = StringMarshalling.Utf8)]
    private static partial int pa_stream_connect_record(nint stream, string? device, in BufferSizes buffer, int flags);

    [LibraryImport(Library)]
    private static partial StreamState pa_stream_get_state(nint stream);

    [LibraryImport(Library)]
    private static partial uint pa_stream_get_device_index(nint stream);

    /// <summary>
    /// Returns a pointer instead of a string because the library owns the text, and string
    /// marshalling would free it.
    /// </summary>
    [LibraryImport(Library)]
    private static partial nint pa_stream_get_device_name(nint stream);

    /// <summary>
    /// Points to the library's own memory with the sizes agreed with the server, which can differ
    /// from those requested.
    /// </summary>
    [LibraryImport(Library)]
    private static partial BufferSizes* pa_stream_get_buffer_attr(nint stream);

    [LibraryImport(Library)]
    private static partial nuint pa_stream_writable_size(nint stream);

    /// <summary>
    /// With 0 for free, the library copies the data, so the caller's buffer need only stay pinned
    /// during the call.
    /// </summary>
    [LibraryImport(Library)]
    private static partial int pa_stream_write(nint stream, byte* data, nuint length, nint free, long offset, int seek);

    [LibraryImport(Library)]
    private static partial nint pa_stream_drain(nint stream, nint callback, nint data);

    [LibraryImport(Library)]
    private static partial nuint pa_stream_readable_size(nint stream);

    /// <summary>
    /// Returns the same chunk until pa_stream_drop removes it. A size of 0 means that nothing is
    /// there to drop.
    /// </summary>
    [LibraryImport(Library)]
    private static partial int pa_stream_peek(nint stream, out byte* data, out nuint length);

    [LibraryImport(Library)]
    private static partial int pa_stream_drop(nint stream);

    [LibraryImport(Library)]
    private static partial nint pa_stream_cork(nint stream, int isCorked, nint callback, nint data);

    [LibraryImport(Library)]
    private static partial int pa_stream_disconnect(nint stream);

    [LibraryImport(Library)]
    private static partial void pa_stream_unref(nint stream);

    [LibraryImport(Library)]
    private static partial OperationState pa_operation_get_state(nint operation);

    /// <summary>
    /// Gives up the caller's reference without cancelling the operation, so Pause can call it at
    /// once.
    /// </summary>
    [LibraryImport(Library)]
    private static partial void pa_operation_unref(nint operation);
}
