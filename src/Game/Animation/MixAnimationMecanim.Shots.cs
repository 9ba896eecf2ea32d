using System.Globalization;
using Ambrix;
using Engine;
using ScriptHost;

namespace VoskEngine;

// Camera shots: animation events can let the main camera show the character.
public sealed partial class MixAnimationMecanim
{
    const int defaultCinemachineMask = int.MaxValue;

    /// <summary>
    /// A bit mask for the camera shots of all characters. If bit 0 is not set, only forced camera shots can start.
    /// </summary>
    static int cinemachineMask = defaultCinemachineMask;

    bool playEffectSilence;
    bool ignoreCinemaEvent = true;
    SceneObject[]? cinemaTargets;
    Vector3 cinemaTargetPos;

    public static void SetGlobalCinemachine(int mask)
    {
        if (HotFix.Replaces(87, mask))
            return;
        cinemachineMask = mask;
    }

    public static void ResetGlobalCinemachine()
    {
        if (HotFix.Replaces(88))
            return;
        cinemachineMask = defaultCinemachineMask;
    }

    /// <summary>Sets whether camera shots of this character are suppressed.</summary>
    /// <param name="deltaTime">Not used: the setting applies until it is changed again.</param>
    public void SetPlayEffectSilence(bool silence, float deltaTime = -1f)
    {
        if (HotFix.Replaces(79, this, silence, deltaTime))
            return;
        playEffectSilence = silence;
    }

    /// <summary>Sets whether camera shots of this character are ignored. By default, they are ignored.</summary>
    public void SetIgnoreCinemaEvent(bool ignore)
    {
        if (HotFix.Replaces(37, this, ignore))
            return;
        ignoreCinemaEvent = ignore;
    }

    /// <summary>Sets the objects that camera shots show in addition to the character.</summary>
    public void SetCinemaTargets(SceneObject[]? targets)
    {
        if (HotFix.Replaces(84, this, targets))
            return;
        cinemaTargets = targets;
    }

    public void SetCinemaTargetPos(float x, float y, float z)
    {
        if (HotFix.Replaces(85, this, x, y, z))
            return;
        cinemaTargetPos = new(x, y, z);
    }

    public void ClearCinemaTargets()
    {
        if (HotFix.Replaces(86, this))
            return;
        cinemaTargets = null;
    }

    /// <summary>
    /// Ends the camera shots of this character and ignores further ones until <see cref="SetIgnoreCinemaEvent"/> allows them.
    /// </summary>
    public void ResetCinemaCamera()
    {
        if (HotFix.Replaces(66, this))
            return;
        if (CombatCameraHelper.Current is not { } helper)
            return;
        helper.ResetCinemaCamera(sceneObject);
        ignoreCinemaEvent = true;
    }

    /// <inheritdoc cref="_cinemachine"/>
    public void StartCinemachine(string cmd)
    {
        if (HotFix.Replaces(89, this, cmd))
            return;
        _cinemachine(cmd);
    }

    /// <summary>Starts a camera shot, unless the shots of this character are ignored or suppressed.</summary>
    /// <param name="cmd">
    /// The arguments for <see cref="CameraCinemachineMode.UpdateArgs"/>. If the fourth field is not 0, the shot is forced: it
    /// starts even if <see cref="SetGlobalCinemachine"/> disables shots.
    /// </param>
    void _cinemachine(string cmd)
    {
        if (HotFix.Replaces(90, this, cmd))
            return;
        XLog.Info("cinemachine: " + cmd);
        if (playEffectSilence || ignoreCinemaEvent || Camera.main is not { } camera)
            return;
        string[] parts = cmd.Split('|');
        bool isForced = parts.Length > 3 && int.Parse(parts[3], CultureInfo.InvariantCulture) != 0;
        if (!isForced && (cinemachineMask & 1) == 0)
            return;
        CameraManager manager = camera.GetOrAddComponent<CameraManager>();
        if (
            manager.IsRunningMode("Cinemachine")
            && manager.runCameraMode is CameraCinemachineMode { modeState: not CameraModeState.Exit } running
        )
        {
            running.UpdateArgs(cmd, cinemaTargetPos, cinemaTargets, sceneObject);
            running.LoadAndSetActiveCam();
            return;
        }
        var mode = new CameraCinemachineMode(camera);
        mode.UpdateArgs(cmd, cinemaTargetPos, cinemaTargets, sceneObject);
        manager.AddMode(mode);
    }
}
