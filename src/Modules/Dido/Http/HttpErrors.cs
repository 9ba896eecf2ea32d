using System.Text;

namespace Modules.Dido.Http;

/// <summary>Converts HTTP errors to error codes. Parser errors have a separate category with the same name.</summary>
static class HttpErrors
{
    public static ErrorCode Code(ProtoError error) => new((int)error, ErrorCategory.HttpParser);

    public static ErrorCode Code(ServerError error) => new((int)error, ErrorCategory.Http);

    public static ErrorCode Code(ClientError error) => new((int)error, ErrorCategory.Http);

    public static string Message(int value) =>
        value switch
        {
            (int)ServerError.OK => "OK",
            (int)ServerError.SessionClosed => "Session Closed.",
            (int)ServerError.ResponseInvalid => "Response Invalid.",
            (int)ClientError.Timeout => "Timeout.",
            _ => "Unknown Error.",
        };

    /// <summary>Returns the name of a parser error, for example HPE_INVALID_METHOD.</summary>
    public static string ParserMessage(int value)
    {
        if (!Enum.IsDefined((ProtoError)value))
            return "Unknown Error.";
        var name = new StringBuilder("HPE");
        foreach (char letter in ((ProtoError)value).ToString().Replace("OK", "Ok", StringComparison.Ordinal))
            name.Append(char.IsUpper(letter) ? "_" : "").Append(char.ToUpperInvariant(letter));
        return name.ToString();
    }
}
