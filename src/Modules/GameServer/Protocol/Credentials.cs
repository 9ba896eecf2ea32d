using System.Text;
using Modules.GameServer.Tars;

namespace Modules.GameServer.Protocol;

/// <summary>
/// The base class for the credentials of a login. There is a subclass for each login method. The classes are not records, because
/// the text of a record would contain the credentials.
/// </summary>
/// <param name="kind">The number of the login method in error messages.</param>
/// <param name="code">The number of the login method in the protocol.</param>
abstract class Credentials(int kind, int code)
{
    public int Kind => kind;
    public int Code => code;

    /// <summary>Writes the fields of the structure for this login method.</summary>
    public abstract void Write(TarsWriter fields);

    /// <summary>Returns an error message if data is missing or too long, or null if the credentials can be sent.</summary>
    public abstract string? GetValidationError();

    protected string? GetMissingError(string name, params ReadOnlySpan<string> values)
    {
        foreach (string value in values)
            if (value.Length > 0)
                return null;
        return $"{name} not set, auth_type: {kind}.";
    }

    protected static string? GetLengthError(string name, string value, int limit) =>
        Encoding.UTF8.GetByteCount(value) < limit ? null : $"{name} *** too long.";
}

sealed class FakeOpenIdCredentials(string openId) : Credentials(0, 0)
{
    public override void Write(TarsWriter fields) => fields.WriteText(0, openId);

    public override string? GetValidationError() =>
        GetMissingError("fake openid", openId) ?? GetLengthError("fake openid", openId, 512);
}

sealed class GuestCredentials(string deviceId) : Credentials(1, 1)
{
    public override void Write(TarsWriter fields) => fields.WriteText(0, deviceId);

    public override string? GetValidationError() => GetMissingError("imei", deviceId) ?? GetLengthError("imei", deviceId, 128);
}

sealed class CodeCredentials(string code, string anonymousCode) : Credentials(2, 7)
{
    public override void Write(TarsWriter fields)
    {
        fields.WriteText(0, code);
        fields.WriteText(1, anonymousCode);
    }

    public override string? GetValidationError() =>
        GetMissingError("code or anonymous_code", code, anonymousCode)
        ?? GetLengthError("code", code, 128)
        ?? GetLengthError("anonymous_code", anonymousCode, 128);
}

sealed class AccessTokenCredentials(string openId, string accessToken) : Credentials(3, 8)
{
    public override void Write(TarsWriter fields)
    {
        fields.WriteText(0, ""); // The channel. Servers do not expect it from this client.
        fields.WriteText(1, openId);
        fields.WriteText(2, accessToken);
    }

    public override string? GetValidationError() =>
        GetMissingError("access_token", accessToken)
        ?? GetLengthError("openid", openId, 512)
        ?? GetLengthError("access_token", accessToken, 512);
}

sealed class PassportCredentials(string cookie, string passportToken) : Credentials(4, 9)
{
    public override void Write(TarsWriter fields)
    {
        fields.WriteText(0, cookie);
        if (passportToken.Length > 0)
            fields.WriteText(1, passportToken);
    }

    public override string? GetValidationError() =>
        GetMissingError("cookie", cookie)
        ?? GetLengthError("cookie", cookie, 2048)
        ?? GetLengthError("x_pv_token", passportToken, 512);
}

/// <summary>Login data in a format that only the server of the game understands. The data can be binary.</summary>
sealed class CustomizedCredentials(byte[] data) : Credentials(5, 10)
{
    public override void Write(TarsWriter fields) => fields.WriteText(0, data);

    public override string? GetValidationError() =>
        data.Length switch
        {
            0 => $"customized_auth_data not set, auth_type: {Kind}.",
            >= 512 => "customized_auth_data *** too long.",
            _ => null,
        };
}
