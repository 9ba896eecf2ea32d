using System.Diagnostics;
using System.Text.Json.Nodes;
using Engine;
using QSDK;
using UNBridgeLib;
using static SDL.SDL3;

[assembly: Feature(typeof(Sdk.Desktop.WebPages))]

namespace Sdk.Desktop;

/// <summary>
/// Opens pages in the player's browser, which says nothing of them: he counts as back when he returns to the game's window. Pages send
/// nothing to the game.
/// </summary>
[Raises("requestExitResult", "requestCustomCallbackResult")]
sealed class WebPages : PlatformService
{
    /// <summary>Who has not left the window after this time has not gone to the page.</summary>
    static readonly TimeSpan patience = TimeSpan.FromSeconds(10);

    PauseListener? pauses;
    bool isShown;
    long shownAt;
    bool wasHere;
    bool hasLeft;

    [Answers("requestShowWebViewController")]
    JsonObject Open(JsonObject param)
    {
        Show(DataUtils.GetString(param["data"]!, "url").Trim());
        return Ok;
    }

    internal static void Show(string address)
    {
        if (address == "")
            throw new Refusal(ErrorCode.WebviewURLEmptyError, "The address is empty.");
        if (!Uri.TryCreate(address, UriKind.Absolute, out Uri? page) || page.Scheme != "http" && page.Scheme != "https")
            throw new Refusal(ErrorCode.WebviewURLError, "Only web pages can be opened.");
        // The address is one argument of the program that opens it; no shell reads it.
        if (!SDL_OpenURL(page.AbsoluteUri))
            throw new Refusal(ErrorCode.WebviewUnknownError, $"Nothing here opens web pages: {SDL_GetError()}");
    }

    [Answers("requestShowWebViewWithCallbackController")]
    JsonObject OpenAndWatch(JsonObject param)
    {
        JsonObject answer = Open(param);
        if (!isShown)
        {
            Frame.Beginning.Add(Look);
            // No frame sees that the player leaves when the window goes out of his way by itself.
            pauses = new(_ => hasLeft = true);
        }
        (isShown, shownAt, wasHere, hasLeft) = (true, Stopwatch.GetTimestamp(), HasFocus, false);
        return answer;
    }

    [Answers("requestCloseWebView", InTurn = true)]
    void Close()
    {
        if (!isShown)
            return;
        isShown = false;
        Frame.Beginning.Remove(Look);
        pauses?.Dispose();
        _ = Platform.Raise("requestExitResult", Ok);
    }

    static unsafe bool HasFocus => SDL_GetKeyboardFocus() != null;

    void Look()
    {
        bool isHere = HasFocus;
        hasLeft |= wasHere && !isHere;
        wasHere |= isHere;
        if (hasLeft ? isHere : Stopwatch.GetElapsedTime(shownAt) > patience)
            Close();
    }
}
