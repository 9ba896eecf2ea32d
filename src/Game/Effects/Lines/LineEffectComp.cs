using Ambrix;
using Engine;

namespace VoskEngine;

/// <summary>
/// Draws the object's line between two points, either straight or along a path that is scaled and rotated to fit. The line
/// extends and retracts within given times and reports when it has disappeared.
/// </summary>
[UpdateOrder(UpdateOrderAttribute.Followers + 1)]
public sealed partial class LineEffectComp : Component
{
    /// <summary>The path of the line, or null for a straight line.</summary>
    public WaypointPath? pathContainer;

    public Transform? startTransform;
    public Transform? endTransform;
    public Vector3 startPosition;
    public Vector3 endPosition;
    public ConnectType connectType;

    /// <summary>The time in seconds in which the line extends.</summary>
    public float fadeInTime;

    /// <summary>The time in seconds in which the line retracts.</summary>
    public float fadeOutTime;

    /// <summary>Whether the line remains until it is requested to fade out.</summary>
    public bool isLoop = true;

    /// <summary>The time in seconds after which a line that does not loop fades out.</summary>
    public float duration;
    public bool replay;

    /// <summary>Whether the line uses unscaled time.</summary>
    public bool isUnscale;

    /// <summary>The speed of the line's animation.</summary>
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
        speed = LogicConfig.NonZeroCombatSpeed;
        FadeIn();
    }

    /// <summary>Completes a running fade-out when the component is disabled.</summary>
    public override void OnDisable()
    {
        if (isFadeOut)
            EndFadeOut()?.Invoke();
    }

    /// <summary>Updates the line after the animations, which may have moved its ends.</summary>
    public override void LateUpdate()
    {
        if (!isPlaying)
            return;
        curTime += (isUnscale ? Time.unscaledDeltaTime : Time.deltaTime) * speed;
        if (!isLoop && !isFadeOut && curTime >= startfadeOutTime)
            FadeOut();
        if (!UpdateEnds() && !isFadeIn && !isFadeOut)
            return;
        Action? callback = UpdatePoints();
        Draw();
        callback?.Invoke();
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

    /// <summary>
    /// Restarts the line unless it is already extending. If the line is fading out, the callback for the end of the fade-out is
    /// called immediately.
    /// </summary>
    public void FadeIn()
    {
        if (isFadeIn)
            return;
        Action? callback = EndFadeOut();
        isFadeIn = isPlaying = true;
        curTime = 0f;
        if (!isLoop)
            startfadeOutTime = duration;
        callback?.Invoke();
    }

    /// <summary>Restarts the line if it has disappeared or is fading out.</summary>
    public void RestartIfEnding()
    {
        if (!isPlaying || isFadeOut)
            FadeIn();
    }

    /// <summary>
    /// Lets the line retract. The callback is called when the line has disappeared, or immediately if the line is not visible.
    /// If a previous call has already set a callback for this fade-out, the new callback is ignored.
    /// </summary>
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

    /// <summary>Applies changes to the path and restarts the line.</summary>
    public void ResetPath()
    {
        isInitPath = false;
        InitPath();
        FadeIn();
    }

    /// <summary>Updates the positions of the ends. Returns whether one of them has moved.</summary>
    bool UpdateEnds()
    {
        if (connectType.FollowsStart() && startTransform.Exists())
            startPosition = startTransform.position;
        if (connectType.FollowsEnd() && endTransform.Exists())
            endPosition = endTransform.position;
        bool hasMoved = !startPosition.Equals(lastStartPosition) || !endPosition.Equals(lastEndPosition);
        (lastStartPosition, lastEndPosition) = (startPosition, endPosition);
        return hasMoved;
    }

    /// <summary>Marks the line as ended. Returns the callback that the caller must invoke, or null.</summary>
    Action? EndFadeOut()
    {
        isFadeOut = isPlaying = false;
        Action? callback = fadeOutCallback;
        fadeOutCallback = null;
        return callback;
    }
}
