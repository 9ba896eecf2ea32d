namespace QMSDK;

/// <summary>
/// The base class for answers of the platform side. In all answer classes, the field names are the keys of the JSON data.
/// </summary>
public class CallbackResult
{
    /// <summary>
    /// The result of the request: 0 for success, -321 for a timeout, -9999 for a disabled method, -1 for an answer that cannot be
    /// read or an unexpected error, otherwise the error code of the service.
    /// </summary>
    public int code;
    public string? message;

    /// <summary>The error code of a layer below the platform side. On a desktop, it is always 0.</summary>
    public int extraErrorCode;
    public string? extraErrorMessage;
    public string? additionalInfo;

    public CallbackResult() { }

    public CallbackResult(int code, string? message, int extraErrorCode, string? extraErrorMessage, string? additionalInfo = "")
    {
        (this.code, this.message) = (code, message);
        (this.extraErrorCode, this.extraErrorMessage) = (extraErrorCode, extraErrorMessage);
        this.additionalInfo = additionalInfo;
    }

    public bool IsSuccess() => code == 0;

    public override string ToString() =>
        $"QSDKError[ code = {code}, message = {message}, extraErrorCode = {extraErrorCode}, "
        + $"extraErrorMessage = {extraErrorMessage}, addtionalInfo = {additionalInfo}]";
}
