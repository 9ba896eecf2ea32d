namespace Engine.Animation;

/// <summary>
/// The events of a controller's evaluation: events of clips, and states and state machines that were entered or exited. They are
/// dispatched in chronological order after the pose has been set. The callbacks may do anything, including playing another state.
/// </summary>
sealed class Happenings
{
    readonly List<Happening> waiting = [];
    int first;

    /// <summary>Gets the layer whose event is being dispatched, or null if there is none.</summary>
    public LayerPlayer? Told { get; private set; }

    /// <summary>Starts an evaluation. Its events follow all events that are still pending.</summary>
    public void Begin() => first = waiting.Count;

    public void Add(in Happening happening)
    {
        int place = waiting.Count;
        while (place > first && waiting[place - 1].At > happening.At)
            place--;
        waiting.Insert(place, happening);
    }

    /// <summary>
    /// Dispatches all events. If a callback evaluates the controller again, the outer call also dispatches the new events.
    /// </summary>
    public void Tell(Animator? animator)
    {
        if (Told is not null || waiting.Count == 0)
            return;
        for (int i = 0; i < waiting.Count && animator.Exists(); i++)
        {
            first = waiting.Count;
            Told = waiting[i].Layer;
            try
            {
                waiting[i].Tell(animator);
            }
            catch (Exception e)
            {
                Debug.LogException(e, animator);
            }
        }
        waiting.Clear();
        first = 0;
        Told = null;
    }
}

/// <param name="At">The time of the event in seconds since the start of the evaluation.</param>
/// <param name="Playing">The number of the playing state.</param>
readonly record struct Happening(double At, LayerPlayer Layer, long Playing)
{
    /// <summary>Gets the event of a clip. If it is not null, the following properties are not used.</summary>
    public AnimationEvent? Event { get; init; }
    public StateBehaviour? Behaviour { get; init; }
    public AnimatorStateInfo State { get; init; }

    /// <summary>Gets the hash of a state machine's full name, or 0 if the event refers to a state.</summary>
    public int MachineHash { get; init; }
    public bool IsExit { get; init; }

    public void Tell(Animator animator)
    {
        if (Event is not null)
        {
            // After a jump to another state, pending clip events of the previous one are dropped.
            if (Playing >= Layer.FirstSinceJump)
                Call(animator, Event);
        }
        else if (MachineHash != 0 && IsExit)
            Behaviour!.OnMachineExit(animator, MachineHash);
        else if (MachineHash != 0)
            Behaviour!.OnMachineEnter(animator, MachineHash);
        else if (IsExit)
            Behaviour!.OnStateExit(animator, State, Layer.Index);
        else
            Behaviour!.OnStateEnter(animator, State, Layer.Index);
    }

    internal static void Call(Animator animator, AnimationEvent moment)
    {
        string text = moment.stringParameter ?? "";
        // The method may have a parameter of the other type, even if the event does not set it.
        bool isHeard = text == "" ? Send(moment.floatParameter) || Send(text) : Send(text) || Send(moment.floatParameter);
        if (!isHeard && moment.requiresReceiver)
            Debug.LogError(
                $"An animation event calls the method {moment.functionName}, but no component of the object has it.",
                animator
            );

        bool Send(object argument) => animator.sceneObject.SendMessage(moment.functionName, argument);
    }
}
