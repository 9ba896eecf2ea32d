namespace Engine;

/// <summary>A parameter of a controller. Transitions, blend trees and the speeds of states can depend on it.</summary>
[ScriptApi]
[Stored]
public record struct AnimatorParameter(string name, AnimatorParameterKind kind, float value = 0f)
{
    public string name = name;
    public AnimatorParameterKind kind = kind;

    /// <summary>
    /// The initial value, or the current value in <see cref="Animator.parameters"/>. For a bool or trigger, 0 means false.
    /// </summary>
    public float value = value;
}

[ScriptApi]
public enum AnimatorParameterKind
{
    Float,
    Int,
    Bool,

    /// <summary>A bool that is reset when a transition uses it.</summary>
    Trigger,
}
