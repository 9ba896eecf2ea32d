using System.Collections.Concurrent;
using System.Net.WebSockets;
using Engine;

namespace Pellix;

/// <summary>The type of a message. Each type has a separate queue, so that a long file does not delay other answers.</summary>
public enum SendChannel
{
    LOG,
    FILE,
    OTHER,
}

/// <summary>
/// A connection to a WebSocket server. Callbacks run in the background, never on the main thread. A closed connection cannot be
/// opened again; create a new instance instead.
/// </summary>
public sealed class WebSocketProxy
{
    const int BUFFER_BYTE_COUNT = 204800;
    const int MAX_MESSAGE_PER_CHANNEL = 10;
    const int BUFFER_MESSAGE_CAPACITY = 10000;

    /// <summary>
    /// The total size in bytes of the queued messages above which <see cref="SendMessage"/> drops further ones. Otherwise, a
    /// server that sends requests but reads no responses would fill the memory.
    /// </summary>
    const long MaxQueuedSize = 1 << 26;

    /// <summary>
    /// The maximum size in bytes of a received message, so that a message without an end does not fill the memory.
    /// </summary>
    const int MaxMessageSize = 1 << 26;

    /// <summary>The maximum number of queued messages from <see cref="SendWithBackpressure"/>.</summary>
    const int MaxAwaitedMessages = 8;

    static readonly HttpClient client = HttpClientFactory.Create(new());
    static readonly TimeSpan idleInterval = TimeSpan.FromMilliseconds(100);
    static readonly TimeSpan tickTimeout = TimeSpan.FromSeconds(2);
    static readonly TimeSpan closeTimeout = TimeSpan.FromSeconds(5);

    /// <summary>Gets or sets the timeout for connecting, and for sending each part of a message.</summary>
    internal static TimeSpan Timeout { get; set; } = TimeSpan.FromMinutes(1);

    readonly record struct Message(WebSocketMessageType Type, byte[] Data, bool IsAwaited);

    readonly ClientWebSocket socket = new();
    readonly CancellationTokenSource cancellation = new();
    readonly ConcurrentQueue<Message>[] queues =
    [
        [],
        [],
        [],
    ];
    readonly SemaphoreSlim hasMessages = new(0);
    readonly SemaphoreSlim awaitedSlots = new(MaxAwaitedMessages);
    readonly TaskCompletionSource closeCompletion = new(TaskCreationOptions.RunContinuationsAsynchronously);
    int isClosing;
    long queuedSize;

    public Action? OnConnected { get; init; }

    /// <summary>Called with each received message. The next message is read after the returned task has completed.</summary>
    public Func<WebSocketMessageType, byte[], Task>? OnMessage { get; init; }

    /// <summary>Called once when the connection ends, for whatever reason.</summary>
    public Action<WebSocketCloseStatus>? OnDisconnected { get; init; }

    /// <summary>Called with the failed stage (CONNECT, RECEIVE, SEND or DISCONNECT) and the exception.</summary>
    public Action<string, Exception>? OnException { get; init; }

    /// <summary>
    /// Called repeatedly while no messages are queued. The function may send data with <see cref="SendDataImmediately"/> and
    /// must complete within two seconds.
    /// </summary>
    public Func<Task>? OnSendTick { get; init; }

    public WebSocketState WebSocketState => socket.State;
    public bool Connected => socket.State == WebSocketState.Open;

    /// <summary>
    /// Connects to a server. The returned task completes when the connection has ended, after the call of
    /// <see cref="OnDisconnected"/>. If the connection cannot be established, only <see cref="OnException"/> is called.
    /// </summary>
    public async Task Connect(Uri uri)
    {
        if (socket.State != WebSocketState.None)
            return;
        try
        {
            using CancellationTokenSource timeout = CreateTimeout();
            await socket.ConnectAsync(uri, client, timeout.Token).ConfigureAwait(false);
        }
        catch (Exception exception)
        {
            OnException?.Invoke("CONNECT", exception);
            return;
        }
        OnConnected?.Invoke();
        await Task.WhenAll(Task.Run(ReceiveMessages), Task.Run(SendMessages)).ConfigureAwait(false);
    }

    /// <summary>
    /// Queues a message. Returns false, and drops the message, if too many messages or bytes are queued already.
    /// </summary>
    public bool SendMessage(byte[] data, WebSocketMessageType type, SendChannel channel)
    {
        var queue = queues[(int)channel];
        if (queue.Count > BUFFER_MESSAGE_CAPACITY || Interlocked.Read(ref queuedSize) > MaxQueuedSize)
            return false;
        Interlocked.Add(ref queuedSize, data.Length);
        queue.Enqueue(new(type, data, IsAwaited: false));
        hasMessages.Release();
        return true;
    }

