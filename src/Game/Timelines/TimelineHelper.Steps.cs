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

    int StartSetup(bool autoPlay)
    {
        StopCutin();
        DestroyCutin();
        state = PlayState.setup;
        this.autoPlay = autoPlay;
        return loadCount;
    }

    /// <summary>Creates the cut-in from its loaded template.</summary>
    /// <param name="result">The handle of the load, an object to copy, or null if loading has failed.</param>
    void OnLoadTimelineObject(object? result)
    {
        if (HotFix.Replaces(229, this, result))
            return;
        Debug.Log($"TimeLineLoadingOK {result}");
        templateHandle = result as AssetOperationHandle;
        if ((templateHandle?.AssetObject ?? result) is not SceneObject template)
        {
            // Stop darkening the scene, because the cut-in that would end this cannot be played.
            if (isVeiled && state == PlayState.setup)
                SetVeilVisible(false);
            return;
        }
        timelineObject = Instantiate(template);
        timelineObject.SetActive(true);
        // Include inactive objects, which may be activated later.
        EffectObject.SetUnscaledTime(timelineObject, true, includeInactive: true);
        director = timelineObject.GetComponentsInChildren<TimelineDirector>();
        foreach (TimelineDirector director in director)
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
            isShown = TryAutoPlay() && isActiveAndEnabled;
        }
        finally
        {
            timelineObject.SetActive(isShown);
        }
    }

    /// <summary>
    /// Starts a cut-in that was set up to play automatically, and returns whether it has started. This requires a main camera,
    /// which may be missing while scenes change.
    /// </summary>
    bool TryAutoPlay()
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
        return MoveCamera(OriginalPose.Position, positionPlay, OriginalPose.Rotation, quaternionPlay);
    }

    /// <summary>
    /// Moves the main camera for one frame. Returns true when the movement is complete. The camera uses game time.
    /// </summary>
    bool MoveCamera(Vector3 p1, Vector3 p2, Quaternion q1, Quaternion q2)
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
        cameraMovers.Add(this);
        cameraTransform.SetPositionAndRotation(p2 * pct + p1 * (1f - pct), Quaternion.Lerp(q1, q2, pct));
    }

    /// <summary>Switches the view from the main camera to the cut-in's camera.</summary>
    void ShowCutin()
    {
        sceneObject.ResetGameObjectLayer();
        SetVeilVisible(false);
        state = PlayState.play;
        SuspendCamera(MainCamera);
        Playtimeline();
    }

    void SuspendCamera(Camera camera)
    {
        camera.HideAllLayers();
        suspendedCamera = camera;
        visibleHelpers.Add(this);
    }

    void ResumeCamera()
    {
        visibleHelpers.Remove(this);
        if (suspendedCamera.Exists() && !visibleHelpers.Exists(other => other.suspendedCamera == suspendedCamera))
            suspendedCamera.RestoreLayers();
        suspendedCamera = null;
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
        state = PlayState.fadeout;
        StopPlayback();
    }

    void StopPlayback()
    {
        foreach (TimelineDirector director in director)
            if (director.Exists())
                director.Stop();
        ResumeCamera();
    }

    void SetVeilVisible(bool isShown) => CutinAsset.enable = isVeiled = isShown;

    /// <summary>Stops the cut-in in any state and restores the main camera.</summary>
    void StopCutin()
    {
        if (state is not (PlayState.fadein or PlayState.play or PlayState.fadeout or PlayState.done))
            return;
        state = PlayState.setup;
        StopPlayback();
        RestoreCamera();
        if (CutinCamera is { } camera)
            camera.enabled = false;
        if (timelineObject.Exists())
            Release();
    }

    void RestoreCamera()
    {
        if (cameraMovers.Remove(this) && cameraTransform.Exists())
            cameraTransform.SetPositionAndRotation(OriginalPose.Position, OriginalPose.Rotation);
    }

    /// <summary>Destroys the cut-in, or cancels its loading.</summary>
    void DestroyCutin()
    {
        loadCount++;
        Destroy(timelineObject);
        timelineObject = null;
        director = [];
        templateHandle?.Release();
        templateHandle = null;
    }
}
