namespace Engine;

/// <summary>Another system that sends out its bursts wherever a particle of this one is born or ends.</summary>
[ScriptApi]
[Stored]
public sealed class SubEmitter
{
    public ParticleSystem? system;
    public SubEmitterMoment moment;
}

[ScriptApi]
public enum SubEmitterMoment
{
    Birth = 0,
    Death = 1,
}
