using System.Text;
using Interpreter.Binding;
using Level = Ambrix.XLog.Level;

namespace Modules.Dido;

public abstract partial class Conn
{
    readonly Queue<SendOperation> sendQueue = new();
    readonly SentNotification sentNotification;

    /// <summary>The operation that is being written while <see cref="isSending"/> is true.</summary>
    SendOperation currentSend;
    bool isSending;

    long completedBytes;

    /// <summary>Gets the number of bytes that the connection has sent, without those of blocking calls.</summary>
    internal long TotalSent => completedBytes + currentSend.Sent;

    internal long UnsentBytes => queuedBytes + (currentSend.Data is { } data ? data.Size - data.Sent : 0);

    /// <summary>The number of bytes in <see cref="sendQueue"/>.</summary>
    long queuedBytes;

    /// <summary>Whether <see cref="sentNotification"/> is in the queue of the event loop.</summary>
    bool isNotificationQueued;

    /// <summary>
    /// Sends bytes, or queues them if they cannot be sent immediately. The event loop later passes the result and the number of
    /// sent bytes to the callback.
    /// </summary>
    [Py(Doc = "Sends bytes and then calls the function with the result and the number of bytes sent.")]
    public void Send(ReadOnlySpan<byte> data, Action<ErrorCode, long>? callback)
    {
        if (!isOpen || isSending || sendQueue.Count > 0)
        {
            Send(new SendBuffer(Slice.Copy(data)), callback);
            return;
        }
        loop.KeepAlive(callback);
        // Most messages can be sent immediately, directly from the caller's memory.
        int sentBytes = channel!.TrySend(data, out ErrorCode error);
        if (error.Failed || sentBytes == data.Length)
        {
            BeginSend(new(null, sentBytes, callback));
            QueueSentNotification(error);
        }
        else
            Write(new(new SendBuffer(Slice.Copy(data[sentBytes..])), sentBytes, callback));
    }

    /// <summary>Sends a string as UTF-8.</summary>
    [Py]
    public void Send(string data, Action<ErrorCode, long>? callback) => Send(Encoding.UTF8.GetBytes(data), callback);

    [Py]
    public void Send(Stream data, Action<ErrorCode, long>? callback) => Send(new SendBuffer(data), callback);

    void Send(SendBuffer data, Action<ErrorCode, long>? callback)
    {
        loop.KeepAlive(callback);
        if (status is ConnStatus.Born or ConnStatus.Closed)
        {
            loop.Post(() => callback.InvokeAndRelease(ErrorCode.BadDescriptor, 0L));
            return;
        }
        sendQueue.Enqueue(new(data, 0, callback));
        queuedBytes += data.Size;
        if (isOpen && !isSending)
            SendNext();
    }

    void SendNext()
    {
        if (isOpen && !isSending && TryDequeue(out SendOperation operation))
            Write(operation);
    }

    bool TryDequeue(out SendOperation operation)
    {
        if (!sendQueue.TryDequeue(out operation))
            return false;
        queuedBytes -= operation.Data!.Size;
        return true;
    }

    void Write(SendOperation operation)
    {
        BeginSend(operation);
        if (channel!.Send(operation.Data!, out ErrorCode error))
            QueueSentNotification(error);
    }

    void BeginSend(SendOperation operation)
    {
        currentSend = operation;
        isSending = true;
        loop.BeginWork();
    }

    void QueueSentNotification(ErrorCode error)
    {
        sentNotification.Error = error;
        loop.Enqueue(sentNotification);
        isNotificationQueued = true;
    }

    internal bool OnSentNotification(ErrorCode error)
    {
        if (!isNotificationQueued)
            return false;
        isNotificationQueued = false;
        OnSent(error);
        return true;
    }

    void IChannelUser.OnSent(ErrorCode error) => OnSent(error);

    void OnSent(ErrorCode error)
    {
        var (callback, sent) = (currentSend.Callback, currentSend.Sent);
        EndSend();
        Log.Write(Level.Trace, $"{Log.GetId(this)} on_send, ec:{error}, size:{sent}");
        if (error.Failed)
        {
            Log.Write(Level.Debug, $"{Log.GetId(this)} send error, ec:{error}, size:{sent}");
            Fail(error);
        }
        try
        {
            callback.InvokeAndRelease(error, sent);
        }
        finally
        {
            SendNext();
        }
    }

    void EndSend()
    {
        completedBytes = TotalSent;
        (currentSend, isSending) = (default, false);
        loop.EndWork();
    }

    /// <summary>
    /// Passes an error to the callbacks of the current send and of all queued sends, in order. If the current send has already
    /// ended, its callback receives the actual result.
    /// </summary>
    void FailSends(ErrorCode error)
    {
        if (isSending && !isNotificationQueued)
            QueueSentNotification(error);
        while (TryDequeue(out SendOperation operation))
            loop.Post(() => operation.Callback.InvokeAndRelease(error, 0L));
    }

    void DiscardSends()
    {
        while (TryDequeue(out SendOperation operation))
            Callbacks.Release(operation.Callback);
        isNotificationQueued = false;
        if (!isSending)
            return;
        Callbacks.Release(currentSend.Callback);
        EndSend();
    }
}
