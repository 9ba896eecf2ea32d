namespace GameServer;

/// <summary>How far the server has come with a client; tests let it fail at each.</summary>
public enum Stage
{
    Accepted,
    KeyReceived,
    HeaderReceived,
    LoginReceived,
    LoggedIn,
    KcpRequested,
}
