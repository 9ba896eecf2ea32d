using Engine;

namespace VoskEngine;

/// <summary>
/// Draws all lines of an effect between two points. The lines extend from the start, follow both points and finally retract
/// towards the end. If <see cref="fadeOut"/> is false at the end, they start again.
/// </summary>
[UpdateOrder(UpdateOrderAttribute.Followers + 1)]
public sealed class LineEffectHelper : Component
{
    /// <summary>The minimum movement of an end that updates the line.</summary>
    const float MinMovement = 0.000001f;

    public Transform? startTransform;
    public Transform? endTransform;

    /// <summary>The current or last known position of the line's start.</summary>
    public Vector3 startPosition;

    /// <summary>The current or last known position of the line's end.</summary>
    public Vector3 endPosition;

    public ConnectType connectType;

    /// <summary>The shape of the line in the format of <see cref="LineShapeReader"/>, or null for a straight line.</summary>
    public byte[]? trackData;

    [NotStored]
    public int readerIndex;

    /// <summary>Whether the line does not follow its ends after it has extended.</summary>
    public bool staticLine;

    /// <summary>Whether the line continues to move while the game time is stopped.</summary>
    public bool useUnscaledTime;

    /// <summary>The fraction of the line that extends or retracts per second.</summary>
    public float fadeSpeed = 1f;

    [NotStored]
    public bool fadeOut;

    /// <summary>Whether the textures on the line are animated.</summary>
    [NotStored]
    public bool isPlaying = true;

    readonly List<Vector3> linePositions = [];
    LineRenderer[] lineRenderers = [];
    ChainEffectState state;
    float fadeProgress;

    /// <summary>Whether the line is hidden because an object at one of its ends was destroyed.</summary>
    bool isHidden;
    Action? fadeOutCallback;

    public override void Start()
    {
        lineRenderers = sceneObject.GetComponentsInChildren<LineRenderer>();
        ApplyPositions();
    }

    /// <summary>Updates the line after the animations, which may have moved its ends.</summary>
    public override void LateUpdate()
    {
        bool isRunning = Time.timeScale != 0f || useUnscaledTime;
        SetMaterialAnim(isRunning);
        if (!isRunning || staticLine && state == ChainEffectState.loop)
            return;
        if (IsEndMissing())
        {
            // Continue a fade-out while the line is hidden, because its callback must be called.
            if (state is ChainEffectState.fadeOut or ChainEffectState.end)
                UpdatePositions();
            foreach (LineRenderer line in lineRenderers)
                line.positionCount = 0;
            isHidden = true;
            return;
        }
        if (state == ChainEffectState.loop && !isHidden && !HasMoved())
            return;
        isHidden = false;
        UpdatePositions();
        ApplyPositions();
    }

    public void FadeOut(Action? callback)
    {
        fadeOutCallback = callback;
        state = ChainEffectState.fadeOut;
        fadeProgress = 0f;
        fadeOut = true;
    }

    /// <summary>Starts or stops the animation of the textures on the line.</summary>
    public void SetMaterialAnim(bool flag)
    {
        if (flag == isPlaying)
            return;
        isPlaying = flag;
        foreach (LineRenderer line in lineRenderers)
        foreach (Material? material in line.materials)
            if (material.Exists())
                TextureMotion.SetPlaying(material, flag);
    }

    bool IsEndMissing() =>
        connectType.FollowsStart() && !startTransform.Exists() || connectType.FollowsEnd() && !endTransform.Exists();

    bool HasMoved()
    {
        float distance = 0f;
        if (connectType.FollowsStart())
            distance += Vector3.Distance(startTransform!.position, startPosition);
        if (connectType.FollowsEnd())
            distance += Vector3.Distance(endTransform!.position, endPosition);
        return distance > MinMovement;
    }

    void UpdateEnds()
    {
        if (connectType.FollowsStart() && startTransform.Exists())
            startPosition = startTransform.position;
        if (connectType.FollowsEnd() && endTransform.Exists())
            endPosition = endTransform.position;
    }

    void UpdatePositions()
    {
        UpdateEnds();
        float step = (useUnscaledTime ? Time.unscaledDeltaTime : Time.deltaTime) * fadeSpeed;
        switch (state)
        {
            case ChainEffectState.fadeIn:
                fadeProgress += step;
                if (fadeProgress >= 1f)
                    state = ChainEffectState.loop;
                SetLine(startPosition, GetPoint(Math.Min(fadeProgress, 1f)));
                break;
            case ChainEffectState.loop:
                SetLine(startPosition, endPosition);
                break;
            case ChainEffectState.fadeOut:
                fadeProgress += step;
                if (fadeProgress >= 1f)
                    state = ChainEffectState.end;
                SetLine(GetPoint(Math.Min(fadeProgress, 1f)), endPosition);
                break;
            default:
                Action? callback = fadeOutCallback;
                fadeOutCallback = null;
                if (!fadeOut)
                    (state, fadeProgress) = (ChainEffectState.fadeIn, 0f);
                callback?.Invoke();
                break;
        }
    }

    Vector3 GetPoint(float fraction) => fraction == 1f ? endPosition : startPosition + (endPosition - startPosition) * fraction;

    void SetLine(Vector3 tail, Vector3 tip)
    {
        linePositions.Clear();
        linePositions.Add(tail);
        linePositions.Add(tip);
    }

    void ApplyPositions()
    {
        if (lineRenderers.Length == 0)
            return;
        if (trackData is not null)
        {
            linePositions.Clear();
            readerIndex = 0;
            UpdateEnds();
            LineShapeReader.AddPoints(trackData, ref readerIndex, startPosition, endPosition, linePositions);
        }
        Vector3[] positions = [.. linePositions];
        foreach (LineRenderer line in lineRenderers)
        {
            line.positionCount = positions.Length;
            line.SetPositions(positions);
        }
    }
}
