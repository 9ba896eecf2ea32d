using Engine;
using Debug = Engine.Debug;

namespace Kaldor;

public enum ServerRegion
{
    CN = 0,
    VA = 1,
    SG = 2,
}

/// <summary>Called when a download has failed after all attempts.</summary>
public delegate void DownloadReportEventHandler(string eventName, string eventParam);

/// <summary>Information about the application that downloads files, and its region.</summary>
public class DownloadDepend
{
    public string appId = "";
    public string appChannel = "";
    public string deviceId = "";

    /// <summary>The region of the servers. It must be set.</summary>
    public ServerRegion serverRegion = (ServerRegion)(-1);
    public string downloadSetting = "";
    public DownloadReportEventHandler? reportEventHandler;

    public bool CheckParam()
    {
        if (string.IsNullOrEmpty(appId))
            Debug.LogError("param error: appId IsNullOrEmpty");
        else if (serverRegion == (ServerRegion)(-1))
            Debug.LogError("param error: serverRegion must be CN，VA or SG");
        else
            return true;
        return false;
    }
}

/// <inheritdoc/>
[ScriptApi]
public sealed class KvexDependend : DownloadDepend;
