using Engine;
using Engine.CameraRig;

namespace VoskEngine;

/// <summary>The blend settings of a camera group. The component is placed on the root object of the group.</summary>
public sealed class CinemachineStateParam : Component
{
    public RigBlendSettings? setting;
    public RigCamera? idleCamera;
}
