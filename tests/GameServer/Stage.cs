namespace GameServer;

/// <summary>The progress of a client's connection. Tests can simulate a failure at each stage.</summary>
public enum Stage
{
    Accepted,
    KeyReceived,
    HeaderReceived,
    LoginReceived,
    LoggedIn,
    KcpRequested,
}
