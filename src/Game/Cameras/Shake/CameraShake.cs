using System.Collections;
using Ambrix;
using Engine;
using Interpreter.Binding;
using ScriptHost;

namespace VoskEngine;

/// <summary>
/// Shakes the main camera once each time the component is enabled. The offsets of all shakes are added, and the camera
/// manager's post mode "Shake" applies the sum. One routine updates all shakes. It runs on the main camera, in an additional
/// component of this type that has no shake itself.
/// </summary>
[ScriptApi]
public sealed class CameraShake : Component
{
    /// <summary>The strength of the shake over its duration.</summary>
    public AnimationCurve shakeCurve = AnimationCurve.EaseInOut(0f, 1f, 1f, 0f);
    public float duration = 1f;
    public float shakeDistance = 1f;

    /// <summary>The number of oscillations.</summary>
    public float shakeCounts = 1f;
    public Vector3 direction = Vector3.up;

    /// <summary>Replaces <see cref="direction"/> if it is not zero.</summary>
    public Vector3 runtimeDirection;
    public float delay;

    /// <summary>Whether the shake ends all other shakes when it starts.</summary>
    public bool solo = true;
    public bool play = true;
    public bool isPlaying;
    public bool isMainCamera;

    static readonly List<ShakeInfo> shakeInfo = [];
    static Routine? shakeCoroutine;

    /// <summary>
    /// Whether the routine could not start because there was no main camera, for example while a screen hid it.
    /// </summary>
    static bool isCameraMissing;

    /// <summary>The component on which the routine runs.</summary>
    static CameraShake? host;

    /// <summary>
    /// The camera manager that applies the shakes. It changes if another camera becomes the main camera during a shake.
    /// </summary>
    static CameraManager? activeManager;

    public override void OnEnable()
    {
        if (HotFix.Replaces(892, this))
            return;
        if (!isMainCamera)
            (play, isPlaying) = (true, false);
    }

    public override void OnDisable()
    {
        if (HotFix.Replaces(893, this))
            return;
        play = isPlaying = false;
        shakeInfo.RemoveAll(info => info.shake == this);
        if (host != this)
            return;
        RecoveryShakeOffset(activeManager);
        shakeCoroutine?.Stop();
    }

    public void OnShakeEnd()
    {
        if (HotFix.Replaces(894, this))
            return;
        isPlaying = false;
    }

    public override void Update()
    {
        if (HotFix.Replaces(899, this))
            return;
        if (play && !isPlaying)
        {
            PlayShake();
            play = false;
        }
        // The camera with the routine was destroyed during this shake, or there was no camera when the shake started.
        else if (isPlaying && (isCameraMissing || shakeCoroutine is { isDone: true }))
            StartShakeCoroutine();
    }

    public void PlayShake()
    {
        if (HotFix.Replaces(895, this))
            return;
        if (solo)
        {
            // The ended shakes can be played again.
            foreach (ShakeInfo info in shakeInfo)
                info.shake.isPlaying = false;
            shakeInfo.Clear();
        }
        isPlaying = true;
        shakeInfo.Add(new(this, LogicConfig.NonZeroCombatSpeed));
        if (shakeCoroutine is null or { isDone: true } || !host.Exists())
            StartShakeCoroutine();
    }

    public void StartShakeCoroutine()
    {
        if (HotFix.Replaces(896, this))
            return;
        Camera? camera = Camera.main;
        isCameraMissing = camera is null;
        if (camera is null)
            return;
        host = camera.GetComponent<CameraShake>();
        if (host is null)
        {
            host = camera.sceneObject.AddComponent<CameraShake>();
            (host.play, host.isMainCamera) = (false, true);
        }
        IEnumerator routine = HotFix.Replaces(902, out PyObject? scriptRoutine, host)
            ? new ScriptRoutine(scriptRoutine)
            : RunShakes();
        shakeCoroutine = host.StartRoutine(routine);
    }

    public void SetShakeDirection(Vector3 direction)
    {
        if (HotFix.Replaces(897, this, direction))
            return;
        runtimeDirection = direction;
    }

    public Vector3 GetShakeDirection()
    {
        if (HotFix.Replaces(898, out Vector3 result, this))
            return result;
        return (runtimeDirection.Equals(Vector3.zero) ? direction : runtimeDirection).normalized;
    }

    /// <summary>Pauses all shakes. They continue when the next shake starts, unless that shake is <see cref="solo"/>.</summary>
    public static void StopCameraShake()
    {
        if (HotFix.Replaces(900))
            return;
        if (shakeCoroutine is null)
            return;
        RecoveryShakeOffset(activeManager);
        shakeCoroutine.Stop();
        shakeCoroutine = null;
    }

    public static void RecoveryShakeOffset(CameraManager? manager)
    {
        if (HotFix.Replaces(901, manager))
            return;
        SetOffset(manager, Vector3.zero);
    }

    static void SetOffset(CameraManager? manager, Vector3 offset) =>
        (manager?.GetPostMode("Shake") as CameraShakeMode)?.SetCameraOffset(offset);

    /// <summary>Updates all shakes in each frame until the last one ends.</summary>
    static IEnumerator RunShakes()
    {
        while (shakeInfo.Count > 0)
        {
            yield return null;
            List<ShakeInfo> endedShakes = shakeInfo.FindAll(static info => !info.Update(Time.unscaledDeltaTime));
            Vector3 sum = default;
            foreach (ShakeInfo info in shakeInfo)
                sum += info.offset;
            shakeInfo.RemoveAll(endedShakes.Contains);
            // The callbacks of scripts may start and end other shakes.
            foreach (ShakeInfo info in endedShakes)
                if (info.shake.Exists())
                    info.shake.OnShakeEnd();
            CameraManager? manager = Camera.main?.GetComponent<CameraManager>();
            if (manager != activeManager)
                RecoveryShakeOffset(activeManager);
            activeManager = manager;
            SetOffset(activeManager, sum);
        }
        RecoveryShakeOffset(activeManager);
    }
}
