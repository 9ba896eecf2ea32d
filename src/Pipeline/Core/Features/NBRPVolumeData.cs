using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>Base of the settings that volumes blend for this pipeline's features.</summary>
[ScriptApi]
public abstract class NBRPVolumeData : VolumeComponent
{
    /// <summary>Whether the feature has anything to do with these values.</summary>
    public virtual bool IsActive() => false;

    public virtual bool IsTileCompatible() => false;
}
