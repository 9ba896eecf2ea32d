namespace Engine.Rendering;

/// <summary>Splits the colours towards the picture's edges, as a cheap lens does.</summary>
[ScriptApi]
public sealed class ChromaticAberration : VolumeComponent
{
    public ClampedFloatParameter intensity = new(0f, 0f, 1f);

    public bool IsActive() => intensity.value > 0f;

    public bool IsTileCompatible() => false;
}
