namespace Engine;

/// <summary>A particle system that emits its bursts where particles of another system are born or end.</summary>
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
