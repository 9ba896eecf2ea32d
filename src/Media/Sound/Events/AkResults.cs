using Engine;

[ScriptApi]
public enum AKRESULT
{
    AK_Success = 1,
    AK_Fail = 2,
}

/// <summary>What can be done to sounds that play.</summary>
[ScriptApi]
public enum AkActionOnEventType
{
    AkActionOnEventType_Stop = 0,
    AkActionOnEventType_Pause = 1,
    AkActionOnEventType_Resume = 2,

    /// <summary>What repeats itself comes to its end.</summary>
    AkActionOnEventType_Break = 3,
    AkActionOnEventType_ReleaseEnvelope = 4,
}

/// <summary>The course of a fade: a straight line, also for any other number, or one that begins or ends slowly.</summary>
[ScriptApi]
public enum AkCurveInterpolation
{
    AkCurveInterpolation_Linear = 4,
    AkCurveInterpolation_SlowStart = 10,
    AkCurveInterpolation_SlowEnd = 11,
    AkCurveInterpolation_SlowStartAndEnd = 12,
}
