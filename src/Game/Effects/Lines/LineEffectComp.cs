using Ambrix;
using Engine;

namespace VoskEngine;

/// <summary>
/// Spans the line on the same object between two ends: straight, or along an authored path that is stretched and turned to fit. The line
/// grows and shrinks in given times and tells when it is gone.
/// </summary>
[UpdateOrder(UpdateOrderAttribute.Followers + 1)]
public sealed partial class LineEffectComp : Component
{
    /// <summary>Null for a straight line.</summary>
    public WaypointPath? pathContainer;

    public Transform? startTransform;
    public Transform? endTransform;
    public Vector3 startPosition;
    public Vector3 endPosition;
    public ConnectType connectType;

    /// <summary>Seconds in which the line grows.</summary>
    public float fadeInTime;

    /// <summary>Seconds in which the line shrinks.</summary>
    public float fadeOutTime;

    /// <summary>The line stays until it is told to fade out.</summary>
    public bool isLoop = true;

    /// <summary>The seconds after which other lines fade out by themselves.</summary>
    public float duration;
    public bool replay;

    /// <summary>The line goes by the clock, however fast the game runs.</summary>
    public bool isUnscale;

    /// <summary>How fast it grows and shrinks.</summary>
    [NotStored]
    public float speed = 1f;

    [NotStored]
    public bool isPlaying = true;

    LineRenderer? lineRender;
    Vector3 lastStartPosition;
    Vector3 lastEndPosition;
    float curTime;
    bool isFadeIn;
    bool isFadeOut;
    Action? fadeOutCallback;
    float startfadeOutTime;
    float endfadeOutTime;

    public bool IsPlaying() => isPlaying;

    public override void OnCreate()
    {
        lineRender = GetComponent<LineRenderer>();
        lineRender?.positionCount = 0;
        InitPath();
    }

    public override void OnEnable()
    {
        speed = LogicConfig.SpeedToKeep;
        FadeIn();
    }

    /// <summary>A line that shrinks is gone then.</summary>
    public override void OnDisable()
    {
        if (isFadeOut)
            EndFadeOut()?.Invoke();
    }

    /// <summary>Late, as animations move what the line is bound to.</summary>
    public override void LateUpdate()
    {
        if (!isPlaying)
            return;
        curTime += (isUnscale ? Time.unscaledDeltaTime : Time.deltaTime) * speed;
        if (!isLoop && !isFadeOut && curTime >= startfadeOutTime)
            FadeOut();
        if (!FollowEnds() && !isFadeIn && !isFadeOut)
            return;
        Action? ended = UpdatePoints();
        Draw();
        ended?.Invoke();
    }

    public void SetParam(
        ConnectType connectType,
        Transform? startTransform = null,
        Transform? endTransform = null,
        Vector3 startPosition = default,
        Vector3 endPosition = default
    )
    {
        this.connectType = connectType;
        this.startTransform = startTransform;
        this.endTransform = endTransform;
        this.startPosition = startPosition;
        this.endPosition = endPosition;
    }

    public void SetUnscaleTime(bool isUnscale) => this.isUnscale = isUnscale;

    /// <summary>Lets the line grow anew. Who waits for the end of one that shrinks is told now.</summary>
    public void FadeIn()
    {
        if (isFadeIn)
            return;
        Action? ended = EndFadeOut();
        isFadeIn = isPlaying = true;
        curTime = 0f;
        if (!isLoop)
            startfadeOutTime = duration;
        ended?.Invoke();
    }

    /// <summary>Lets the line grow anew if it is gone or shrinks.</summary>
    public void Revive()
    {
        if (!isPlaying || isFadeOut)
            FadeIn();
    }

    /// <summary>Lets the line shrink. Who asks is told when it is gone, also when it shrinks already or is gone.</summary>
    public void FadeOut(Action? callback = null)
    {
        if (!isPlaying || !isActiveAndEnabled)
        {
            callback?.Invoke();
            return;
        }
        if (isFadeOut)
        {
            fadeOutCallback ??= callback;
            return;
        }
        fadeOutCallback = callback;
        isFadeIn = false;
        isFadeOut = true;
        startfadeOutTime = curTime;
        endfadeOutTime = curTime + fadeOutTime;
    }

    /// <summary>Takes over a path that has changed.</summary>
    public void ResetPath()
    {
        isInitPath = false;
        InitPath();
        FadeIn();
    }

    /// <summary>Says whether one of the ends has moved.</summary>
    bool FollowEnds()
    {
        if (connectType.FollowsStart() && startTransform.Exists())
            startPosition = startTransform.position;
        if (connectType.FollowsEnd() && endTransform.Exists())
            endPosition = endTransform.position;
        bool moved = !startPosition.Equals(lastStartPosition) || !endPosition.Equals(lastEndPosition);
        (lastStartPosition, lastEndPosition) = (startPosition, endPosition);
        return moved;
    }

    /// <summary>The line is gone. Answers who has to be told.</summary>
    Action? EndFadeOut()
    {
        isFadeOut = isPlaying = false;
        Action? callback = fadeOutCallback;
        fadeOutCallback = null;
        return callback;
    }
}
