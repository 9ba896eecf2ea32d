namespace QMSDK;

/// <summary>The severity of a line in the publisher's log.</summary>
public enum QMDevLogLevel
{
    QMDevLogLevelWarn,
    QMDevLogLevelError,
    QMDevLogLevelException,
    QMDevLogLevelAssert,
    QMDevLogLevelProcessInfo,
}

/// <summary>The purpose of a code that is sent by e-mail.</summary>
public enum QMEmailOptType
{
    None,
    REGISTER,
    FORGET_PASSWORD,
}

/// <summary>The purpose of a code that is sent by text message.</summary>
public enum PhoneOptType
{
    None,
    LoginOrBind,
    Unbind,
}
