using Engine;

[ScriptApi]
public enum AKRESULT
{
    AK_Success = 1,
    AK_Fail = 2,
}

/// <summary>Specifies an action on playing sounds.</summary>
[ScriptApi]
public enum AkActionOnEventType
{
    AkActionOnEventType_Stop = 0,
    AkActionOnEventType_Pause = 1,
    AkActionOnEventType_Resume = 2,

    /// <summary>Ends the repetition: a looping sound plays until its end.</summary>
    AkActionOnEventType_Break = 3,
    AkActionOnEventType_ReleaseEnvelope = 4,
}

/// <summary>Specifies the curve of a fade. Any other number results in a linear fade.</summary>
[ScriptApi]
public enum AkCurveInterpolation
{
    AkCurveInterpolation_Linear = 4,
    AkCurveInterpolation_SlowStart = 10,
    AkCurveInterpolation_SlowEnd = 11,
    AkCurveInterpolation_SlowStartAndEnd = 12,
}
