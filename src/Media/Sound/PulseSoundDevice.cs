using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using SDL;
using static SDL.SDL_AudioFormat;

namespace Engine.Sound;

/// <summary>
/// A stream of a PulseAudio or PipeWire server, which runs on almost every desktop. The library's own thread handles the
/// connection, so a garbage collection does not interrupt the sound. All calls must hold the lock of that thread.
/// </summary>
sealed unsafe partial class PulseSoundDevice : SoundDevice
{
    const string Library = "libpulse.so.0";

    static string sinkDescription = "";

    readonly nint loop = pa_threaded_mainloop_new();
    nint context;
    nint stream;

    /// <summary>The operation that completes when everything has been played; 0 before it starts.</summary>
    nint drain;

    PulseSoundDevice() { }

    /// <summary>Gets whether a sound server has accepted a connection since the client started.</summary>
    public static bool HasFoundServer { get; private set; }

    public static new PulseSoundDevice? Open(SDL_AudioSpec format, bool isRecording)
    {
        if (!NativeLibrary.TryLoad(Library, out _))
            return null;
        var device = new PulseSoundDevice();
        if (device.Connect() && device.Start(format, isRecording))
            return device;
        device.Dispose();
        return null;
    }

    bool Connect()
    {
        context = pa_context_new(pa_threaded_mainloop_get_api(loop), Application.productName);
        if (pa_context_connect(context, null, 0, 0) < 0 || pa_threaded_mainloop_start(loop) < 0)
            return false;
        ContextState state;
        while ((state = ReadState()) < ContextState.Ready)
            Thread.Sleep(1);
        HasFoundServer |= state == ContextState.Ready;
        return state == ContextState.Ready;

        ContextState ReadState()
        {
            using (Lock())
                return pa_context_get_state(context);
        }
    }

    bool Start(SDL_AudioSpec format, bool isRecording)
    {
        var sampleFormat = new SampleFormat(
            format.format switch
            {
                SDL_AUDIO_U8 => 0,
                SDL_AUDIO_S16LE => 3,
                SDL_AUDIO_F32LE => 5,
                SDL_AUDIO_S32LE => 7,
                _ => throw new ArgumentException($"PulseAudio streams cannot have the format {format.format}."),
            },
            format.freq,
            (byte)format.channels
        );
        // The device requests data in steps of 10 ms. The server can store much more than that, so the caller decides how much
        // is queued.
        uint second = (uint)(format.freq * format.channels * ((int)format.format & 0xFF) / 8);
        uint step = second / 100;
        var buffer = new BufferSizes(uint.MaxValue, second, step, step, step);
        const int EarlyRequests = 0x4000;
        using (Lock())
        {
            stream = pa_stream_new(context, Application.productName, sampleFormat, 0);
            if (stream == 0)
                return false;
            int error = isRecording
                ? pa_stream_connect_record(stream, null, buffer, EarlyRequests)
                : pa_stream_connect_playback(stream, null, buffer, EarlyRequests, 0, 0);
            if (error < 0)
                return false;
        }
        while (ReadState() == StreamState.Creating)
            Thread.Sleep(1);
        using (Lock())
            // Without a microphone, the server offers a recording of its own output.
            return pa_stream_get_state(stream) == StreamState.Ready
                && !(isRecording && ReadText(pa_stream_get_device_name(stream)).EndsWith(".monitor", StringComparison.Ordinal));
    }

    StreamState ReadState()
    {
        using (Lock())
            return pa_stream_get_state(stream);
    }

    public override bool IsLost => ReadState() != StreamState.Ready;

    /// <inheritdoc/>
    /// <remarks>
    /// The value excludes two steps, because the server consumes one step at a time and reports it up to one step late.
    /// </remarks>
    public override int? QueuedBytes
    {
        get
        {
            using (Lock())
            {
                if (pa_stream_get_state(stream) != StreamState.Ready)
                    return null;
                BufferSizes* buffer = pa_stream_get_buffer_attr(stream);
                long queuedBytes = buffer->Target - (long)pa_stream_writable_size(stream) - 2 * buffer->MinRequest;
                return (int)Math.Max(queuedBytes, 0);
            }
        }
    }

    public override bool IsFinished
    {
        get
        {
            if (QueuedBytes > 0)
                return false;
            using (Lock())
            {
                // The library gives up after 30 s, so it is asked only to play the last milliseconds.
                if (drain == 0)
                    drain = pa_stream_drain(stream, 0, 0);
                return drain == 0 || pa_operation_get_state(drain) != OperationState.Running;
            }
        }
    }

    public override string ReadName()
    {
        nint request;
        using (Lock())
            request = pa_context_get_sink_info_by_index(context, pa_stream_get_device_index(stream), &StoreDescription, 0);
        if (request == 0)
            return "";
        while (IsRunning())
            Thread.Sleep(1);
        using (Lock())
            pa_operation_unref(request);
        return sinkDescription;

        bool IsRunning()
        {
            using (Lock())
                return pa_operation_get_state(request) == OperationState.Running;
        }
    }

    // The library calls this method for each sink, and without a sink at the end of the list.
    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static void StoreDescription(nint context, nint* sink, int isEnd, nint data)
    {
        const int Description = 2;
        if (sink != null)
            sinkDescription = ReadText(sink[Description]);
    }

    public override void Write(ReadOnlySpan<byte> samples)
    {
        // Without data, the library would abort the process.
        if (samples.IsEmpty)
            return;
        using (Lock())
            fixed (byte* first = samples)
                pa_stream_write(stream, first, (nuint)samples.Length, 0, 0, 0);
    }

    public override byte[] Read()
    {
        using (Lock())
        {
            if (pa_stream_get_state(stream) != StreamState.Ready)
                return [];
            var samples = new byte[pa_stream_readable_size(stream)];
            int length = 0;
            while (length < samples.Length && pa_stream_peek(stream, out byte* chunk, out nuint size) == 0 && size > 0)
            {
                // A gap in the recording has a length but no data.
                if (chunk != null)
                    new ReadOnlySpan<byte>(chunk, (int)size).CopyTo(samples.AsSpan(length));
                length += (int)size;
                pa_stream_drop(stream);
            }
            return samples;
        }
    }

    public override void Pause(bool isPaused)
    {
        using (Lock())
            if (pa_stream_cork(stream, isPaused ? 1 : 0, 0, 0) is not 0 and var request)
                pa_operation_unref(request);
    }

    public override void Dispose()
    {
        using (Lock())
        {
            if (drain != 0)
                pa_operation_unref(drain);
            if (stream != 0)
            {
                pa_stream_disconnect(stream);
                pa_stream_unref(stream);
            }
            pa_context_disconnect(context);
            pa_context_unref(context);
        }
        pa_threaded_mainloop_stop(loop);
        pa_threaded_mainloop_free(loop);
    }

    static string ReadText(nint text) => Marshal.PtrToStringUTF8(text) ?? "";

    LoopLock Lock() => new(loop);

    readonly ref struct LoopLock
    {
        readonly nint loop;

        public LoopLock(nint loop) => pa_threaded_mainloop_lock(this.loop = loop);

        public void Dispose() => pa_threaded_mainloop_unlock(loop);
    }
}
