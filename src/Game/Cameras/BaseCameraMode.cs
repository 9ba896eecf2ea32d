using Engine;
using Engine.Events;
using Interpreter.Binding;
using ScriptHost;

namespace VoskEngine;

/// <summary>
/// The base class for camera modes, which move the main camera. Each mode has its own camera pose, which the
/// <see cref="CameraManager"/> applies. The methods of a mode receive the state of the main camera without camera shakes.
/// Scripts can register a callback for each method.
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

    /// <summary>The name of the mode. Post modes must have a unique name.</summary>
    public string? modeName;
    public CameraModeState m_ModeState;
    public CameraModeState lastState;

    readonly List<SceneObject> createdObjects = [];

    /// <summary>Gets or sets how many times the mode was added to a camera manager, minus the number of releases.</summary>
    internal int UseCount { get; set; }

    bool IRepeatable.IsOver => UseCount == 0;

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

    /// <summary>Gets the transform of the mode's camera pose. May only be used while the pose exists.</summary>
    private protected Transform Pose => modeVirtualCamera!.transform;

    public void CreateModeVirtualCamera()
    {
        if (HotFix.Replaces(95, this))
            return;
        if (modeVirtualCamera.Exists())
            return;
        modeVirtualCamera = CreateObject("modeVirtualCamera_" + modeName).AddComponent<ModeVirtualCamera>();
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

    /// <summary>
    /// Called when the mode is requested to end. Subclasses may first move the camera back, and must then set the state to
    /// <see cref="CameraModeState.Exit"/>.
    /// </summary>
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

    /// <summary>Called when another mode temporarily replaces this mode.</summary>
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

    /// <summary>Called when the mode continues after it was stopped. It starts from the current pose of the camera.</summary>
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
        DestroyCreatedObjects();
        releaseCallback?.PyObjectCall();
        UseCount = Math.Max(UseCount - 1, 0);
    }

    /// <summary>Creates an object that is destroyed together with the mode, not with the active scene.</summary>
    private protected SceneObject CreateObject(string name)
    {
        var instance = new SceneObject(name);
        Engine.Object.DontDestroyOnLoad(instance);
        createdObjects.Add(instance);
        return instance;
    }

    internal void DestroyCreatedObjects()
    {
        createdObjects.ForEach(Engine.Object.Destroy);
        createdObjects.Clear();
    }
}
