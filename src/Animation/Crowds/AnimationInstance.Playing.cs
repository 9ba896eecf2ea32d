using Engine;

namespace VoskPallad;

// What it plays.
public sealed partial class AnimationInstance
{
    List<AnimationInfo>? aniInfo;
    float playSpeed = 1f;
    float speedParameter = 1f;

    /// <summary>The speed that a pause keeps.</summary>
    float cacheParameter = 1f;
    float preAniFrame;
    int preAniIndex = -1;
    float transitionDuration;
    float transitionTimer;
    float transitionProgress = 1f;

    /// <summary>How fast its animation runs: 0 while it pauses, is at its end or switched off, below 0 on the way back.</summary>
    internal float speed => playSpeed * speedParameter;

    /// <summary>Where it is in its animation, in frames.</summary>
    public float curFrame
    {
        get;
        set => field = float.IsFinite(value) ? value : 0f;
    }

    /// <summary>The animation that it plays; -1 for none.</summary>
    public int aniIndex { get; private set; } = -1;

    /// <summary>Which of the prototype's textures its pose is in.</summary>
    internal int aniTextureIndex { get; private set; } = -1;

    public bool isInTransition { get; private set; }

    /// <summary>How its animation goes on at its end: 0 or 1 not at all, 2 from the beginning, 4 back again, 8 in its last pose.</summary>
    public int Mode { get; set; }

    /// <summary>What the shader knows of its pose: the frame, the frame that it comes from or -1, and how far it has come.</summary>
    internal Vector4 shaderValues
    {
        get
        {
            if (GetCurrentAnimationInfo() is not { } current)
                return new(0f, -1f, 1f, 0f);
            // One that pauses may have been set to any frame.
            float frame = Math.Clamp(curFrame, 0f, current.totalFrame - 1) + current.animationIndex;
            return isInTransition && GetPreAnimationInfo() is { } before && before.textureIndex == current.textureIndex
                ? new(frame, Math.Clamp(preAniFrame, 0f, before.totalFrame - 1) + before.animationIndex, transitionProgress, 0f)
                : new(frame, -1f, 1f, 0f);
        }
    }

    /// <summary>What it can play. Whoever has just made it need not wait for its first frame.</summary>
    List<AnimationInfo>? Animations
    {
        get
        {
            if (aniInfo is null && isActiveAndEnabled)
                SetUp();
            return aniInfo;
        }
    }

    public bool IsPlaying() => aniIndex >= 0 || isMeshRender;

    public bool IsReady() => aniInfo is not null;

    public bool IsLoop() => Mode == WrapModes.Loop;

    public bool IsPause() => speedParameter == 0f;

    public int GetAnimationCount() => Animations?.Count ?? 0;

    [NoVAzaviz]
    public AnimationInfo? GetAnimationInfo(int index) => (uint)index < (uint)GetAnimationCount() ? aniInfo![index] : null;

    [NoVAzaviz]
    public AnimationInfo? GetCurrentAnimationInfo() => GetAnimationInfo(aniIndex);

    [NoVAzaviz]
    public AnimationInfo? GetPreAnimationInfo() => GetAnimationInfo(preAniIndex);

    /// <summary>The number of the animation whose name has this <see cref="TextHash"/>; below 0 when there is none.</summary>
    public int FindAnimationInfo(int hash)
    {
        int from = 0,
            to = GetAnimationCount() - 1;
        while (from <= to)
        {
            int middle = (from + to) / 2;
            int found = aniInfo![middle].animationNameHash;
            if (found == hash)
                return middle;
            (from, to) = found < hash ? (middle + 1, to) : (from, middle - 1);
        }
        return -1;
    }

    /// <summary>Plays an animation from its beginning, at once.</summary>
    public void PlayAnimation(int animationIndex)
    {
        if (Animations is null || animationIndex == aniIndex && !IsPause())
            return;
        if (GetAnimationInfo(animationIndex) is not { } next)
        {
            Debug.LogError("[AnimationInstance] PlayAnimation animation index is invalid", this);
            return;
        }
        (transitionDuration, transitionProgress, isInTransition) = (0f, 1f, false);
        (preAniFrame, preAniIndex) = (curFrame, aniIndex);
        (aniIndex, curFrame, aniTextureIndex, Mode) = (animationIndex, 0f, next.textureIndex, next.wrapMode);
        speedParameter = 1f;
    }

    /// <summary>Goes over to another animation within so many seconds. One that plays already goes on.</summary>
    public void CrossFade(string animationName, float duration) =>
        CrossFade(FindAnimationInfo(TextHash.Of(animationName)), duration);

    /// <inheritdoc cref="CrossFade(string, float)"/>
    public void CrossFade(int animationIndex, float duration)
    {
        if (animationIndex == aniIndex && !IsPause())
            return;
        PlayAnimation(animationIndex);
        if (aniIndex != animationIndex || !(duration > 0f) || preAniIndex < 0)
            return;
        (transitionDuration, transitionTimer, transitionProgress, isInTransition) = (duration, 0f, 0f, true);
    }

    public void PlayNextAnim() => CrossFade((aniIndex + 1) % Math.Max(GetAnimationCount(), 1), 0.2f);

    public void Pause()
    {
        if (!IsPause())
            (cacheParameter, speedParameter) = (speedParameter, 0f);
    }

    public void Resume()
    {
        if (IsPause())
            speedParameter = cacheParameter;
    }

    /// <summary>Plays nothing any more, and is not to be seen.</summary>
    public void Stop() => (aniIndex, preAniIndex, curFrame, isInTransition) = (-1, -1, 0f, false);

    /// <summary>Moves on by a frame of the game.</summary>
    internal void UpdateAnimation()
    {
        foreach (AnimationInstance attachment in listAttachment)
            if (attachment.Exists())
                attachment.worldTransform.SetPositionAndRotation(worldTransform.position, worldTransform.rotation);
        if (speedParameter == 0f || GetCurrentAnimationInfo() is not { } playing)
            return;
        if (isInTransition)
        {
            transitionTimer += Time.deltaTime;
            transitionProgress = Math.Min(1f, transitionTimer / transitionDuration);
            if (transitionProgress >= 1f)
                (isInTransition, preAniFrame, preAniIndex) = (false, -1f, -1);
        }
        curFrame += Time.deltaTime * speed * playing.fps;
        int last = playing.totalFrame - 1;
        if (curFrame < 0f || curFrame >= last)
            GoOnAtEnd(last);
    }

    void GoOnAtEnd(int last)
    {
        float passed = curFrame;
        // What has a single frame stays in it.
        curFrame = last <= 0 ? 0f : passed % last;
        if (curFrame < 0f)
            curFrame += last;
        switch (Mode)
        {
            case WrapModes.Default or WrapModes.Once:
                Pause();
                break;
            case WrapModes.ClampForever:
                curFrame = Math.Clamp(passed, 0f, last);
                break;
            case WrapModes.PingPong when last > 0 && (int)MathF.Floor(passed / last) % 2 != 0:
                curFrame = last - curFrame;
                speedParameter = -speedParameter;
                break;
        }
    }
}
