namespace Engine.Animation;

/// <summary>
/// A group of states and transitions in a layer of a controller. State machines can be nested. The full name of a state contains
/// the names of its layer and all its state machines: "Base Layer.Combat.Hit".
/// </summary>
[Stored]
public sealed class StateMachine
{
    /// <summary>The name. The root state machine of a layer uses the name of the layer instead.</summary>
    public string name = "";

    /// <summary>
    /// The name of the initial state or nested state machine. It is used if no <see cref="entry"/> transition applies. If the
    /// name is empty, the first state is used.
    /// </summary>
    public string defaultState = "";
    public State[] states = [];
    public StateMachine[] machines = [];

    /// <summary>
    /// Transitions that select the initial state when the state machine is entered. They take effect immediately.
    /// </summary>
    public Transition[] entry = [];

    /// <summary>
    /// Transitions that are possible from every state of the layer. Those of outer state machines are checked before those of
    /// nested ones.
    /// </summary>
    public Transition[] anyState = [];

    /// <summary>
    /// Transitions that are checked when a state exits the state machine with "Exit". Their targets are relative to the parent
    /// state machine. If none applies, the parent starts with its initial state.
    /// </summary>
    public Transition[] exit = [];

    public StateBehaviour[] behaviours = [];
}

/// <summary>A state of a controller: a motion to play and the transitions to other states.</summary>
[Stored]
public sealed class State
{
    public string name = "";

    /// <summary>The motion, or null if the state animates nothing, so that the previous layers are visible.</summary>
    public Motion? motion;

    /// <summary>The speed factor. With a negative value, the motion plays backward.</summary>
    public float speed = 1f;

    /// <summary>The name of a float parameter that is multiplied with the speed. Empty for none.</summary>
    public string speedParameter = "";

    /// <summary>The transitions in order of priority.</summary>
    public Transition[] transitions = [];
    public StateBehaviour[] behaviours = [];
}

/// <summary>
/// A transition to another state. It starts as soon as all conditions are met and <see cref="exitTime"/> is reached, even if
/// the previous transition has not ended yet.
/// </summary>
[Stored]
public sealed class Transition
{
    public const string Exit = "Exit";

    /// <summary>
    /// The target: the name of a state or state machine in the same state machine, a path from the layer such as "Combat.Hit",
    /// or "Exit" to leave the state machine.
    /// </summary>
    public string to = "";
    public Condition[] conditions = [];

    /// <summary>
    /// The position in the motion at which the transition can start, where 1 is the end. In a looping motion, a value below 1
    /// applies to each loop, and 2.5 is the middle of the third loop. With a negative value, the transition can start at any
    /// time.
    /// </summary>
    public float exitTime = -1f;

    /// <summary>The duration of the fade in seconds, unless <see cref="relative"/> is set.</summary>
    public float duration = 0.15f;

    /// <summary>
    /// Whether <see cref="duration"/> is a multiple of the previous state's length instead of a time in seconds.
    /// </summary>
    public bool relative;

    /// <summary>The position in the next state's motion at which it starts, from 0 to 1.</summary>
    public float offset;

    /// <summary>
    /// Whether the transition can lead to the current state, which then restarts. Only used in
    /// <see cref="StateMachine.anyState"/>.
    /// </summary>
    public bool restarts;
}

[Stored]
public record struct Condition()
{
    public string parameter = "";
    public Test test;
    public float value;
}

public enum Test
{
    /// <summary>The bool is true or the trigger is set.</summary>
    Holds,
    HoldsNot,
    Greater,
    Less,
    Equals,
    Differs,
}

/// <summary>A motion in a <see cref="BlendTree"/>.</summary>
[Stored]
public record struct BlendedMotion()
{
    public Motion? motion;

    /// <summary>The value of the parameter at which only this motion plays.</summary>
    public float place;
}
