using System.Text.Json.Nodes;
using UNBridgeLib;

namespace Sdk.Desktop;

/// <summary>
/// The base class for services of the platform side. A subclass is registered with an <see cref="Engine.FeatureAttribute"/>; its
/// methods with an <see cref="AnswersAttribute"/> are found automatically. Methods for synchronous queries return any JSON value.
/// Methods for requests return a JsonObject or a task with one; the answer is never sent before the next frame. A service
/// processes one request at a time. Services run on the main thread, so long operations must run in a task.
/// </summary>
abstract class PlatformService
{
    readonly Queue<(RequestHandler Handler, BridgeMsg Message)> waiting = [];
    bool isBusy;

    public DesktopPlatform Platform { get; internal set; } = null!;

    /// <summary>Gets the answer that reports success without data.</summary>
    protected static JsonObject Ok => [];

    /// <inheritdoc cref="Profile.Remember"/>
    protected void Remember(Action<ProfileData> change) => Platform.Profile.Remember(change);

    /// <summary>Changes the profile. The task completes when the change is saved.</summary>
    protected Task<JsonObject> RememberAsync(Action<ProfileData> change) =>
        Platform.Profile.ChangeAsync(data =>
        {
            change(data);
            return Ok;
        });

    /// <summary>Called once when the platform side has been created, on any thread.</summary>
    internal virtual void Begin() { }

    /// <summary>
    /// Queues a request. Calls without an answer run immediately, unless <see cref="AnswersAttribute.InTurn"/> is set.
    /// </summary>
    internal void Take(RequestHandler handler, BridgeMsg message)
    {
        if (message.CallbackId == 0 && handler.Event is null && !handler.InTurn)
        {
            _ = Platform.Answer(handler, message);
            return;
        }
        waiting.Enqueue((handler, message));
        if (!isBusy)
            _ = WorkOff();
    }

    async Task WorkOff()
    {
        isBusy = true;
        while (waiting.TryDequeue(out var request))
            await Platform.Answer(request.Handler, request.Message);
        isBusy = false;
    }
}
