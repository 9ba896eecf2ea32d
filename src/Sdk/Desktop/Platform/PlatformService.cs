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
    readonly Queue<(RequestHandler Handler, BridgeMsg Message)> pendingRequests = [];
    bool isBusy;

    public DesktopPlatform Platform { get; internal set; } = null!;

    /// <summary>Gets the answer that reports success without data.</summary>
    protected static JsonObject Ok => [];

    /// <inheritdoc cref="Profile.QueueChange"/>
    protected void ChangeProfile(Action<ProfileData> change) => Platform.Profile.QueueChange(change);

    /// <summary>Changes the profile. The task completes when the change is saved.</summary>
    protected Task<JsonObject> ChangeProfileAsync(Action<ProfileData> change) =>
        Platform.Profile.ChangeAsync(data =>
        {
            change(data);
            return Ok;
        });

    /// <summary>Called once when the platform side has been created, on any thread.</summary>
    internal virtual void Initialize() { }

    /// <summary>
    /// Queues a request. Calls without an answer run immediately, unless <see cref="AnswersAttribute.IsQueued"/> is set.
    /// </summary>
    internal void HandleRequest(RequestHandler handler, BridgeMsg message)
    {
        if (message.CallbackId == 0 && handler.Event is null && !handler.IsQueued)
        {
            _ = Platform.Execute(handler, message);
            return;
        }
        pendingRequests.Enqueue((handler, message));
        if (!isBusy)
            _ = ProcessPendingRequests();
    }

    async Task ProcessPendingRequests()
    {
        isBusy = true;
        while (pendingRequests.TryDequeue(out var request))
            await Platform.Execute(request.Handler, request.Message);
        isBusy = false;
    }
}
