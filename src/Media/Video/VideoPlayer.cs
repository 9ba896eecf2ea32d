using Engine.Events;
using Engine.Sound;

namespace Engine.Video;

/// <summary>
/// Plays a video clip with its sound, to a texture or over the output of a camera. The clip is first prepared in the
/// background. A clip that cannot be read also becomes prepared, but ends as soon as it is played.
/// </summary>
[ScriptApi]
public sealed class VideoPlayer : Component
{
    /// <summary>Gets or sets the clip. If another clip is playing, the new one starts from its beginning.</summary>
    [Stored]
    public VideoClip? clip
    {
        get;
        set
        {
            if (field == value)
                return;
            field = value;
            if (playback is null && !isPrepared)
                return;
            var (wasPlaying, wasPreparing) = (isPlaying, isPreparing);
            Stop();
            if (wasPlaying)
                Play();
            else if (wasPreparing)
                Prepare();
        }
    }

    /// <summary>
    /// Whether playback starts automatically in the first frame of the component, unless a script has prepared the clip before.
    /// </summary>
    public bool playOnCreate = true;
    public bool isLooping;

    /// <summary>Whether the first frame is shown before the clip plays.</summary>
    public bool waitForFirstFrame = true;

    /// <summary>
    /// Whether to skip frames if the game is slower than the clip. Otherwise all frames are shown, and the video falls behind the
    /// sound.
    /// </summary>
    public bool skipOnDrop = true;

    /// <summary>The volume, from 0 to 1.</summary>
    public float volume = 1f;

    /// <summary>
    /// The distance from the object up to which the sound has its full volume. From the distance <see cref="far"/> on, the sound
    /// is silent. If <see cref="far"/> is 0, the volume does not depend on the distance.
    /// </summary>
    public float near = 1f;
    public float far;

    /// <summary>The texture to which the clip is drawn. If it is null, the player creates its own texture.</summary>
    public RenderTexture? targetTexture;

    internal Playback? playback { get; private set; }

    /// <summary>Gets the next loop iteration, which is prepared before the current one ends.</summary>
    internal Playback? nextPlayback { get; private set; }
    FrameRenderer? frameRenderer;
    RenderTexture? ownTexture;

    /// <summary>The texture that contains the last frame that was drawn.</summary>
    RenderTexture? drawnTexture;
    double startTime;
    bool isPreparing;

    /// <summary>Whether the player only seeks, so that <see cref="prepareCompleted"/> must not be raised again.</summary>
    bool isSeeking;

    /// <summary>Whether <see cref="drawnTexture"/> contains a frame that can be displayed.</summary>
    bool hasShownFrame;

    /// <summary>Whether the last frame must still be drawn, because the graphics driver was not ready for it.</summary>
    bool needsDraw;

    /// <summary>
    /// Whether the application was paused or resumed since the last frame. The time of the pause is then not added to the clip.
    /// </summary>
    bool wasPaused;

    /// <summary>
    /// Raised on the main thread when the clip has been prepared and is ready to play. Seeking in a prepared clip does not
    /// raise the event again.
    /// </summary>
    public event Action<VideoPlayer>? prepareCompleted;

    /// <summary>Raised when the clip has reached its end, also if it repeats.</summary>
    public event Action<VideoPlayer>? endReached;

    /// <summary>
    /// Gets or sets the camera whose output the clip covers, except for the UI. The clip is removed when the video player is
    /// stopped or disabled.
    /// </summary>
    [Stored]
    public Camera? targetCamera
    {
        get;
        set
        {
            if (field.Exists() && field.overlay == drawnTexture)
                field.overlay = null;
            field = value;
            UpdateCameraOverlay();
        }
    }

    public bool isPrepared { get; private set; }
    public bool isPlaying { get; private set; }

    /// <summary>
    /// Gets the texture to which the clip is drawn. Without a <see cref="targetTexture"/>, it is null before the first frame.
    /// </summary>
    public RenderTexture? texture => targetTexture.Exists() ? targetTexture : ownTexture;

    /// <summary>
    /// Gets or sets the position in the clip in seconds. Setting it prepares the clip again, or only sets the start position if
    /// the clip is neither prepared nor being prepared.
    /// </summary>
    public double time
    {
        get => playback?.Time ?? startTime;
        set
        {
            startTime = Math.Max(value, 0.0);
            if (playback is null && !isPreparing)
                return;
            var (wasPlaying, wasNotified) = (isPlaying, isPrepared || isSeeking);
            DisposePlayback();
            Prepare();
            (isPlaying, isSeeking) = (wasPlaying, wasNotified);
        }
    }

    public override void Start()
    {
        if (playOnCreate && !isPreparing && !isPrepared)
            Play();
    }

    public void Prepare() => isPreparing = !isPrepared;

    public void Play()
    {
        isPlaying = true;
        Prepare();
        if (isPrepared && isActiveAndEnabled)
            playback?.Play();
    }

    public void Pause()
    {
        isPlaying = false;
        playback?.Pause();
        // Otherwise the next iteration would start automatically if the sound of the current one had just ended.
        DisposeNextPlayback();
    }

