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

/// <summary>The course of a fade. All are straight lines here, whatever number is given.</summary>
[ScriptApi]
public enum AkCurveInterpolation
{
    AkCurveInterpolation_Linear = 4,
}
