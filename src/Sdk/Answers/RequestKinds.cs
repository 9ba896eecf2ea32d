namespace QMSDK;

/// <summary>How bad it is what a line of the publisher's log says.</summary>
public enum QMDevLogLevel
{
    QMDevLogLevelWarn,
    QMDevLogLevelError,
    QMDevLogLevelException,
    QMDevLogLevelAssert,
    QMDevLogLevelProcessInfo,
}

/// <summary>What an e-mail with a code is for.</summary>
public enum QMEmailOptType
{
    None,
    REGISTER,
    FORGET_PASSWORD,
}

/// <summary>What a text message with a code is for.</summary>
public enum PhoneOptType
{
    None,
    LoginOrBind,
    Unbind,
}
