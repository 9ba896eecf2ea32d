using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>The base class for the volume settings of render features.</summary>
[ScriptApi]
public abstract class NBRPVolumeData : VolumeComponent
{
    /// <summary>Returns whether the current settings have a visible effect.</summary>
    public virtual bool IsActive() => false;

    public virtual bool IsTileCompatible() => false;
}
