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

    /// <summary>The maximum size in bytes of all queued messages whose senders do not wait. A server may send requests and read no response.</summary>
    const long MaxQueuedSize = 1 << 26;

    /// <summary>
    /// The maximum size in bytes of a received message, so that a message without an end does not fill the memory.
    /// </summary>
    const int LongestMessage = 1 << 26;

    /// <summary>The maximum number of queued messages whose senders wait.</summary>
    const int MostAhead = 8;

    static readonly HttpClient client = WebClients.Create(new());
    static readonly TimeSpan rest = TimeSpan.FromMilliseconds(100);
    static readonly TimeSpan longestTick = TimeSpan.FromSeconds(2);
    static readonly TimeSpan longestClosing = TimeSpan.FromSeconds(5);

    /// <summary>Gets or sets the timeout for connecting, and for sending each part of a message.</summary>
    internal static TimeSpan Patience { get; set; } = TimeSpan.FromMinutes(1);

    readonly record struct Message(WebSocketMessageType Type, byte[] Data, bool WasAwaited);

    readonly ClientWebSocket socket = new();
    readonly CancellationTokenSource closing = new();
    readonly ConcurrentQueue<Message>[] queues =
    [
        [],
        [],
        [],
    ];
    readonly SemaphoreSlim hasMessages = new(0);
    readonly SemaphoreSlim ahead = new(MostAhead);
    readonly TaskCompletionSource over = new(TaskCreationOptions.RunContinuationsAsynchronously);
    int disconnected;
    long queuedSize;

    public Action? OnConnected { get; init; }

    /// <summary>Called with each received message. The next message is read after the returned task has completed.</summary>
    public Func<WebSocketMessageType, byte[], Task>? OnMessage { get; init; }

    /// <summary>Called once when the connection ends, for whatever reason.</summary>
    public Action<WebSocketCloseStatus>? OnDisconnected { get; init; }

    /// <summary>Called with the failed stage (CONNECT, RECEIVE, SEND or DISCONNECT) and the exception.</summary>
    public Action<string, Exception>? OnException { get; init; }

    /// <summary>
    /// Called when no messages are queued. The function may send data with <see cref="SendDataImmediately"/> and must complete
    /// within two seconds.
    /// </summary>
    public Func<Task>? OnSendTick { get; init; }

    public WebSocketState WebSocketState => socket.State;
    public bool Connected => socket.State == WebSocketState.Open;

    /// <summary>
    /// Connects to a server. The returned task completes when the connection has ended, after the call of
    /// <see cref="OnDisconnected"/>.
    /// </summary>
    public async Task Connect(Uri uri)
    {
        if (socket.State != WebSocketState.None)
            return;
        try
        {
            using CancellationTokenSource time = Limit();
            await socket.ConnectAsync(uri, client, time.Token).ConfigureAwait(false);
        }
        catch (Exception fault)
        {
            OnException?.Invoke("CONNECT", fault);
            return;
        }
        OnConnected?.Invoke();
        await Task.WhenAll(Task.Run(ReceiveAll), Task.Run(SendAll)).ConfigureAwait(false);
    }

    /// <summary>Queues a message. Returns false, and drops the message, if too many messages or bytes are queued already.</summary>
    public bool SendMessage(byte[] data, WebSocketMessageType type, SendChannel channel)
    {
        var queue = queues[(int)channel];
        if (queue.Count > BUFFER_MESSAGE_CAPACITY || Interlocked.Read(ref queuedSize) > MaxQueuedSize)
            return false;
        Interlocked.Add(ref queuedSize, data.Length);
        queue.Enqueue(new(type, data, WasAwaited: false));
        hasMessages.Release();
        return true;
    }

    /// <summary>
    /// Queues one of many messages. Waits while enough of them are queued. Throws an exception if the connection has ended.
    /// </summary>
    public async Task SendInTurn(byte[] data, WebSocketMessageType type, SendChannel channel)
    {
        await ahead.WaitAsync(closing.Token).ConfigureAwait(false);
        queues[(int)channel].Enqueue(new(type, data, WasAwaited: true));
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
                using CancellationTokenSource time = Limit();
                await socket.SendAsync(data[..length], type, length == data.Length, time.Token).ConfigureAwait(false);
                data = data[length..];
            }
        }
        catch (Exception fault)
        {
            await Fail("SEND", fault).ConfigureAwait(false);
        }
    }

    CancellationTokenSource Limit()
    {
        var limit = CancellationTokenSource.CreateLinkedTokenSource(closing.Token);
        limit.CancelAfter(Patience);
        return limit;
    }

    /// <summary>Closes the connection, or aborts it if the server does not respond.</summary>
    public async Task Disconnect(WebSocketCloseStatus status, string description)
    {
        if (Interlocked.Exchange(ref disconnected, 1) == 1)
        {
            await over.Task.ConfigureAwait(false);
            return;
        }
        try
        {
            using var time = new CancellationTokenSource(longestClosing);
            await socket.CloseAsync(status, description, time.Token).ConfigureAwait(false);
        }
        catch (Exception fault)
        {
            socket.Abort();
            OnException?.Invoke("DISCONNECT", fault);
        }
        closing.Cancel();
        OnDisconnected?.Invoke(status);
        socket.Dispose();
        over.SetResult();
    }

    async Task Fail(string stage, Exception fault)
    {
        // Exceptions that are caused by closing the connection are not reported.
        if (disconnected == 0)
            OnException?.Invoke(stage, fault);
        await Disconnect(WebSocketCloseStatus.NormalClosure, "").ConfigureAwait(false);
    }

    async Task ReceiveAll()
    {
        byte[] buffer = new byte[BUFFER_BYTE_COUNT];
        try
        {
            while (Connected)
            {
                var message = new MemoryStream();
                ValueWebSocketReceiveResult part;
                do
                {
                    part = await socket.ReceiveAsync(buffer.AsMemory(), closing.Token).ConfigureAwait(false);
                    message.Write(buffer, 0, part.Count);
                    if (message.Length > LongestMessage)
                        throw new InvalidDataException("The server sent a message that is too long.");
                } while (!part.EndOfMessage && Connected);
                if (part.MessageType == WebSocketMessageType.Close)
                    break;
                if (OnMessage is not null)
                    await OnMessage(part.MessageType, message.ToArray()).ConfigureAwait(false);
            }
            await Disconnect(socket.CloseStatus ?? WebSocketCloseStatus.NormalClosure, "").ConfigureAwait(false);
        }
        catch (Exception fault)
        {
            await Fail("RECEIVE", fault).ConfigureAwait(false);
        }
    }

    async Task SendAll()
    {
        while (Connected)
        {
            if (await SendPass().ConfigureAwait(false))
                continue;
            if (OnSendTick is { } tick && !await Run(tick).ConfigureAwait(false))
                return;
            await hasMessages.WaitAsync(rest).ConfigureAwait(false);
        }
    }

    /// <summary>Sends several messages of each type. Returns false if none were queued.</summary>
    async Task<bool> SendPass()
    {
        while (hasMessages.Wait(0)) { }
        bool any = false;
        foreach (var queue in queues)
        {
            for (int sent = 0; sent < MAX_MESSAGE_PER_CHANNEL && Connected && queue.TryDequeue(out Message message); sent++)
            {
                await SendDataImmediately(message.Data, message.Type).ConfigureAwait(false);
                if (message.WasAwaited)
                    ahead.Release();
                else
                    Interlocked.Add(ref queuedSize, -message.Data.Length);
                any = true;
            }
        }
        return any;
    }

    async Task<bool> Run(Func<Task> tick)
    {
        try
        {
            await tick().WaitAsync(longestTick).ConfigureAwait(false);
        }
        catch (TimeoutException)
        {
            await Fail("SEND", new TimeoutException("OnSendTick event takes more than 1 second, abort connection.."))
                .ConfigureAwait(false);
            return false;
        }
        catch (Exception fault)
        {
            Debug.LogException(fault);
        }
        return true;
    }
}
