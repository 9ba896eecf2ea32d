using System.Text;

namespace Modules.Dido.Http;

/// <summary>
/// Converts HTTP errors to error codes. Parser errors and other HTTP errors have different categories, but both categories are
/// named "HttpError".
/// </summary>
static class HttpErrors
{
    public static ErrorCode ToErrorCode(ProtoError error) => new((int)error, ErrorCategory.HttpParser);

    public static ErrorCode ToErrorCode(ServerError error) => new((int)error, ErrorCategory.Http);

    public static ErrorCode ToErrorCode(ClientError error) => new((int)error, ErrorCategory.Http);

    public static string GetMessage(int value) =>
        value switch
        {
            (int)ServerError.OK => "OK",
            (int)ServerError.SessionClosed => "Session Closed.",
            (int)ServerError.ResponseInvalid => "Response Invalid.",
            (int)ClientError.Timeout => "Timeout.",
            _ => "Unknown Error.",
        };

    /// <summary>Returns the name of a parser error, for example HPE_INVALID_METHOD.</summary>
    public static string GetParserMessage(int value)
    {
        if (!Enum.IsDefined((ProtoError)value))
            return "Unknown Error.";
        var name = new StringBuilder("HPE");
        foreach (char character in ((ProtoError)value).ToString().Replace("OK", "Ok", StringComparison.Ordinal))
            name.Append(char.IsUpper(character) ? "_" : "").Append(char.ToUpperInvariant(character));
        return name.ToString();
    }
}
