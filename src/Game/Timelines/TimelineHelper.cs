using Ambrix.AssetBundles;
using Engine;
using Engine.Timelines;
using ScriptHost;

namespace VoskEngine;

/// <summary>
/// Plays a cut-in at the position of its object. A cut-in is an object with timelines, a camera and characters, which are all on
/// the layer "Cutin". The main camera moves there, the cut-in's camera takes over, and finally the view returns to the main
/// camera. The previous state is restored even if the cut-in is interrupted.
/// </summary>
[ScriptApi]
public sealed partial class TimelineHelper : Component
{
    const string CutinLayer = "Cutin";

    /// <summary>The distance between the object and the end position of the main camera.</summary>
    const float CameraDistance = 3f;

    /// <summary>The current cut-in, or null.</summary>
    [NotStored]
    public SceneObject? timelineObject;

    /// <summary>
    /// The fraction of the way to the cut-in and back that the main camera moves per second. If it is not positive, the main
    /// camera does not move.
    /// </summary>
    public float inOutSpeed = -1f;

    PlayState state;
    TimelineDirector[] director = [];
    Vector3 positionPlay;
    Quaternion quaternionPlay;
    Transform? cameraTransform;

    /// <summary>The parent of the main camera before the cut-in, or null.</summary>
    Transform? cameraParent;

    /// <summary>The original pose of the main camera relative to <see cref="cameraParent"/>.</summary>
    (Vector3 Position, Quaternion Rotation) localHome;
    float inOutPct;
    bool autoPlay;

    /// <summary>The main camera that does not render while the cut-in is visible.</summary>
    Camera? suspendedCamera;

    /// <summary>The helpers whose cut-ins are visible.</summary>
    static readonly List<TimelineHelper> visibleHelpers = [];

    /// <summary>The helpers that have moved the main camera. A helper must restore the camera before it is destroyed.</summary>
    static readonly HashSet<TimelineHelper> cameraMovers = [];

    /// <summary>Whether this helper currently darkens the scene. See <see cref="FadeInBlack"/>.</summary>
    bool isVeiled;

    AssetOperationHandle? templateHandle;

    /// <summary>The number of loads so far. The result of an earlier load is discarded.</summary>
    int loadCount;

    /// <summary>
    /// Gets or sets the pose to which the main camera returns. If the camera has a parent, such as a camera rig, the pose follows
    /// it.
    /// </summary>
    (Vector3 Position, Quaternion Rotation) OriginalPose
    {
        get =>
            field = cameraParent.Exists()
                ? (cameraParent.TransformPoint(localHome.Position), cameraParent.rotation * localHome.Rotation)
                : field;
        set
        {
            field = value;
            cameraParent = cameraTransform!.parent;
            if (cameraParent is not null)
                localHome = (
                    cameraParent.InverseTransformPoint(value.Position),
                    Quaternion.Inverse(cameraParent.rotation) * value.Rotation
                );
        }
    }

    /// <summary>Loads a cut-in, which replaces the current one.</summary>
    /// <param name="autoPlay">Whether to play the cut-in as soon as it is loaded.</param>
    public void Setup(string url, bool autoPlay = false)
    {
        if (HotFix.Replaces(230, this, url, autoPlay))
            return;
        int loadNumber = StartSetup(autoPlay);
        GameObjectLoader.LoadCS(url, OnLoadTimelineObject, () => this.Exists() && loadNumber == loadCount);
    }

    /// <summary>Creates a cut-in from an object, which replaces the current cut-in.</summary>
    /// <param name="obj">An object, which is copied.</param>
    public void Setup(SceneObject obj, bool autoPlay = false)
    {
        if (HotFix.Replaces(230, this, obj, autoPlay))
            return;
        StartSetup(autoPlay);
        OnLoadTimelineObject(obj);
    }

    public void Play()
    {
        if (HotFix.Replaces(234, this))
            return;
        StopCutin();
        Transform cutin = Cutin.transform;
        cutin.SetPositionAndRotation(transform.position, transform.rotation);
        Transform camera = MainCamera.transform;
        state = PlayState.fadein;
        // If another cut-in has moved the camera, use the original pose of the camera.
        TimelineHelper? other = cameraMovers.FirstOrDefault(helper => helper.cameraTransform == camera);
        cameraTransform = camera;
        OriginalPose = other?.OriginalPose ?? (camera.position, camera.rotation);
        positionPlay = transform.position - CameraDistance * camera.forward;
        quaternionPlay = Quaternion.LookRotation(camera.forward);
        inOutPct = 0f;
    }

