namespace Engine.Animation;

/// <summary>A layer of a <see cref="ControllerPlan"/> with the states of all its state machines.</summary>
sealed class LayerPlan
{
    readonly Dictionary<int, StatePlan> states = [];
    readonly List<TransitionPlan> anyState = [];

    public LayerPlan(AnimatorLayer layer, ControllerPlan plan)
    {
        Layer = layer;
        Root = new(layer.machine, null, layer.name, plan);
        ResolveTransitions(Root, plan);
        AnyState = [.. anyState];
        if (Root.FindInitialState(null) is null)
            plan.Report($"The layer \"{layer.name}\" has no initial state.");
    }

    public AnimatorLayer Layer { get; }
    public StateMachinePlan Root { get; }
    public TransitionPlan[] AnyState { get; }

    /// <summary>Returns the state with the given hash of its name or full name, or null if there is none.</summary>
    public StatePlan? Find(int hash) => states.GetValueOrDefault(hash);

    /// <summary>
    /// Resolves the targets of all transitions after all states have been created. If several states have the same name, the
    /// states of a state machine have precedence over those of its nested state machines.
    /// </summary>
    void ResolveTransitions(StateMachinePlan machine, ControllerPlan plan)
    {
        foreach (StatePlan state in machine.States)
        {
            states.TryAdd(state.FullHash, state);
            states.TryAdd(state.ShortHash, state);
        }
        foreach (StatePlan state in machine.States)
            state.Transitions = CreateTransitions(state.State.transitions, state.FullName, machine, plan);
        machine.Entry = CreateTransitions(machine.Machine.entry, $"{machine.FullName}, entry,", machine, plan);
        machine.Exit = machine.Parent is null
            ? []
            : CreateTransitions(machine.Machine.exit, $"{machine.FullName}, exit,", machine.Parent, plan);
        machine.Default = machine.Machine.defaultState == "" ? null : machine.Find(machine.Machine.defaultState);
        if (machine.Default is null && machine.Machine.defaultState != "")
            plan.Report($"The default state \"{machine.Machine.defaultState}\" of {machine.FullName} does not exist.");
        anyState.AddRange(CreateTransitions(machine.Machine.anyState, $"{machine.FullName}, any state,", machine, plan));
        foreach (StateMachinePlan inner in machine.Machines)
            ResolveTransitions(inner, plan);
    }

    TransitionPlan[] CreateTransitions(Transition[] transitions, string source, StateMachinePlan machine, ControllerPlan plan)
    {
        var plans = new List<TransitionPlan>();
        foreach (Transition transition in transitions)
        {
            object? target =
                transition.to == Transition.Exit ? machine : machine.Find(transition.to) ?? Root.FindPath(transition.to);
            ConditionPlan[] conditions = Array.ConvertAll(
                transition.conditions,
                condition => new ConditionPlan(condition, source, plan)
            );
            if (target is null)
                plan.Report($"The target \"{transition.to}\" of a transition from {source} does not exist.");
            else if (Array.TrueForAll(conditions, condition => condition.Parameter >= 0))
                plans.Add(new(transition, conditions, target, IsExit: transition.to == Transition.Exit));
        }
        return [.. plans];
    }
}

sealed class StateMachinePlan
{
    public StateMachinePlan(StateMachine machine, StateMachinePlan? parent, string fullName, ControllerPlan plan)
    {
        (Machine, Parent, FullName) = (machine, parent, fullName);
        PathHash = NameHash.Compute(fullName);
        Behaviours = plan.AddBehaviours(machine.behaviours);
        States = Array.ConvertAll(machine.states, state => new StatePlan(state, this, plan));
        Machines = Array.ConvertAll(
            machine.machines,
            inner => new StateMachinePlan(inner, this, $"{fullName}.{inner.name}", plan)
        );
    }

    public StateMachine Machine { get; }
    public StateMachinePlan? Parent { get; }
    public string FullName { get; }
    public int PathHash { get; }
    public Range Behaviours { get; }
    public StatePlan[] States { get; }
    public StateMachinePlan[] Machines { get; }
    public TransitionPlan[] Entry { get; set; } = [];
    public TransitionPlan[] Exit { get; set; } = [];

    /// <summary>Gets or sets the default state or state machine.</summary>
    public object? Default { get; set; }

    /// <summary>Returns the state or state machine with the given name that is directly in this state machine.</summary>
    public object? Find(string name) =>
        (object?)Array.Find(States, state => state.State.name == name)
        ?? Array.Find(Machines, machine => machine.Machine.name == name);

    /// <summary>Returns the state or state machine at a path such as "Combat.Hit", relative to this state machine.</summary>
    public object? FindPath(string path)
    {
        int dot = path.IndexOf('.');
        return dot < 0 ? Find(path) : Array.Find(Machines, m => m.Machine.name == path[..dot])?.FindPath(path[(dot + 1)..]);
    }

    /// <summary>
    /// Returns the initial state of the state machine, or null if it contains no states. If the player is null, the parameters
    /// are unknown and the entry transitions are ignored.
    /// </summary>
    public StatePlan? FindInitialState(LayerPlayer? player)
    {
        if (player is not null)
            foreach (TransitionPlan transition in Entry)
                if (player.AreConditionsMet(transition) && player.FindTargetState(transition) is { } state)
                    return state;
        if (Default is StatePlan defaultState)
            return defaultState;
        if (Default is StateMachinePlan inner)
            return inner.FindInitialState(player);
        if (States.Length > 0)
            return States[0];
        foreach (StateMachinePlan machine in Machines)
            if (machine.FindInitialState(player) is { } state)
                return state;
        return null;
    }

    /// <summary>Returns whether the given state machine is this instance or nested in it.</summary>
    public bool Contains(StateMachinePlan? machine)
    {
        for (var current = machine; current is not null; current = current.Parent)
            if (current == this)
                return true;
        return false;
    }
}

sealed class StatePlan
{
    public StatePlan(State state, StateMachinePlan machine, ControllerPlan plan)
    {
        (State, Machine) = (state, machine);
        FullName = $"{machine.FullName}.{state.name}";
        ShortHash = NameHash.Compute(state.name);
        FullHash = NameHash.Compute(FullName);
        SpeedParameter = state.speedParameter == "" ? -1 : plan.FindParameter(state.speedParameter, FullName);
        Motion = MotionPlan.Create(state.motion, FullName, plan);
        Behaviours = plan.AddBehaviours(state.behaviours);
    }

    public State State { get; }
    public StateMachinePlan Machine { get; }
    public string FullName { get; }
    public int ShortHash { get; }
    public int FullHash { get; }

    /// <summary>Gets the index of the parameter that controls the speed, or -1.</summary>
    public int SpeedParameter { get; }

    /// <summary>Gets the motion, or null if the state animates nothing.</summary>
    public MotionPlan? Motion { get; }
    public Range Behaviours { get; }
    public TransitionPlan[] Transitions { get; set; } = [];
}

/// <param name="Target">The target state, the state machine to enter or, for an exit, the state machine to leave.</param>
sealed record TransitionPlan(Transition Transition, ConditionPlan[] Conditions, object Target, bool IsExit);

readonly struct ConditionPlan(Condition condition, string source, ControllerPlan plan)
{
    public int Parameter { get; } = plan.FindParameter(condition.parameter, source);

    public bool IsMet(double actual) =>
        condition.test switch
        {
            Test.Holds => actual != 0,
            Test.HoldsNot => actual == 0,
            Test.Greater => actual > condition.value,
            Test.Less => actual < condition.value,
            Test.Equals => actual == condition.value,
            _ => actual != condition.value,
        };
}
