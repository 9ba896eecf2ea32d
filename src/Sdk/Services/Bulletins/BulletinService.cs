using System.Text.Json;
using System.Text.Json.Nodes;
using Engine;
using QMSDK;
using UNBridgeLib;

namespace QSDK;

public delegate void FetchBulletinsDelegate(Result result, BulletinInfo? bulletin);

[ScriptApi(WithoutMembers = true)]
public interface IBulletinService : IService
{
    void FetchBulletins(BulletinConfig bulletinConfig, FetchBulletinsDelegate? callback);
}

/// <summary>Provides access to the publisher's bulletins. Scripts call <c>Bulletin.get_Service()</c>.</summary>
[ScriptApi]
public static class Bulletin
{
    public static IBulletinService? Service => ServiceProvider.Instance.GetService(ServiceType.Bulletin, "") as IBulletinService;
}

/// <summary>Fetches the publisher's bulletins.</summary>
[ScriptApi]
public sealed class BulletinService : IBulletinService
{
    /// <summary>Never called. Pass a callback to <see cref="FetchBulletins"/> instead.</summary>
    public FetchBulletinsDelegate? FetchBulletinsCallback;

    /// <summary>Fetches bulletins. Can be called from any thread; the callback is called on the main thread.</summary>
    public void FetchBulletins(BulletinConfig bulletinConfig, FetchBulletinsDelegate? callback)
    {
        // Check the argument here, because the caller would not receive an exception from the main thread.
        ArgumentNullException.ThrowIfNull(bulletinConfig);
        Loom.QueueOnMainThread(() => Fetch(bulletinConfig, callback));
    }

    static void Fetch(BulletinConfig config, FetchBulletinsDelegate? callback)
    {
        JsonNode? extraInfo;
        try
        {
            extraInfo = config.ExtraInfo is { } json ? JsonNode.Parse(json) : null;
        }
        catch (JsonException)
        {
            callback?.Invoke(new(ErrorCode.BulletinInvalidJsonString, "extraInfo invalid json string", ""), null);
            return;
        }
        QMSDKMgr.instance.SDK.SdkGetBulletins(
            config.OpenId,
            config.Language,
            config.Region,
            config.Scene,
            answer => callback?.Invoke(answer.ConvertToResult(), BulletinInfo.From(answer.bulletin)),
            config.ServerId,
            config.ZoneId,
            config.RoleId,
            extraInfo
        );
    }
}
