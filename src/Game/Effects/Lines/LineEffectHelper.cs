using Engine;

namespace VoskEngine;

/// <summary>
/// Spans all lines of an effect between two ends: it lets them grow from the start, keeps them at their ends and lets them shrink
/// again towards the end. Without a request to fade out, the end begins anew.
/// </summary>
[UpdateOrder(UpdateOrderAttribute.Followers + 1)]
public sealed class LineEffectHelper : Component
{
    /// <summary>Ends that move less are at rest.</summary>
    const float SmallestMove = 0.000001f;

    public Transform? startTransform;
    public Transform? endTransform;

    /// <summary>Where the ends are, or were when they were last followed.</summary>
    public Vector3 startPosition;

    /// <inheritdoc cref="startPosition"/>
    public Vector3 endPosition;

    public ConnectType connectType;

    /// <summary>The bend of the line; null for a straight one. See <see cref="LineTrack"/>.</summary>
    public byte[]? trackData;

    [NotStored]
    public int readerIndex;

    /// <summary>Once it has grown, the line stays where it is.</summary>
    public bool staticLine;

    /// <summary>The line moves on while the game's time stands still.</summary>
    public bool useUnscaledTime;

    /// <summary>The share of the line that grows or shrinks in a second.</summary>
    public float fadeSpeed = 1f;

    [NotStored]
    public bool fadeOut;

    /// <summary>The pictures on the line move.</summary>
    [NotStored]
    public bool isPlaying = true;

    readonly List<Vector3> _linePosList = [];
    LineRenderer[] _lineRenders = [];
    ChainEffectState _state;
    float _fadePct;

    /// <summary>An end was gone when that was last looked at.</summary>
    bool isHidden;
    Action? _fadeOutCallback;

    public override void Start()
    {
        _lineRenders = sceneObject.GetComponentsInChildren<LineRenderer>();
        ApplyPositions();
    }

    /// <summary>Late, as animations move what the line is bound to.</summary>
    public override void LateUpdate()
    {
        bool runs = Time.timeScale != 0f || useUnscaledTime;
        SetMaterialAnim(runs);
        if (!runs || staticLine && _state == ChainEffectState.loop)
            return;
        if (HasLostEnd())
        {
            // What fades out goes on unseen: somebody waits for its end.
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

    /// <summary>Lets the pictures on the line move, or stops them.</summary>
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
