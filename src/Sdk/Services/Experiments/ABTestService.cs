using QMSDK;

namespace QSDK;

public interface IABTestService : IService
{
    bool RegisterExperiment(string key, string defaultValue, string owner, string description, bool isBindUser);
    string GetExperimentValue(string key, bool withExposure);
}

public static class ABTest
{
    public static IABTestService? Service => ServiceProvider.Instance.GetService(ServiceType.ABTest, "") as IABTestService;
}

/// <summary>
/// Provides values that differ between players, so that the publisher can compare their effects. On a desktop, all players get
/// the default values.
/// </summary>
public sealed class ABTestService : IABTestService
{
    readonly MainSDK qsdk = QMSDKMgr.instance.SDK;

    public bool RegisterExperiment(string key, string defaultValue, string owner, string description, bool isBindUser) =>
        qsdk.SdkRegisterExperiment(key, description, owner, defaultValue, isBindUser);

    /// <param name="withExposure">Whether the player sees the effect of the value now.</param>
    public string GetExperimentValue(string key, bool withExposure)
    {
        if (string.IsNullOrEmpty(key))
            GLog.LogError("Experiment key is null.");
        return qsdk.SdkGetExperimentValue(key, withExposure);
    }
}
