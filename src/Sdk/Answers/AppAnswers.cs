namespace QMSDK;

public sealed class PermissionRequestResult : CallbackResult
{
    public bool isAllGranted;
    public List<string>? permissions;

    /// <summary>For each permission, in the same order, whether it was granted: 0 yes, below 0 no.</summary>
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
