namespace Engine;

/// <summary>A value by which a controller decides.</summary>
[ScriptApi]
[Stored]
public record struct AnimatorParameter(string name, AnimatorParameterKind kind, float value = 0f)
{
    public string name = name;
    public AnimatorParameterKind kind = kind;

    /// <summary>What it is at first.</summary>
    public float value = value;
}

[ScriptApi]
public enum AnimatorParameterKind
{
    Float,
    Int,
    Bool,

    /// <summary>Stays set until a transition uses it, or it is reset.</summary>
    Trigger,
}