    /// <summary>Starts the timelines and shows the view of the cut-in's camera.</summary>
    public void Playtimeline()
    {
        if (HotFix.Replaces(233, this))
            return;
        SceneObject cutin = Cutin;
        cutin.transform.SetPositionAndRotation(transform.position, transform.rotation);
        cutin.SetActive(true);
        foreach (TimelineDirector director in director)
            if (director.Exists() && director.playOnActivation)
                director.Play();
        if (CutinCamera is { } camera)
            camera.enabled = true;
    }

    public bool Release()
    {
        if (HotFix.Replaces(235, out bool result, this))
            return result;
        Cutin.SetActive(false);
        GetComponent<Animator>()?.Play();
        return true;
    }

    /// <summary>Moves the main camera back for one frame. Returns true when it has arrived.</summary>
    public bool FadeOut()
    {
        if (HotFix.Replaces(236, out bool result, this))
            return result;
        return MoveCamera(positionPlay, OriginalPose.Position, quaternionPlay, OriginalPose.Rotation);
    }

    public bool IsInPlaystate()
    {
        if (HotFix.Replaces(238, out bool result, this))
            return result;
        return state == PlayState.play;
    }

    /// <summary>
    /// Stops the cut-in. Darkens the scene and outlines the characters until <see cref="FadeOutBlack"/> is called or the next
    /// cut-in is visible.
    /// </summary>
    public void FadeInBlack()
    {
        if (HotFix.Replaces(239, this))
            return;
        StopCutin();
        state = PlayState.fadeinBlack;
    }

    public void FadeOutBlack()
    {
        if (HotFix.Replaces(240, this))
            return;
        if (state == PlayState.fadeinBlack)
            state = PlayState.fadeoutBlack;
        // A cut-in may have been set up in the meantime without being played.
        else if (isVeiled)
            SetVeilVisible(false);
    }

    public void SkipTimeline()
    {
        if (HotFix.Replaces(241, this))
            return;
        if (state == PlayState.play)
            OnTimelinePlayEnd();
    }

    public override void Start() => HotFix.Replaces(237, this);

    public override void Update()
    {
        if (HotFix.Replaces(243, this))
            return;
        if (state == PlayState.fadeoutBlack)
        {
            SetVeilVisible(false);
            state = PlayState.none;
        }
        else if (state == PlayState.fadeinBlack)
            SetVeilVisible(true);
        if (!timelineObject.Exists())
        {
            StopCutin();
            return;
        }
        TryAutoPlay();
        // The scene may change during a cut-in, and with it the main camera.
        if (state == PlayState.play && Camera.main is { } main && main != suspendedCamera)
        {
            ResumeCamera();
            SuspendCamera(main);
        }
        // There may be no main camera while scenes change.
        if (state == PlayState.fadein && Camera.main is not null && FadeIn())
            ShowCutin();
        else if (
            state == PlayState.play
            && director.Length > 0
            && !Array.Exists(director, director => director is { isRunning: true })
        )
            OnTimelinePlayEnd();
        // Continue in the same frame, so that the cut-in's characters are never visible in the normal view.
        if (state == PlayState.fadeout && FadeOut())
            state = PlayState.done;
        if (state != PlayState.done)
            return;
        // Restore the exact pose, even if the camera did not move back gradually.
        RestoreCamera();
        Release();
        (state, inOutPct) = (PlayState.setup, 0f);
    }

    /// <summary>Ends the cut-in when the component is disabled.</summary>
    public override void OnDisable()
    {
        StopCutin();
        if (isVeiled)
            SetVeilVisible(false);
    }

    // Destroys the cut-in even if the object was never active.
    protected override void DestroyCore()
    {
        base.DestroyCore();
        DestroyCutin();
    }

    enum PlayState
    {
        none = 0,
        setup = 1,
        fadein = 2,
        play = 3,
        fadeout = 4,
        done = 5,
        fadeinBlack = 6,
        fadeoutBlack = 7,
    }
}
