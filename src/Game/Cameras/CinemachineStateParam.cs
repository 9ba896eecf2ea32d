using Engine;
using Engine.CameraRig;

namespace VoskEngine;

/// <summary>On the root of a camera group: how its cameras blend.</summary>
public sealed class CinemachineStateParam : Component
{
    public RigBlendSettings? setting;
    public RigCamera? idleCamera;
}
