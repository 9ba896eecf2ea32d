using Engine.Events;
using Engine.Sound;

namespace Engine.Video;

/// <summary>
/// Plays a clip with its sound: into a texture, or over what a camera shows. It is prepared first, which takes a moment and no time of
/// the game; one that cannot be read is prepared all the same, and then ends at once.
/// </summary>
[ScriptApi]
public sealed class VideoPlayer : Component
{
    /// <summary>Another one begins at its beginning, in the place of one that plays.</summary>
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
            var (goesOn, isAsked) = (isPlaying, isPreparing);
            Stop();
            if (goesOn)
                Play();
            else if (isAsked)
                Prepare();
        }
    }

    /// <summary>Begins by itself once the object is there.</summary>
    public bool playOnCreate = true;
    public bool isLooping;

    /// <summary>The first picture can be seen before the clip plays.</summary>
    public bool waitForFirstFrame = true;

    /// <summary>Leaves out pictures when the game is slower than the clip. Otherwise all are seen, and the sound is ahead.</summary>
    public bool skipOnDrop = true;

    /// <summary>0 to 1.</summary>
    public float volume = 1f;

    /// <summary>
    /// How far the sound carries from the object: with full volume to the first distance, not at all from the second on. Without the
    /// second one it is heard alike everywhere.
    /// </summary>
    public float near = 1f;
    public float far;

    /// <summary>What the clip is drawn to; without one it has a texture of its own.</summary>
    public RenderTexture? targetTexture;

    internal Playback? playback { get; private set; }

    /// <summary>The next round, which is made ready while this one ends.</summary>
    internal Playback? next { get; private set; }
    VideoPicture? picture;
    RenderTexture? ownTexture;

    /// <summary>Has the latest picture that was drawn.</summary>
    RenderTexture? drawnTo;
    double start;
    bool isPreparing;

    /// <summary>That the clip can play has been told, and it only jumps to another moment.</summary>
    bool isJumping;

    /// <summary>A picture has been drawn since the player was last stopped.</summary>
    bool isSeen;

    /// <summary>The latest picture has yet to be drawn, whatever becomes of the clip until the graphics driver is ready for it.</summary>
    bool isDue;

    /// <summary>The program was paused before this frame, and the clip with it.</summary>
    bool wasPaused;

    /// <summary>The clip can play: on the main thread, once for each <see cref="Prepare"/>.</summary>
    public event Action<VideoPlayer>? prepareCompleted;

    /// <summary>The clip has come to its end, also when it begins anew.</summary>
    public event Action<VideoPlayer>? endReached;

    /// <summary>The camera over whose picture the clip is shown, below the UI, until the player is stopped or switched off.</summary>
    [Stored]
    public Camera? targetCamera
    {
        get;
        set
        {
            if (field.Exists() && field.overlay == drawnTo)
                field.overlay = null;
            field = value;
            ShowOnCamera();
        }
    }

    public bool isPrepared { get; private set; }
    public bool isPlaying { get; private set; }

    /// <summary>What the clip is drawn to; null before its first picture.</summary>
    public RenderTexture? texture => targetTexture.Exists() ? targetTexture : ownTexture;

    /// <summary>The moment of the clip in seconds. A prepared one is prepared again when it is set.</summary>
    public double time
    {
        get => playback?.Time ?? start;
        set
        {
            start = Math.Max(value, 0.0);
            if (playback is null && !isPreparing)
                return;
            var (goesOn, isTold) = (isPlaying, isPrepared || isJumping);
            Drop();
            Prepare();
            (isPlaying, isJumping) = (goesOn, isTold);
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
        // It would begin by itself when the sound of this one has just ended.
        DropNext();
    }

    /// <summary>Ends the clip; the next time it begins at its beginning.</summary>
    public void Stop()
    {
        Drop();
        start = 0.0;
        isSeen = isDue = false;
        ShowOnCamera();
    }

    public override void LateUpdate()
    {
        SoundOutput.Mixer.Dispatch();
        float step = wasPaused ? 0f : Time.unscaledDeltaTime;
        wasPaused = false;
        if (isPreparing)
            FinishPreparing();
        if (isPrepared)
        {
            playback?.Advance(step);
            next?.Advance(0.0);
            if ((isPlaying || waitForFirstFrame) && playback?.NextPicture(skipOnDrop) is { } decoded)
                Take(decoded);
            // One that stands still can have been given another texture.
            isDue |= isSeen && texture != drawnTo;
        }
        if (isDue)
            ShowPicture();
        if (!isPrepared || !isPlaying)
            return;
        if (playback?.HasEnded != false)
            End();
        else if (isLooping && next is null && playback.IsAllRead && clip.Exists())
        {
            next = new(clip, clip.Info!, 0.0, Loudness);
            next.Follow(playback);
        }
    }

    /// <summary>What played when it was switched off goes on.</summary>
    public override void OnEnable()
    {
        if (isPlaying && isPrepared)
            playback?.Play();
        ShowOnCamera();
    }

    public override void OnDisable()
    {
        playback?.Pause();
        DropNext();
        // The last picture of a clip that has ended does not come back.
        isSeen &= isPrepared;
        isDue &= isPrepared;
        ShowOnCamera();
    }

    public override void OnDestroy()
    {
        Drop();
        targetCamera = null;
        picture?.Dispose();
        Destroy(ownTexture);
    }

    public override void OnApplicationPause(bool paused) => (SoundOutput.Mixer.IsSuspended, wasPaused) = (paused, true);

    /// <summary>Waits, without holding up the frame, until the clip is known and its first picture is there.</summary>
    void FinishPreparing()
    {
        if (clip.Exists() && playback is null)
        {
            if (!clip.IsKnown)
                return;
            if (clip.Info is { } info)
                playback = new(clip, info, start, Loudness);
        }
        if (playback?.IsReady == false)
            return;
        (isPreparing, isPrepared) = (false, true);
        // Whoever is told may have it jump at once.
        bool isTold = isJumping;
        isJumping = false;
        if (!isTold)
            Listeners.Call(prepareCompleted, this);
        if (isPlaying)
            playback?.Play();
    }

    void ShowPicture()
    {
        ClipInfo info = picture!.Info;
        if (!targetTexture.Exists() && (ownTexture?.width, ownTexture?.height) != (info.Width, info.Height))
        {
            Destroy(ownTexture);
            ownTexture = new(info.Width, info.Height, 0) { name = "Video" };
        }
        isDue = !picture.Draw(texture!);
        if (isDue)
            return;
        drawnTo = texture;
        isSeen = true;
        ShowOnCamera();
    }

    void Take(byte[] decoded)
    {
        ClipInfo info = clip!.Info!;
        if (picture?.Info != info)
        {
            picture?.Dispose();
            picture = new(info);
        }
        picture.Set(decoded);
        isDue = true;
        playback!.GiveBack(decoded);
    }

    void ShowOnCamera()
    {
        if (!targetCamera.Exists())
            return;
        if (isSeen && isActiveAndEnabled)
            targetCamera.overlay = drawnTo;
        else if (targetCamera.overlay == drawnTo)
            targetCamera.overlay = null;
    }

    void End()
    {
        // One that has nothing to show would begin in every frame.
        bool again = isLooping && clip.Exists() && playback is not null && (playback.HasPictures || start > 0.0);
        Playback? following = null;
        // Without another round it ends with this one, though it may be ready already.
        if (again)
            (following, next) = (next, null);
        Drop();
        start = 0.0;
        if (again)
        {
            (playback, isPlaying, isPrepared) = (following ?? new(clip!, clip!.Info!, 0.0, Loudness), true, true);
            playback.Play();
        }
        Listeners.Call(endReached, this);
    }

    void Drop()
    {
        playback?.Dispose();
        playback = null;
        DropNext();
        isPreparing = isPrepared = isPlaying = isJumping = false;
    }

    void DropNext()
    {
        next?.Dispose();
        next = null;
    }

    (float Left, float Right) Loudness()
    {
        var (left, right) = Place.Of(transform.position, near, far, SoundEngine.Listener);
        return (left * MathF.Sqrt(2f) * volume, right * MathF.Sqrt(2f) * volume);
    }
}
