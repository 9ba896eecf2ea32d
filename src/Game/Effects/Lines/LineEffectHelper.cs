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
    const float SmallestMove = 0.000001f;

    public Transform? startTransform;
    public Transform? endTransform;

    /// <summary>The current or last known position of the line's start.</summary>
    public Vector3 startPosition;

    /// <summary>The current or last known position of the line's end.</summary>
    public Vector3 endPosition;

    public ConnectType connectType;

    /// <summary>The shape of the line in the format of <see cref="LineTrack"/>, or null for a straight line.</summary>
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

    readonly List<Vector3> _linePosList = [];
    LineRenderer[] _lineRenders = [];
    ChainEffectState _state;
    float _fadePct;

    /// <summary>Whether the line is hidden because an object at one of its ends was destroyed.</summary>
    bool isHidden;
    Action? _fadeOutCallback;

    public override void Start()
    {
        _lineRenders = sceneObject.GetComponentsInChildren<LineRenderer>();
        ApplyPositions();
    }

    /// <summary>Updates the line after the animations, which may have moved its ends.</summary>
    public override void LateUpdate()
    {
        bool runs = Time.timeScale != 0f || useUnscaledTime;
        SetMaterialAnim(runs);
        if (!runs || staticLine && _state == ChainEffectState.loop)
            return;
        if (HasLostEnd())
        {
            // Continue a fade-out while the line is hidden, because its callback must be called.
            if (_state is ChainEffectState.fadeOut or ChainEffectState.end)
                UpdatePositions();
            foreach (LineRenderer line in _lineRenders)
                line.positionCount = 0;
            isHidden = true;
            return;
        }
        if (_state == ChainEffectState.loop && !isHidden && !HasMoved())
            return;
        isHidden = false;
        UpdatePositions();
        ApplyPositions();
    }

    public void FadeOut(Action? callback)
    {
        _fadeOutCallback = callback;
        _state = ChainEffectState.fadeOut;
        _fadePct = 0f;
        fadeOut = true;
    }

    /// <summary>Starts or stops the animation of the textures on the line.</summary>
    public void SetMaterialAnim(bool flag)
    {
        if (flag == isPlaying)
            return;
        isPlaying = flag;
        foreach (LineRenderer line in _lineRenders)
        foreach (Material? material in line.materials)
            if (material.Exists())
                TextureMotion.Set(material, flag);
    }

    bool HasLostEnd() =>
        connectType.FollowsStart() && !startTransform.Exists() || connectType.FollowsEnd() && !endTransform.Exists();

    bool HasMoved()
    {
        float moved = 0f;
        if (connectType.FollowsStart())
            moved += Vector3.Distance(startTransform!.position, startPosition);
        if (connectType.FollowsEnd())
            moved += Vector3.Distance(endTransform!.position, endPosition);
        return moved > SmallestMove;
    }

    void FollowEnds()
    {
        if (connectType.FollowsStart() && startTransform.Exists())
            startPosition = startTransform.position;
        if (connectType.FollowsEnd() && endTransform.Exists())
            endPosition = endTransform.position;
    }

    void UpdatePositions()
    {
        FollowEnds();
        float step = (useUnscaledTime ? Time.unscaledDeltaTime : Time.deltaTime) * fadeSpeed;
        switch (_state)
        {
            case ChainEffectState.fadeIn:
                _fadePct += step;
                if (_fadePct >= 1f)
                    _state = ChainEffectState.loop;
                SetLine(startPosition, PointAt(Math.Min(_fadePct, 1f)));
                break;
            case ChainEffectState.loop:
                SetLine(startPosition, endPosition);
                break;
            case ChainEffectState.fadeOut:
                _fadePct += step;
                if (_fadePct >= 1f)
                    _state = ChainEffectState.end;
                SetLine(PointAt(Math.Min(_fadePct, 1f)), endPosition);
                break;
            default:
                Action? callback = _fadeOutCallback;
                _fadeOutCallback = null;
                if (!fadeOut)
                    (_state, _fadePct) = (ChainEffectState.fadeIn, 0f);
                callback?.Invoke();
                break;
        }
    }

    Vector3 PointAt(float share) => share == 1f ? endPosition : startPosition + (endPosition - startPosition) * share;

    void SetLine(Vector3 tail, Vector3 tip)
    {
        _linePosList.Clear();
        _linePosList.Add(tail);
        _linePosList.Add(tip);
    }

    void ApplyPositions()
    {
        if (_lineRenders.Length == 0)
            return;
        if (trackData is not null)
        {
            _linePosList.Clear();
            readerIndex = 0;
            FollowEnds();
            LineTrack.Lay(trackData, ref readerIndex, startPosition, endPosition, _linePosList);
        }
        Vector3[] positions = [.. _linePosList];
        foreach (LineRenderer line in _lineRenders)
        {
            line.positionCount = positions.Length;
            line.SetPositions(positions);
        }
    }
}
