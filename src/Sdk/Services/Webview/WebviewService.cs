using Engine;
using QMSDK;

namespace QSDK;

/// <summary>Receives the result of opening the page.</summary>
public delegate void WebviewShowDelegate(Result result);

/// <summary>Called when the page is closed. A desktop assumes this when the game window has the focus again.</summary>
public delegate void WebviewExitDelegate();

/// <summary>Receives data that the page sends. Never called on a desktop.</summary>
public delegate void WebviewCustomParamDelegate(string? customData);

[ScriptApi(WithoutMembers = true)]
public interface IWebviewService : IService
{
    void Open(
        WebviewParameter? parameter,
        WebviewShowDelegate? webviewShowDelegate,
        WebviewExitDelegate? webviewExitDelegate = null,
        WebviewCustomParamDelegate? webviewCustomParamDelegate = null
    );
    void Close();
}

/// <summary>Provides access to web pages. Scripts call <c>Webview.get_Service()</c>.</summary>
[ScriptApi]
public static class Webview
{
    public static IWebviewService? Service => ServiceProvider.Instance.GetService(ServiceType.Webview, "") as IWebviewService;
}

/// <summary>Shows web pages to the player. Only the latest page reports that it is closed.</summary>
[ScriptApi]
public sealed class WebviewService : IWebviewService
{
    readonly MainSDK qsdk = QMSDKMgr.instance.SDK;

    public void Open(
        WebviewParameter? parameter,
        WebviewShowDelegate? webviewShowDelegate,
        WebviewExitDelegate? webviewExitDelegate = null,
        WebviewCustomParamDelegate? webviewCustomParamDelegate = null
    )
    {
        if (parameter is null)
        {
            GLog.LogError("parameter is null.");
            webviewShowDelegate?.Invoke(new(ErrorCode.WebviewParameterError, "WebviewParameter is null.", ""));
            return;
        }
        qsdk.SdkShowWebViewController(
            parameter,
            exitCallback: _ =>
                InnerTools.SafeInvoke(() =>
                {
                    if (webviewExitDelegate is null)
                        GLog.LogInfo("webviewExitDelegate is null.");
                    else
                        webviewExitDelegate();
                }),
            showCallback: answer => InnerTools.SafeInvoke(() => webviewShowDelegate?.Invoke(answer.ConvertToResult())),
            paramCallback: answer =>
            {
                if (webviewCustomParamDelegate is null)
                    GLog.LogInfo("webviewCustomParamDelegate is null.");
                else
                    webviewCustomParamDelegate(answer.data);
            }
        );
    }

    public void Close() => qsdk.SdkCloseWebView();
}
