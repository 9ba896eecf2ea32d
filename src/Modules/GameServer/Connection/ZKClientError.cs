namespace Modules.GameServer.Connection;

/// <summary>
/// The errors of a connection to the server. Scripts compare the numbers when a login fails, so these must not change. Missing
/// numbers belong to errors that this client cannot have.
/// </summary>
enum ZKClientError
{
    Ok = 0,
    InvalidArgument = -2,
    SystemCall = -3,
    Resolution = -4,
    Connection = -6,
    EndOfStream = -7,
    NoData = -8,
    ConnectionTimeout = -10,
    Serializing = -12,
    IllegalMessage = -13,
    NotReady = -15,
    Login = -17,
    RelayLogin = -18,
    Crypto = -19,
    Queued = -21,
}

static class ZKClientErrorExtensions
{
    public static string GetMessage(this ZKClientError error) =>
        error switch
        {
            ZKClientError.Ok => "OK",
            ZKClientError.InvalidArgument => "Invalid argument",
            ZKClientError.SystemCall => "System call failure",
            ZKClientError.Resolution => "Domain resolution failure",
            ZKClientError.Connection => "Connection failure",
            ZKClientError.EndOfStream => "End of stream",
            ZKClientError.NoData => "No data available",
            ZKClientError.ConnectionTimeout => "Connection timeout",
            ZKClientError.Serializing => "Message serializing failure",
            ZKClientError.IllegalMessage => "Illegal message",
            ZKClientError.NotReady => "Context is not ready",
            ZKClientError.Login => "Login failure",
            ZKClientError.RelayLogin => "Relay login failure",
            ZKClientError.Crypto => "Crypto failure",
            _ => "Unknown error",
        };
}
