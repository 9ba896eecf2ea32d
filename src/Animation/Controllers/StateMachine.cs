namespace Engine.Animation;

/// <summary>
/// States of a controller's layer and the ways between them. Machines can stand in each other; a state's full name holds those of all
/// around it: "Base Layer.Combat.Hit".
/// </summary>
[Stored]
public sealed class StateMachine
{
    /// <summary>The topmost machine of a layer goes by the layer's name.</summary>
    public string name = "";

    /// <summary>The state that comes first when nothing else says so; the first one if empty.</summary>
    public string defaultState = "";
    public State[] states = [];
    public StateMachine[] machines = [];

    /// <summary>Ask where to begin when the machine is entered; they take effect at once.</summary>
    public Transition[] entry = [];

    /// <summary>Ways out of every state of the layer. The topmost machine's come first.</summary>
    public Transition[] anyState = [];

    /// <summary>Where to go when a state leaves to "Exit": from the machine that this one stands in. Without any, that one's beginning.</summary>
    public Transition[] exit = [];

    public StateBehaviour[] behaviours = [];
}

/// <summary>A state: a motion that is played, and the ways out.</summary>
[Stored]
public sealed class State
{
    public string name = "";

    /// <summary>Null for a state that moves nothing: what lies below its layer shows.</summary>
    public Motion? motion;

    /// <summary>Below 0 the motion runs from its end to its start.</summary>
    public float speed = 1f;

    /// <summary>A float parameter that the speed is multiplied with.</summary>
    public string speedParameter = "";

    /// <summary>The first one that may be taken is.</summary>
    public Transition[] transitions = [];
    public StateBehaviour[] behaviours = [];
}

/// <summary>
/// A way to another state, taken as soon as all its conditions hold. It can also be taken while the state before is still fading
/// out.
/// </summary>
[Stored]
public sealed class Transition
{
    public const string Exit = "Exit";

    /// <summary>
    /// A state or machine beside the one that is left, any by its names without the layer's ("Combat.Hit"), or "Exit": out of
    /// the machine.
    /// </summary>
    public string to = "";
    public Condition[] conditions = [];

    /// <summary>
    /// How much of the motion has to be played first: 1 for all. A looping one has to come by this place of it, 2.5 means in the
    /// third round. Below 0 there is no need to wait.
    /// </summary>
    public float exitTime = -1f;

    /// <summary>Seconds in which the next state fades in.</summary>
    public float duration = 0.15f;

    /// <summary>The duration counts in lengths of the state that is left.</summary>
    public bool relative;

    /// <summary>Where in its motion the next state begins, from 0 to 1.</summary>
    public float offset;

    /// <summary>Of a way out of any state: it may lead back to the state that plays, which then begins anew.</summary>
    public bool restarts;
}

/// <summary>Something that must hold for a transition.</summary>
[Stored]
public record struct Condition()
{
    public string parameter = "";
    public Test test;
    public float value;
}

public enum Test
{
    /// <summary>A bool is true, a trigger is set.</summary>
    Holds,
    HoldsNot,
    Greater,
    Less,
    Equals,
    Differs,
}

/// <summary>A motion of a <see cref="BlendTree"/>.</summary>
[Stored]
public record struct BlendedMotion()
{
    public Motion? motion;

    /// <summary>The value of the parameter at which the motion is alone.</summary>
    public float place;
}
