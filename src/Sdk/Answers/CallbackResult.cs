namespace QMSDK;

/// <summary>What every answer of the platform side says. The names of the fields are the keys of its JSON, here and in all records.</summary>
public class CallbackResult
{
    /// <summary>0 is success, -321 no answer in time, -9999 a method that is switched off, -1 an answer that nobody understands.</summary>
    public int code;
    public string? message;

    /// <summary>What a layer below the platform side had to say.</summary>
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
