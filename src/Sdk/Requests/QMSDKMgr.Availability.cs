namespace QMSDK;

// Methods that return whether this build contains a service. A service is missing if its class does not exist. The methods are
// part of the published interface and must not be removed, even if they have no caller.
public sealed partial class QMSDKMgr
{
    public static bool IsReplayWork() => InvokeClassStaticMethodResult.existClass("QMSDK.BaseReplaySDK");

    public static bool IsVoiceWork() => InvokeClassStaticMethodResult.existClass("QMSDK.BaseVoiceSDK");

    public static bool IsAdjustWork() => InvokeClassStaticMethodResult.existClass("QMSDK.BaseAdjustSDK");

    public static bool IsPushWork() => InvokeClassStaticMethodResult.existClass("QMSDK.BasePushSDK");

    public static bool IsShareWork() => InvokeClassStaticMethodResult.existClass("QMSDK.ShareSDK");

    public static bool IsTranslateWork() => InvokeClassStaticMethodResult.existClass("QMSDK.BaseTranslateSDK");

    public static bool IsForceUpgradeWork() => InvokeClassStaticMethodResult.existClass("QMSDK.BaseUpgradeSDK");

    public static bool IsVelkorWork() => InvokeClassStaticMethodResult.existClass("QMSDK.BaseVelkorSDK");

    public static bool IsLocationWork() => InvokeClassStaticMethodResult.existClass("QMSDK.BaseLocationSDK");

    public static bool IsDownloadWork() => InvokeClassStaticMethodResult.existClass("QMSDK.BaseDownloadSDK");

    public static bool IsPointsSystemWork() => InvokeClassStaticMethodResult.existClass("QMSDK.PointsSDK");

    public static bool IsRatingWork() => InvokeClassStaticMethodResult.existClass("QMSDK.BaseRatingSDK");

    public static bool IsPosterWork() => InvokeClassStaticMethodResult.existClass("QMSDK.BasePosterSDK");

    public static bool IsReactNativeWork() => InvokeClassStaticMethodResult.existClass("QMSDK.BaseReactNativeSDK");

    public static bool IsOSTRAMonitorWork() => InvokeClassStaticMethodResult.existClass("QMSDK.BaseOSTRASDK");

    public static bool IsMediaUploadWork() => InvokeClassStaticMethodResult.existClass("QMSDK.BaseMediaUploadSDK");

    public static bool IsSpindrelWork() => InvokeClassStaticMethodResult.existClass("QMSDK.BaseSpindrelSDK");

    public static bool IsIMWork() => InvokeClassStaticMethodResult.existClass("QMSDK.BaseIMSDK");

    public static bool IsRecommendContactWork() => InvokeClassStaticMethodResult.existClass("QMSDK.BaseRecommendContactSDK");

    public static bool IsOptimizationWork() => InvokeClassStaticMethodResult.existClass("QMSDK.BaseDiagnosisSDK");

    public static bool IsAdWork() => InvokeClassStaticMethodResult.existClass("QMSDK.BaseAdSDK");

    public static bool IsLiveWork() => InvokeClassStaticMethodResult.existClass("QMSDK.BaseLiveSDK");

    public static bool IsIEmoticonWork() => InvokeClassStaticMethodResult.existClass("QSDK.IEmoticonService");
}
