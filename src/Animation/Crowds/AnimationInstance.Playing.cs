using Engine;

namespace VoskPallad;

// The animations of the character.
public sealed partial class AnimationInstance
{
    List<AnimationInfo>? aniInfo;
    float playSpeed = 1f;
    float speedParameter = 1f;

    /// <summary>The speed that is restored after a pause.</summary>
    float cacheParameter = 1f;
    float preAniFrame;
    int preAniIndex = -1;
    float transitionDuration;
    float transitionTimer;
    float transitionProgress = 1f;

    /// <summary>
    /// Gets the current speed factor. It is 0 while the animation is paused or the component is disabled, and negative if the
    /// animation plays backward.
    /// </summary>
    internal float speed => playSpeed * speedParameter;

    /// <summary>Gets or sets the current position in the animation, in frames.</summary>
    public float curFrame
    {
        get;
        set => field = float.IsFinite(value) ? value : 0f;
    }

    /// <summary>Gets the index of the current animation, or -1 if there is none.</summary>
    public int aniIndex { get; private set; } = -1;

    /// <summary>Gets the index of the prototype's texture that contains the current pose.</summary>
    internal int aniTextureIndex { get; private set; } = -1;

    public bool isInTransition { get; private set; }

    /// <summary>
    /// Gets or sets the behavior at the end of the animation: 0 or 1 returns to the start and stops, 2 repeats, 4 alternates
    /// between forward and backward, and 8 keeps the last pose.
    /// </summary>
    public int Mode { get; set; }

    /// <summary>
    /// Gets the values for the shader: the current frame, the frame of the previous animation or -1, and the progress of the
    /// transition.
    /// </summary>
    internal Vector4 shaderValues
    {
        get
        {
            if (GetCurrentAnimationInfo() is not { } current)
                return new(0f, -1f, 1f, 0f);
            // While the animation is paused, code may set any frame.
            float frame = Math.Clamp(curFrame, 0f, current.totalFrame - 1) + current.animationIndex;
            return isInTransition && GetPreAnimationInfo() is { } previous && previous.textureIndex == current.textureIndex
                ? new(
                    frame,
                    Math.Clamp(preAniFrame, 0f, previous.totalFrame - 1) + previous.animationIndex,
                    transitionProgress,
                    0f
                )
                : new(frame, -1f, 1f, 0f);
        }
    }

    /// <summary>
    /// Gets the animations of the prototype, or null if they are not loaded. If the instance is new, it is initialized
    /// immediately instead of in its first frame.
    /// </summary>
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

    /// <summary>
    /// Returns the index of the animation whose name has the given <see cref="TextHash"/>, or -1 if there is none.
    /// </summary>
    public int FindAnimationInfo(int hash)
    {
        int from = 0,
            to = GetAnimationCount() - 1;
        while (from <= to)
        {
            int middle = (from + to) / 2;
            int currentHash = aniInfo![middle].animationNameHash;
            if (currentHash == hash)
                return middle;
            (from, to) = currentHash < hash ? (middle + 1, to) : (from, middle - 1);
        }
        return -1;
    }

    /// <summary>
    /// Switches to an animation immediately and plays it from its start. If the animation is already playing, it continues.
    /// </summary>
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

    /// <summary>Fades to another animation in a number of seconds. If the animation is already playing, it continues.</summary>
    public void CrossFade(string animationName, float duration) =>
        CrossFade(FindAnimationInfo(TextHash.Compute(animationName)), duration);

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

    /// <summary>Stops the animation and hides the character until another animation is played.</summary>
    public void Stop() => (aniIndex, preAniIndex, curFrame, isInTransition) = (-1, -1, 0f, false);

    /// <summary>Advances the animation by the duration of the frame.</summary>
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
            HandleEnd(last);
    }

    void HandleEnd(int last)
    {
        float unwrappedFrame = curFrame;
        // An animation with a single frame stays there.
        curFrame = last <= 0 ? 0f : unwrappedFrame % last;
        if (curFrame < 0f)
            curFrame += last;
        switch (Mode)
        {
            case WrapModes.Default or WrapModes.Once:
                Pause();
                break;
            case WrapModes.ClampForever:
                curFrame = Math.Clamp(unwrappedFrame, 0f, last);
                break;
            case WrapModes.PingPong when last > 0 && (int)MathF.Floor(unwrappedFrame / last) % 2 != 0:
                curFrame = last - curFrame;
                speedParameter = -speedParameter;
                break;
        }
    }
}
