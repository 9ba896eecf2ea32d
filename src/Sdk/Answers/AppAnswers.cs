namespace QMSDK;

public sealed class PermissionRequestResult : CallbackResult
{
    public bool isAllGranted;
    public List<string>? permissions;

    /// <summary>The result for each permission, in the same order: 0 if it was granted, a negative value if not.</summary>
    public List<int>? grantResults;
}

public sealed class PrivacyResult : CallbackResult
{
    public bool isNeedVerify;
    public bool verifyResult;
}

public sealed class OnExitResult : CallbackResult
{
    public bool hasDialog;

    public override string ToString() => $"{{code={code}, message='{message}', hasDialog='{hasDialog}'}}";
}

public sealed class BatteryInfoCallbackResult : CallbackResult
{
    public bool status;
}

public sealed class HeadsetInfoCallbackResult : CallbackResult
{
    public bool status;
}

public sealed class OnWebViewCustomParamResult : CallbackResult
{
    public string? data;

    public override string ToString() => $"{{data={data}}}";
}
