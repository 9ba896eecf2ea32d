using Engine;
using ScriptHost;

namespace VoskEngine;

/// <summary>
/// A mode that is implemented by script callbacks only. The callbacks must also create the camera pose and set the state of the
/// mode.
/// </summary>
[ScriptApi]
public sealed class CameraPythonMode : BaseCameraMode
{
    public override void Enter(VirtualCamera virtualCamera)
    {
        if (HotFix.Replaces(143, this, virtualCamera))
            return;
        enterCallback?.PyObjectCall(virtualCamera);
    }

    public override void Update(VirtualCamera virtualCamera)
    {
        if (HotFix.Replaces(144, this, virtualCamera))
            return;
        updateCallback?.PyObjectCall(virtualCamera);
    }

    public override void BeforeExit(VirtualCamera virtualCamera)
    {
        if (HotFix.Replaces(145, this, virtualCamera))
            return;
        beforeExitCallback?.PyObjectCall(virtualCamera);
    }

    public override void Exit(VirtualCamera virtualCamera)
    {
        if (HotFix.Replaces(146, this, virtualCamera))
            return;
        exitCallback?.PyObjectCall(virtualCamera);
    }

    public override void Stop(VirtualCamera virtualCamera)
    {
        if (HotFix.Replaces(147, this, virtualCamera))
            return;
        stopCallback?.PyObjectCall(virtualCamera);
    }
}