    /// <summary>Stops the clip. The next playback starts at the beginning.</summary>
    public void Stop()
    {
        DisposePlayback();
        startTime = 0.0;
        hasShownFrame = needsDraw = false;
        UpdateCameraOverlay();
    }

    public override void LateUpdate()
    {
        SoundOutput.Mixer.Dispatch();
        float deltaTime = wasPaused ? 0f : Time.unscaledDeltaTime;
        wasPaused = false;
        if (isPreparing)
            FinishPreparing();
        if (isPrepared)
        {
            playback?.Advance(deltaTime);
            nextPlayback?.Advance(0.0);
            if ((isPlaying || waitForFirstFrame) && playback?.GetNextFrame(skipOnDrop) is { } frame)
                SetFrame(frame);
            // The target texture can be replaced while the clip is paused.
            needsDraw |= hasShownFrame && texture != drawnTexture;
        }
        if (needsDraw)
            DrawFrame();
        if (!isPrepared || !isPlaying)
            return;
        if (playback?.HasEnded != false)
            OnClipEnded();
        else if (isLooping && nextPlayback is null && playback.IsDecoded && clip.Exists())
        {
            nextPlayback = new(clip, clip.Info!, 0.0, GetVolume);
            nextPlayback.ScheduleAfter(playback);
        }
    }

    /// <summary>Continues a clip that was playing when the player was disabled.</summary>
    public override void OnEnable()
    {
        if (isPlaying && isPrepared)
            playback?.Play();
        UpdateCameraOverlay();
    }

    public override void OnDisable()
    {
        playback?.Pause();
        DisposeNextPlayback();
        // Do not show the last frame of a clip that has ended again.
        hasShownFrame &= isPrepared;
        needsDraw &= isPrepared;
        UpdateCameraOverlay();
    }

    public override void OnDestroy()
    {
        DisposePlayback();
        targetCamera = null;
        frameRenderer?.Dispose();
        Destroy(ownTexture);
    }

    public override void OnApplicationPause(bool paused) => (SoundOutput.Mixer.IsSuspended, wasPaused) = (paused, true);

    /// <summary>Checks whether the clip's properties and first frame are available, without blocking the game.</summary>
    void FinishPreparing()
    {
        if (clip.Exists() && playback is null)
        {
            if (!clip.IsInfoAvailable)
                return;
            if (clip.Info is { } info)
                playback = new(clip, info, startTime, GetVolume);
        }
        if (playback?.IsReady == false)
            return;
        (isPreparing, isPrepared) = (false, true);
        // A listener may seek immediately.
        bool wasNotified = isSeeking;
        isSeeking = false;
        if (!wasNotified)
            Listeners.Call(prepareCompleted, this);
        if (isPlaying)
            playback?.Play();
    }

    void DrawFrame()
    {
        ClipInfo info = frameRenderer!.Info;
        if (!targetTexture.Exists() && (ownTexture?.width, ownTexture?.height) != (info.Width, info.Height))
        {
            Destroy(ownTexture);
            ownTexture = new(info.Width, info.Height, 0) { name = "Video" };
        }
        needsDraw = !frameRenderer.Draw(texture!);
        if (needsDraw)
            return;
        drawnTexture = texture;
        hasShownFrame = true;
        UpdateCameraOverlay();
    }

    void SetFrame(byte[] frame)
    {
        ClipInfo info = clip!.Info!;
        if (frameRenderer?.Info != info)
        {
            frameRenderer?.Dispose();
            frameRenderer = new(info);
        }
        frameRenderer.SetFrame(frame);
        needsDraw = true;
        playback!.ReleaseFrame(frame);
    }

    void UpdateCameraOverlay()
    {
        if (!targetCamera.Exists())
            return;
        if (hasShownFrame && isActiveAndEnabled)
            targetCamera.overlay = drawnTexture;
        else if (targetCamera.overlay == drawnTexture)
            targetCamera.overlay = null;
    }

    void OnClipEnded()
    {
        // Do not repeat a clip without frames, because it would restart in every frame of the game.
        bool repeats = isLooping && clip.Exists() && playback is not null && (playback.HasShownFrames || startTime > 0.0);
        Playback? nextIteration = null;
        // The next iteration may already be prepared. If the clip does not repeat any more, discard it.
        if (repeats)
            (nextIteration, nextPlayback) = (nextPlayback, null);
        DisposePlayback();
        startTime = 0.0;
        if (repeats)
        {
            (playback, isPlaying, isPrepared) = (nextIteration ?? new(clip!, clip!.Info!, 0.0, GetVolume), true, true);
            playback.Play();
        }
        Listeners.Call(endReached, this);
    }

    void DisposePlayback()
    {
        playback?.Dispose();
        playback = null;
        DisposeNextPlayback();
        isPreparing = isPrepared = isPlaying = isSeeking = false;
    }

    void DisposeNextPlayback()
    {
        nextPlayback?.Dispose();
        nextPlayback = null;
    }

    (float Left, float Right) GetVolume()
    {
        var (left, right) = Spatializer.GetGains(transform.position, near, far, SoundEngine.Listener);
        return (left * MathF.Sqrt(2f) * volume, right * MathF.Sqrt(2f) * volume);
    }
}
