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
        timelineObject.Exists()
            ? timelineObject
            : throw new InvalidOperationException($"{name} has no cut-in. Call Setup first.");

    /// <summary>Gets the first camera of the cut-in, even if it is disabled.</summary>
    Camera? CutinCamera => timelineObject.Exists() ? timelineObject.GetComponentInChildren<Camera>() : null;

    static Camera MainCamera => Camera.main ?? throw new InvalidOperationException("There is no main camera.");

    int BeginSetup(bool autoPlay)
    {
        GiveBack();
        DropCutin();
        _state = PlayState.setup;
        this.autoPlay = autoPlay;
        return loads;
    }

    /// <summary>Creates the cut-in from its loaded template.</summary>
    /// <param name="result">The handle of the load, an object to copy, or null if loading has failed.</param>
    void OnLoadTimelineObject(object? result)
    {
        if (HotFix.Replaces(229, this, result))
            return;
        Debug.Log($"TimeLineLoadingOK {result}");
        loaded = result as AssetOperationHandle;
        if ((loaded?.AssetObject ?? result) is not SceneObject template)
        {
            // Remove the veil, because the cut-in that would remove it cannot be played.
            if (isVeiled && _state == PlayState.setup)
                ShowVeil(false);
            return;
        }
        timelineObject = Instantiate(template);
        timelineObject.SetActive(true);
        // Include inactive objects, which may be activated later.
        EffectObject.SetUnscaled(timelineObject, true, includeInactive: true);
        _director = timelineObject.GetComponentsInChildren<TimelineDirector>();
        foreach (TimelineDirector director in _director)
        {
            director.clock = Engine.Playables.PlayableClock.Unscaled;
            // The timelines start together with the cut-in's camera, not when their object is activated.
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

    /// <summary>
    /// Starts a cut-in that was set up to play automatically, as soon as there is a main camera. There may be none while scenes
    /// change.
    /// </summary>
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

    /// <summary>
    /// Moves the main camera for one frame. Returns true when the movement is complete. The camera uses game time.
    /// </summary>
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

    /// <summary>Switches the view from the main camera to the cut-in's camera.</summary>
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

    /// <summary>
    /// Switches the view back to the main camera, which starts its return at the position of the cut-in's camera.
    /// </summary>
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

    /// <summary>Stops the cut-in in any state and restores the main camera.</summary>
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

    /// <summary>Destroys the cut-in, or cancels its loading.</summary>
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
