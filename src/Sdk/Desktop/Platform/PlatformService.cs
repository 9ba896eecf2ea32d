using System.Text.Json.Nodes;
using UNBridgeLib;

namespace Sdk.Desktop;

/// <summary>
/// One service of the platform side. A subclass makes itself known as a <see cref="Engine.FeatureAttribute"/>; its methods with
/// <see cref="AnswersAttribute"/> are found by themselves. What they return goes to the game: any JSON for questions; a JsonObject,
/// perhaps in a Task, for requests, which are never answered before the next frame. A service does one thing at a time: it turns to
/// the next request when it has the answer to the former. All of it runs on the main thread; what takes long belongs into a Task.
/// </summary>
abstract class PlatformService
{
    readonly Queue<(RequestHandler Handler, BridgeMsg Message)> waiting = [];
    bool isBusy;

    public DesktopPlatform Platform { get; internal set; } = null!;

    /// <summary>The answer that says no more than that it went well.</summary>
    protected static JsonObject Ok => [];

    /// <inheritdoc cref="Profile.Remember"/>
    protected void Remember(Action<ProfileData> change) => Platform.Profile.Remember(change);

    /// <summary>For what the game waits for.</summary>
    protected Task<JsonObject> RememberAsync(Action<ProfileData> change) =>
        Platform.Profile.ChangeAsync(data =>
        {
            change(data);
            return Ok;
        });

    /// <summary>Runs once, on any thread, when the platform side is there.</summary>
    internal virtual void Begin() { }

    /// <summary>What nobody waits for is done at once, unless it has to keep its turn.</summary>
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
