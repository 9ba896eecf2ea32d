using System.Diagnostics;
using System.Text.Json.Nodes;
using Engine;
using QSDK;
using UNBridgeLib;
using static SDL.SDL3;

[assembly: Feature(typeof(Sdk.Desktop.WebPages))]

namespace Sdk.Desktop;

/// <summary>
/// Opens web pages in the player's browser. The browser does not report when a page is closed, so a page counts as closed when
/// the game window has the focus again. Pages cannot send messages to the game.
/// </summary>
[Raises("requestExitResult", "requestCustomCallbackResult")]
sealed class WebPages : PlatformService
{
    /// <summary>
    /// The time after which a page counts as closed if the game window never lost the focus. The browser has then probably
    /// opened the page behind the window.
    /// </summary>
    static readonly TimeSpan openTimeout = TimeSpan.FromSeconds(10);

    PauseListener? pauseListener;
    bool isPageOpen;
    long openTime;
    bool hadFocus;
    bool hasLostFocus;

    [Answers("requestShowWebViewController")]
    JsonObject Open(JsonObject param)
    {
        Show(DataUtils.GetString(param["data"]!, "url").Trim());
        return Ok;
    }

    internal static void Show(string address)
    {
        if (address == "")
            throw new RequestException(ErrorCode.WebviewURLEmptyError, "The address is empty.");
        if (!Uri.TryCreate(address, UriKind.Absolute, out Uri? page) || page.Scheme != "http" && page.Scheme != "https")
            throw new RequestException(ErrorCode.WebviewURLError, "Only web pages can be opened.");
        // The address is passed to the browser as a single argument, without a shell.
        if (!SDL_OpenURL(page.AbsoluteUri))
            throw new RequestException(ErrorCode.WebviewUnknownError, $"Cannot open a web browser: {SDL_GetError()}");
    }

    [Answers("requestShowWebViewWithCallbackController")]
    JsonObject OpenAndWatch(JsonObject param)
    {
        JsonObject answer = Open(param);
        if (!isPageOpen)
        {
            Frame.Beginning.Add(CheckFocus);
            // A minimized window draws no frames, so the loss of focus could remain unnoticed.
            pauseListener = new(_ => hasLostFocus = true);
        }
        (isPageOpen, openTime, hadFocus, hasLostFocus) = (true, Stopwatch.GetTimestamp(), HasFocus, false);
        return answer;
    }

    [Answers("requestCloseWebView", IsQueued = true)]
    void Close()
    {
        if (!isPageOpen)
            return;
        isPageOpen = false;
        Frame.Beginning.Remove(CheckFocus);
        pauseListener?.Dispose();
        _ = Platform.Raise("requestExitResult", Ok);
    }

    static unsafe bool HasFocus => SDL_GetKeyboardFocus() != null;

    void CheckFocus()
    {
        bool hasFocus = HasFocus;
        hasLostFocus |= hadFocus && !hasFocus;
        hadFocus |= hasFocus;
        if (hasLostFocus ? hasFocus : Stopwatch.GetElapsedTime(openTime) > openTimeout)
            Close();
    }
}
