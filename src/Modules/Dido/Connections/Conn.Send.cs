using System.Text;
using Interpreter.Binding;
using Level = Ambrix.XLog.Level;

namespace Modules.Dido;

public abstract partial class Conn
{
    readonly Queue<SendOperation> sends = new();
    readonly SentNotice sentNotice;

    /// <summary>The operation that is being written while <see cref="sending"/> is true.</summary>
    SendOperation current;
    bool sending;

    long sentBefore;

    /// <summary>Gets the number of bytes that the connection has sent.</summary>
    internal long TotalSent => sentBefore + current.Sent;

    /// <summary>Gets the number of bytes that are still to be sent.</summary>
    internal long Unsent => queued + (current.Data is { } data ? data.Size - data.Sent : 0);

    /// <summary>The number of bytes in <see cref="sends"/>.</summary>
    long queued;

    /// <summary>Whether the event loop's queue contains the notice that the current write has ended.</summary>
    bool noticed;

    /// <summary>Queues the bytes. The callback receives the number of bytes written.</summary>
    [Py(Doc = "Sends bytes, and then calls the function with their number.")]
    public void Send(ReadOnlySpan<byte> data, Action<ErrorCode, long>? callback)
    {
        if (!open || sending || sends.Count > 0)
        {
            Send(new Outgoing(Slice.Copy(data)), callback);
            return;
        }
        loop.Keep(callback);
        // Most messages can be sent immediately, directly from the caller's memory.
        int sent = channel!.TrySend(data, out ErrorCode error);
        if (error.Failed || sent == data.Length)
        {
            BeginSend(new(null, sent, callback));
            Notice(error);
        }
        else
            Write(new(new Outgoing(Slice.Copy(data[sent..])), sent, callback));
    }

    /// <summary>Queues the text as UTF-8.</summary>
    [Py]
    public void Send(string data, Action<ErrorCode, long>? callback) => Send(Encoding.UTF8.GetBytes(data), callback);

    [Py]
    public void Send(Stream data, Action<ErrorCode, long>? callback) => Send(new Outgoing(data), callback);

    void Send(Outgoing data, Action<ErrorCode, long>? callback)
    {
        loop.Keep(callback);
        if (status is ConnStatus.Born or ConnStatus.Closed)
        {
            loop.Post(() => callback.Finish(ErrorCode.BadDescriptor, 0L));
            return;
        }
        sends.Enqueue(new(data, 0, callback));
        queued += data.Size;
        if (open && !sending)
            SendNext();
    }

    void SendNext()
    {
        if (open && !sending && TryDequeue(out SendOperation next))
            Write(next);
    }

    bool TryDequeue(out SendOperation next)
    {
        if (!sends.TryDequeue(out next))
            return false;
        queued -= next.Data!.Size;
        return true;
    }

    void Write(SendOperation operation)
    {
        BeginSend(operation);
        if (channel!.Send(operation.Data!, out ErrorCode error))
            Notice(error);
    }

    void BeginSend(SendOperation operation)
    {
        current = operation;
        sending = true;
        loop.BeginWork();
    }

    void Notice(ErrorCode error)
    {
        sentNotice.Error = error;
        loop.Enqueue(sentNotice);
        noticed = true;
    }

    internal bool OnNotice(ErrorCode error)
    {
        if (!noticed)
            return false;
        noticed = false;
        OnSent(error);
        return true;
    }

    void IChannelUser.OnSent(ErrorCode error) => OnSent(error);

    void OnSent(ErrorCode error)
    {
        var (callback, sent) = (current.Callback, current.Sent);
        EndSend();
        Log.Write(Level.Trace, $"{Log.Id(this)} on_send, ec:{error}, size:{sent}");
        if (error.Failed)
        {
            Log.Write(Level.Debug, $"{Log.Id(this)} send error, ec:{error}, size:{sent}");
            Fail(error);
        }
        try
        {
            callback.Finish(error, sent);
        }
        finally
        {
            SendNext();
        }
    }

    void EndSend()
    {
        sentBefore = TotalSent;
        (current, sending) = (default, false);
        loop.EndWork();
    }

    /// <summary>Passes an error to the callbacks of all queued operations, in order.</summary>
    void FailSends(ErrorCode error)
    {
        if (sending && !noticed)
            Notice(error);
        while (TryDequeue(out SendOperation send))
            loop.Post(() => send.Callback.Finish(error, 0L));
    }

    void DropSends()
    {
        while (TryDequeue(out SendOperation send))
            Callbacks.Release(send.Callback);
        noticed = false;
        if (!sending)
            return;
        Callbacks.Release(current.Callback);
        EndSend();
    }
}
