using Ambrix.AssetBundles;
using Engine;
using Engine.Timelines;
using ScriptHost;

namespace VoskEngine;

/// <summary>
/// Plays a cut-in where its object is: a template with timelines, a camera and figures of its own, all of them on the layer "Cutin". The
/// main camera goes there, the cut-in's own camera takes over the picture, and in the end the main camera has it again. Whichever way a
/// cut-in is left, all that it has taken is given back.
/// </summary>
[ScriptApi]
public sealed partial class TimelineHelper : Component
{
    const string CutinLayer = "Cutin";

    /// <summary>How far before the object the main camera goes.</summary>
    const float Distance = 3f;

    /// <summary>The cut-in, while there is one.</summary>
    [NotStored]
    public SceneObject? timelineObject;

    /// <summary>Which part of its way to the cut-in and back the main camera goes in a second; it stays where it is at 0 and below.</summary>
    public float inOutSpeed = -1f;

    PlayState _state;
    TimelineDirector[] _director = [];
    Vector3 positionPlay;
    Quaternion quaternionPlay;
    Transform? cameraTransform;

    /// <summary>What the main camera hung on when it left, and its place there.</summary>
    Transform? carrier;
    (Vector3 Position, Quaternion Rotation) onCarrier;
    float inOutPct;
    bool autoPlay;

    /// <summary>The camera whose sight has been taken.</summary>
    Camera? blindCamera;

    /// <summary>Those that have the picture at the moment.</summary>
    static readonly List<TimelineHelper> playing = [];

    /// <summary>Those that have moved the main camera from where it was. One that is being destroyed still has to bring it back.</summary>
    static readonly HashSet<TimelineHelper> moving = [];

    /// <summary>The veil is on because of this one.</summary>
    bool isVeiled;

    AssetOperationHandle? loaded;

    /// <summary>The number of the last load that was begun: earlier ones are not wanted any more.</summary>
    int loads;

    /// <summary>Where the main camera belongs. What carries it, such as a rig that follows somebody, takes the place along.</summary>
    (Vector3 Position, Quaternion Rotation) Home
    {
        get =>
            field = carrier.Exists()
                ? (carrier.TransformPoint(onCarrier.Position), carrier.rotation * onCarrier.Rotation)
                : field;
        set
        {
            field = value;
            carrier = cameraTransform!.parent;
            if (carrier is not null)
                onCarrier = (
                    carrier.InverseTransformPoint(value.Position),
                    Quaternion.Inverse(carrier.rotation) * value.Rotation
                );
        }
    }

    /// <summary>Loads a cut-in, in place of the present one.</summary>
    /// <param name="autoPlay">Plays it as soon as it is there.</param>
    public void Setup(string url, bool autoPlay = false)
    {
        if (HotFix.Replaces(230, this, url, autoPlay))
            return;
        int load = BeginSetup(autoPlay);
        GameObjectLoader.LoadCS(url, OnLoadTimelineObject, () => this.Exists() && load == loads);
    }

    /// <param name="obj">A template, of which a copy is made.</param>
    public void Setup(SceneObject obj, bool autoPlay = false)
    {
        if (HotFix.Replaces(230, this, obj, autoPlay))
            return;
        BeginSetup(autoPlay);
        OnLoadTimelineObject(obj);
    }

    public void Play()
    {
        if (HotFix.Replaces(234, this))
            return;
        GiveBack();
        Transform cutin = Cutin.transform;
        cutin.SetPositionAndRotation(transform.position, transform.rotation);
        Transform camera = MainCamera.transform;
        _state = PlayState.fadein;
        // Where another cut-in has the camera on its way, this one must not leave it there.
        TimelineHelper? other = moving.FirstOrDefault(helper => helper.cameraTransform == camera);
        cameraTransform = camera;
        Home = other?.Home ?? (camera.position, camera.rotation);
        positionPlay = transform.position - Distance * camera.forward;
        quaternionPlay = Quaternion.LookRotation(camera.forward);
        inOutPct = 0f;
    }

    /// <summary>Begins the timelines, and shows what the cut-in's camera sees.</summary>
    public void Playtimeline()
    {
        if (HotFix.Replaces(233, this))
            return;
        SceneObject cutin = Cutin;
        cutin.transform.SetPositionAndRotation(transform.position, transform.rotation);
        cutin.SetActive(true);
        foreach (TimelineDirector director in _director)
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

    /// <summary>Moves the main camera back by one frame; true when it is there.</summary>
    public bool FadeOut()
    {
        if (HotFix.Replaces(236, out bool result, this))
            return result;
        return Fade(positionPlay, Home.Position, quaternionPlay, Home.Rotation);
    }

    public bool IsInPlaystate()
    {
        if (HotFix.Replaces(238, out bool result, this))
            return result;
        return _state == PlayState.play;
    }

    /// <summary>Shows the veil and the outlines of cut-ins until <see cref="FadeOutBlack"/>.</summary>
    public void FadeInBlack()
    {
        if (HotFix.Replaces(239, this))
            return;
        GiveBack();
        _state = PlayState.fadeinBlack;
    }

    public void FadeOutBlack()
    {
        if (HotFix.Replaces(240, this))
            return;
        if (_state == PlayState.fadeinBlack)
            _state = PlayState.fadeoutBlack;
        // A cut-in may have been set up meanwhile, and not be played after all.
        else if (isVeiled)
            ShowVeil(false);
    }

    public void SkipTimeline()
    {
        if (HotFix.Replaces(241, this))
            return;
        if (_state == PlayState.play)
            OnTimelinePlayEnd();
    }

    public override void Start() => HotFix.Replaces(237, this);

    public override void Update()
    {
        if (HotFix.Replaces(243, this))
            return;
        if (_state == PlayState.fadeoutBlack)
        {
            ShowVeil(false);
            _state = PlayState.none;
        }
        else if (_state == PlayState.fadeinBlack)
            ShowVeil(true);
        if (!timelineObject.Exists())
        {
            GiveBack();
            return;
        }
        PlayIfDue();
        // Another scene may come during a cut-in.
        if (_state == PlayState.play && Camera.main is { } main && main != blindCamera)
        {
            GiveSight();
            Blind(main);
        }
        // Between two scenes there may be no picture to take.
        if (_state == PlayState.fadein && Camera.main is not null && FadeIn())
            TakePicture();
        else if (
            _state == PlayState.play
            && _director.Length > 0
            && !Array.Exists(_director, director => director is { isRunning: true })
        )
            OnTimelinePlayEnd();
        // Without a way back the cut-in's figures must not be seen in the world, not for one frame.
        if (_state == PlayState.fadeout && FadeOut())
            _state = PlayState.done;
        if (_state != PlayState.done)
            return;
        // The way there may have been long, and the way back none.
        BringCameraBack();
        Release();
        (_state, inOutPct) = (PlayState.setup, 0f);
    }

    /// <summary>Whoever is gone cannot end its cut-in any more.</summary>
    public override void OnDisable()
    {
        GiveBack();
        if (isVeiled)
            ShowVeil(false);
    }

    // Also when the object was never active.
    protected override void TakeApart()
    {
        base.TakeApart();
        DropCutin();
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
