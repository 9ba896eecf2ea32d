namespace QSDK;

/// <summary>The publisher's services: sign-in, payment and the like.</summary>
public interface IQSDK
{
    /// <summary>Whether the services have answered and can be used.</summary>
    bool IsQsdkInit { get; }

    /// <summary>Starts them. There are none yet, so nobody answers.</summary>
    void Initialize();
}

/// <summary>The one way to the publisher's services.</summary>
public static class GameSDK
{
    public static IQSDK Instance { get; } = new QSDKInner();
}

/// <inheritdoc/>
public sealed class QSDKInner : IQSDK
{
    public bool IsQsdkInit => false;

    public void Initialize() { }
}