    /// <summary>
    /// Queues a message that is part of a long series, such as a chunk of a file. Waits while too many of these messages are
    /// queued. Throws an exception if the connection has ended.
    /// </summary>
    public async Task SendWithBackpressure(byte[] data, WebSocketMessageType type, SendChannel channel)
    {
        await awaitedSlots.WaitAsync(cancellation.Token).ConfigureAwait(false);
        queues[(int)channel].Enqueue(new(type, data, IsAwaited: true));
        hasMessages.Release();
    }

    /// <summary>Sends a message immediately, in parts of limited size. Intended for <see cref="OnSendTick"/>.</summary>
    public async Task SendDataImmediately(ReadOnlyMemory<byte> data, WebSocketMessageType type)
    {
        try
        {
            while (data.Length > 0 && Connected)
            {
                int length = Math.Min(data.Length, BUFFER_BYTE_COUNT);
                using CancellationTokenSource timeout = CreateTimeout();
                await socket.SendAsync(data[..length], type, length == data.Length, timeout.Token).ConfigureAwait(false);
                data = data[length..];
            }
        }
        catch (Exception exception)
        {
            await CloseAfterError("SEND", exception).ConfigureAwait(false);
        }
    }

    CancellationTokenSource CreateTimeout()
    {
        var timeout = CancellationTokenSource.CreateLinkedTokenSource(cancellation.Token);
        timeout.CancelAfter(Timeout);
        return timeout;
    }

    /// <summary>Closes the connection, or aborts it if the server does not respond.</summary>
    public async Task Disconnect(WebSocketCloseStatus status, string description)
    {
        if (Interlocked.Exchange(ref isClosing, 1) == 1)
        {
            await closeCompletion.Task.ConfigureAwait(false);
            return;
        }
        try
        {
            using var timeout = new CancellationTokenSource(closeTimeout);
            await socket.CloseAsync(status, description, timeout.Token).ConfigureAwait(false);
        }
        catch (Exception exception)
        {
            socket.Abort();
            OnException?.Invoke("DISCONNECT", exception);
        }
        cancellation.Cancel();
        OnDisconnected?.Invoke(status);
        socket.Dispose();
        closeCompletion.SetResult();
    }

    async Task CloseAfterError(string stage, Exception exception)
    {
        // Exceptions that are caused by closing the connection are not reported.
        if (isClosing == 0)
            OnException?.Invoke(stage, exception);
        await Disconnect(WebSocketCloseStatus.NormalClosure, "").ConfigureAwait(false);
    }

    async Task ReceiveMessages()
    {
        byte[] buffer = new byte[BUFFER_BYTE_COUNT];
        try
        {
            while (Connected)
            {
                var message = new MemoryStream();
                ValueWebSocketReceiveResult result;
                do
                {
                    result = await socket.ReceiveAsync(buffer.AsMemory(), cancellation.Token).ConfigureAwait(false);
                    message.Write(buffer, 0, result.Count);
                    if (message.Length > MaxMessageSize)
                        throw new InvalidDataException("The server sent a message that is too long.");
                } while (!result.EndOfMessage && Connected);
                if (result.MessageType == WebSocketMessageType.Close)
                    break;
                if (OnMessage is not null)
                    await OnMessage(result.MessageType, message.ToArray()).ConfigureAwait(false);
            }
            await Disconnect(socket.CloseStatus ?? WebSocketCloseStatus.NormalClosure, "").ConfigureAwait(false);
        }
        catch (Exception exception)
        {
            await CloseAfterError("RECEIVE", exception).ConfigureAwait(false);
        }
    }

    async Task SendMessages()
    {
        while (Connected)
        {
            if (await SendQueuedMessages().ConfigureAwait(false))
                continue;
            if (OnSendTick is { } tick && !await RunTick(tick).ConfigureAwait(false))
                return;
            await hasMessages.WaitAsync(idleInterval).ConfigureAwait(false);
        }
    }

    /// <summary>Sends several messages of each type. Returns false if none were queued.</summary>
    async Task<bool> SendQueuedMessages()
    {
        while (hasMessages.Wait(0)) { }
        bool hasSent = false;
        foreach (var queue in queues)
        {
            for (
                int sentCount = 0;
                sentCount < MAX_MESSAGE_PER_CHANNEL && Connected && queue.TryDequeue(out Message message);
                sentCount++
            )
            {
                await SendDataImmediately(message.Data, message.Type).ConfigureAwait(false);
                if (message.IsAwaited)
                    awaitedSlots.Release();
                else
                    Interlocked.Add(ref queuedSize, -message.Data.Length);
                hasSent = true;
            }
        }
        return hasSent;
    }

    async Task<bool> RunTick(Func<Task> tick)
    {
        try
        {
            await tick().WaitAsync(tickTimeout).ConfigureAwait(false);
        }
        catch (TimeoutException)
        {
            await CloseAfterError("SEND", new TimeoutException("OnSendTick event takes more than 1 second, abort connection.."))
                .ConfigureAwait(false);
            return false;
        }
        catch (Exception exception)
        {
            Debug.LogException(exception);
        }
        return true;
    }
}
