using Ambrix.AssetBundles;
using Engine;
using Engine.Timelines;
using NimbraRenderer;
using ScriptHost;
using VoskPallad;

namespace VoskEngine;

// The steps of a cut-in.
public sealed partial class TimelineHelper
{
    SceneObject Cutin =>
        timelineObject.Exists() ? timelineObject : throw new InvalidOperationException($"{name}: there is no cut-in yet");

    /// <summary>The first camera of the cut-in, switched on or not.</summary>
    Camera? CutinCamera => timelineObject.Exists() ? timelineObject.GetComponentInChildren<Camera>() : null;

    static Camera MainCamera => Camera.main ?? throw new InvalidOperationException("there is no main camera");

    int BeginSetup(bool autoPlay)
    {
        GiveBack();
        DropCutin();
        _state = PlayState.setup;
        this.autoPlay = autoPlay;
        return loads;
    }

    /// <param name="result">The handle of the load, a template, or null when the load has failed.</param>
    void OnLoadTimelineObject(object? result)
    {
        if (HotFix.Replaces(229, this, result))
            return;
        Debug.Log($"TimeLineLoadingOK {result}");
        loaded = result as AssetOperationHandle;
        if ((loaded?.AssetObject ?? result) is not SceneObject template)
        {
            // A veil over the loading ends with the picture, and there will be none.
            if (isVeiled && _state == PlayState.setup)
                ShowVeil(false);
            return;
        }
        timelineObject = Instantiate(template);
        timelineObject.SetActive(true);
        // Also what comes only later.
        EffectObject.SetUnscaled(timelineObject, true, includeInactive: true);
        _director = timelineObject.GetComponentsInChildren<TimelineDirector>();
        foreach (TimelineDirector director in _director)
        {
            director.clock = Engine.Playables.PlayableClock.Unscaled;
            // It begins with the picture, not with its object.
            director.Stop();
        }
        if (CutinCamera is { } camera)
        {
            camera.enabled = false;
            camera.depth = 1f;
            camera.cullingMask = LayerMask.GetMask(CutinLayer);
        }
        bool isShown = false;
        try
        {
            isShown = PlayIfDue() && isActiveAndEnabled;
        }
        finally
        {
            timelineObject.SetActive(isShown);
        }
    }

    /// <summary>Plays a cut-in that was to begin by itself, as soon as there is a picture to take: not between two scenes.</summary>
    bool PlayIfDue()
    {
        if (!autoPlay || Camera.main is null)
            return false;
        autoPlay = false;
        Play();
        return true;
    }

    bool FadeIn()
    {
        if (HotFix.Replaces(232, out bool result, this))
            return result;
        return Fade(Home.Position, positionPlay, Home.Rotation, quaternionPlay);
    }

    /// <summary>Moves the main camera on by one frame. It stands still with the game.</summary>
    bool Fade(Vector3 p1, Vector3 p2, Quaternion q1, Quaternion q2)
    {
        if (inOutSpeed <= 0f)
            return true;
        inOutPct = Math.Min(inOutPct + inOutSpeed * Time.deltaTime, 1f);
        CameraLerp(p1, p2, q1, q2, inOutPct);
        return inOutPct >= 1f;
    }

    void CameraLerp(Vector3 p1, Vector3 p2, Quaternion q1, Quaternion q2, float pct)
    {
        if (HotFix.Replaces(231, this, p1, p2, q1, q2, pct))
            return;
        if (!cameraTransform.Exists())
            return;
        moving.Add(this);
        cameraTransform.SetPositionAndRotation(p2 * pct + p1 * (1f - pct), Quaternion.Lerp(q1, q2, pct));
    }

    /// <summary>The cut-in's camera has the picture from now on.</summary>
    void TakePicture()
    {
        sceneObject.ResetGameObjectLayer();
        ShowVeil(false);
        _state = PlayState.play;
        Blind(MainCamera);
        Playtimeline();
    }

    void Blind(Camera camera)
    {
        camera.TakeSight();
        blindCamera = camera;
        playing.Add(this);
    }

    void GiveSight()
    {
        playing.Remove(this);
        if (blindCamera.Exists() && !playing.Exists(other => other.blindCamera == blindCamera))
            blindCamera.GiveSight();
        blindCamera = null;
    }

    /// <summary>The picture is the main camera's again, which begins its way back where the cut-in's camera stands.</summary>
    void OnTimelinePlayEnd()
    {
        if (HotFix.Replaces(242, this))
            return;
        inOutPct = 0f;
        if (CutinCamera is { } camera)
        {
            camera.enabled = false;
            (positionPlay, quaternionPlay) = (camera.transform.position, camera.transform.rotation);
        }
        _state = PlayState.fadeout;
        EndPlay();
    }

    void EndPlay()
    {
        foreach (TimelineDirector director in _director)
            if (director.Exists())
                director.Stop();
        GiveSight();
    }

    void ShowVeil(bool isShown) => CutinAsset.enable = isVeiled = isShown;

    /// <summary>Breaks off whatever is going on, and gives back all that it has taken.</summary>
    void GiveBack()
    {
        if (_state is not (PlayState.fadein or PlayState.play or PlayState.fadeout or PlayState.done))
            return;
        _state = PlayState.setup;
        EndPlay();
        BringCameraBack();
        if (CutinCamera is { } camera)
            camera.enabled = false;
        if (timelineObject.Exists())
            Release();
    }

    void BringCameraBack()
    {
        if (moving.Remove(this) && cameraTransform.Exists())
            cameraTransform.SetPositionAndRotation(Home.Position, Home.Rotation);
    }

    /// <summary>Destroys the cut-in, and forgets one that is still being loaded.</summary>
    void DropCutin()
    {
        loads++;
        Destroy(timelineObject);
        timelineObject = null;
        _director = [];
        loaded?.Release();
        loaded = null;
    }
}
