using System.Text.Json.Nodes;
using QSDK;
using UNBridgeLib;

namespace QMSDK;

// Web pages and bulletins.
public sealed partial class MainSDK
{
    /// <param name="exitCallback">Called when the page is closed.</param>
    /// <param name="showCallback">Called with the result of opening the page.</param>
    /// <param name="paramCallback">Called with data that the page sends.</param>
    public void SdkShowWebViewController(
        WebviewParameter parameter,
        Action<CallbackResult>? exitCallback = null,
        Action<CallbackResult>? showCallback = null,
        Action<OnWebViewCustomParamResult>? paramCallback = null
    ) =>
        ShowWebView(
            new()
            {
                ["title"] = parameter.Title,
                ["url"] = parameter.URL,
                ["fromSource"] = parameter.Source,
                ["orientation"] = (int)parameter.Orientation,
                ["customsize_screen"] = parameter.CustomsizeScreen,
                ["x"] = parameter.LocationX,
                ["y"] = parameter.LocationY,
                ["height"] = parameter.Height,
                ["width"] = parameter.Width,
                ["horizontal_scrollbar_hidden"] = parameter.HorizontalScrollbarHidden,
                ["vertical_scrollbar_hidden"] = parameter.VerticalScrollbarHidden,
            },
            exitCallback,
            showCallback,
            paramCallback
        );

    public void SdkShowWebViewController(
        string title,
        string url,
        string source = "",
        int orientation = 0,
        Action<CallbackResult>? exitCallback = null,
        Action<CallbackResult>? showCallback = null,
        Action<OnWebViewCustomParamResult>? paramCallback = null
    ) =>
        ShowWebView(
            new()
            {
                ["title"] = title,
                ["url"] = url,
                ["fromSource"] = source,
                ["orientation"] = orientation,
            },
            exitCallback,
            showCallback,
            paramCallback
        );

    static void ShowWebView(
        JsonObject page,
        Action<CallbackResult>? exitCallback,
        Action<CallbackResult>? showCallback,
        Action<OnWebViewCustomParamResult>? paramCallback
    )
    {
        // Exit events belong to the previous page until this page is open.
        bool isShown = false;
        if (exitCallback is not null)
            Listen<CallbackResult>(SDKResultName.SDKWebViewExitResult, OnExit, "OnWebViewExitCallback:");
        if (paramCallback is not null)
            Listen(SDKResultName.SDKWebViewCustomParamEvent, paramCallback, "onCustomParamWebviewCallback:");
        string target =
            exitCallback is null && paramCallback is null
                ? SDKMethodName.SDKShowWebViewController
                : SDKMethodName.SDKShowWebViewWithCallbackController;
        SendRequest<CallbackResult>(target, new JsonObject { ["data"] = page }, OnShown, "OnWebViewCallback:");

        void OnShown(CallbackResult answer)
        {
            isShown = true;
            showCallback?.Invoke(answer);
        }

        void OnExit(CallbackResult answer)
        {
            if (isShown)
                exitCallback(answer);
        }
    }

    public void SdkCloseWebView() => UNBridge.Call(SDKMethodName.SDKCloseWebView);

    public void SdkGetBulletins(
        string? openId,
        string? language,
        string? region,
        int scene,
        Action<BulletinRet>? callback,
        string? serverId = null,
        string? zoneId = null,
        string? roleId = null,
        JsonNode? extraInfo = null
    )
    {
        var data = new JsonObject();
        AddValue("openId", openId);
        AddValue("serverId", serverId);
        AddValue("zoneId", zoneId);
        AddValue("language", language);
        data["scene"] = scene;
        AddValue("region", region);
        AddValue("extraInfo", extraInfo is null ? null : Json.Serialize(extraInfo));
        AddValue("roleId", roleId);
        SendRequest(
            SDKMethodName.SDKGetBulletins,
            new JsonObject { ["data"] = data },
            callback,
            "OnRequestBulletinCallBack --- "
        );

        void AddValue(string key, string? value)
        {
            if (value is not null)
                data[key] = value;
        }
    }
}
