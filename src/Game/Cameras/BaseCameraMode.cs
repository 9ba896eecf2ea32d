using Engine;
using Engine.Events;
using Interpreter.Binding;
using ScriptHost;

namespace VoskEngine;

/// <summary>
/// One way to lead the camera. A mode moves a pose of its own, which the <see cref="CameraManager"/> shows. Each of its steps gets
/// the live camera, that is what is seen without the shaking; scripts can listen to every one of them.
/// </summary>
[ScriptApi]
public class BaseCameraMode : IRepeatable
{
    public ModeVirtualCamera? modeVirtualCamera;
    public PyObject? enterCallback;
    public PyObject? updateCallback;
    public PyObject? beforeExitCallback;
    public PyObject? exitCallback;
    public PyObject? stopCallback;
    public PyObject? resumeCallback;
    public PyObject? releaseCallback;

    /// <summary>Post modes are known by it.</summary>
    public string? modeName;
    public CameraModeState m_ModeState;
    public CameraModeState lastState;

    readonly List<SceneObject> own = [];

    /// <summary>How often it has been given to a manager that has not released it yet.</summary>
    internal int Uses { get; set; }

    bool IRepeatable.IsOver => Uses == 0;

    public CameraModeState modeState
    {
        get => m_ModeState;
        set
        {
            m_ModeState = value;
            if (modeVirtualCamera.Exists())
                modeVirtualCamera.cameraState = value;
        }
    }

    /// <summary>The pose's transform, for steps that run only while there is one.</summary>
    private protected Transform Pose => modeVirtualCamera!.transform;

    public void CreateModeVirtualCamera()
    {
        if (HotFix.Replaces(95, this))
            return;
        if (modeVirtualCamera.Exists())
            return;
        modeVirtualCamera = NewObject("modeVirtualCamera_" + modeName).AddComponent<ModeVirtualCamera>();
        modeVirtualCamera.modeName = modeName;
    }

    public virtual void Enter(VirtualCamera virtualCamera)
    {
        if (HotFix.Replaces(96, this, virtualCamera))
            return;
        CreateModeVirtualCamera();
        modeVirtualCamera!.UpdateVirtualCamera(virtualCamera);
        modeState = CameraModeState.Update;
        enterCallback?.PyObjectCall(virtualCamera);
    }

    public virtual void Update(VirtualCamera virtualCamera)
    {
        if (HotFix.Replaces(97, this, virtualCamera))
            return;
        if (modeVirtualCamera.Exists() && modeVirtualCamera.isPostProcess)
            modeVirtualCamera.UpdateVirtualCamera(virtualCamera);
        updateCallback?.PyObjectCall(virtualCamera);
    }

    /// <summary>The mode is asked to end and may take its time; it sets its state to Exit when it is ready.</summary>
    public virtual void BeforeExit(VirtualCamera virtualCamera)
    {
        if (HotFix.Replaces(98, this, virtualCamera))
            return;
        modeState = CameraModeState.Null;
        beforeExitCallback?.PyObjectCall(virtualCamera);
    }

    public virtual void Exit(VirtualCamera virtualCamera)
    {
        if (HotFix.Replaces(99, this, virtualCamera))
            return;
        if (modeVirtualCamera.Exists())
            modeVirtualCamera.KillTween();
        exitCallback?.PyObjectCall(virtualCamera);
    }

    /// <summary>Another mode has taken over for a while.</summary>
    public virtual void Stop(VirtualCamera virtualCamera)
    {
        if (HotFix.Replaces(100, this, virtualCamera))
            return;
        if (modeVirtualCamera.Exists())
            modeVirtualCamera.PauseTween();
        lastState = m_ModeState;
        modeState = CameraModeState.Stop;
        stopCallback?.PyObjectCall(virtualCamera);
    }

    /// <summary>The mode goes on from what is seen now.</summary>
    public virtual void Resume(VirtualCamera virtualCamera)
    {
        if (HotFix.Replaces(101, this, virtualCamera))
            return;
        if (modeVirtualCamera.Exists())
        {
            modeVirtualCamera.UpdateVirtualCamera(virtualCamera);
            modeVirtualCamera.ResumeTween();
        }
        modeState = lastState;
        resumeCallback?.PyObjectCall(virtualCamera);
    }

    public virtual void Release()
    {
        if (HotFix.Replaces(102, this))
            return;
        if (modeVirtualCamera.Exists())
        {
            modeVirtualCamera.KillTween();
            Engine.Object.Destroy(modeVirtualCamera.sceneObject);
        }
        DestroyOwn();
        releaseCallback?.PyObjectCall();
        Uses = Math.Max(Uses - 1, 0);
    }

    /// <summary>An object that ends with the mode, not with the scene that happens to be the active one.</summary>
    private protected SceneObject NewObject(string name)
    {
        var made = new SceneObject(name);
        Engine.Object.DontDestroyOnLoad(made);
        own.Add(made);
        return made;
    }

    internal void DestroyOwn()
    {
        own.ForEach(Engine.Object.Destroy);
        own.Clear();
    }
}
