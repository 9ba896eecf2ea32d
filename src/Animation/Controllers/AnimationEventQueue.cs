namespace Engine.Animation;

/// <summary>
/// The events of a controller's evaluation: events of clips, and states and state machines that were entered or exited. They are
/// dispatched in chronological order after the pose has been set. The callbacks may do anything, including playing another state.
/// </summary>
sealed class AnimationEventQueue
{
    readonly List<QueuedEvent> queue = [];
    int evaluationStart;

    /// <summary>Gets the layer whose event is being dispatched, or null if there is none.</summary>
    public LayerPlayer? CurrentLayer { get; private set; }

    /// <summary>
    /// Called at the start of an evaluation. Its events are dispatched after all events that are still pending.
    /// </summary>
    public void StartEvaluation() => evaluationStart = queue.Count;

    public void Add(in QueuedEvent queuedEvent)
    {
        int index = queue.Count;
        while (index > evaluationStart && queue[index - 1].Time > queuedEvent.Time)
            index--;
        queue.Insert(index, queuedEvent);
    }

    /// <summary>
    /// Dispatches all events, or discards them if the animator is null or destroyed. If a callback evaluates the controller
    /// again, the outer call also dispatches the new events.
    /// </summary>
    public void Dispatch(Animator? animator)
    {
        if (CurrentLayer is not null || queue.Count == 0)
            return;
        for (int i = 0; i < queue.Count && animator.Exists(); i++)
        {
            evaluationStart = queue.Count;
            CurrentLayer = queue[i].Layer;
            try
            {
                queue[i].Dispatch(animator);
            }
            catch (Exception e)
            {
                Debug.LogException(e, animator);
            }
        }
        queue.Clear();
        evaluationStart = 0;
        CurrentLayer = null;
    }
}

/// <param name="Time">The time of the event in seconds since the start of the evaluation.</param>
/// <param name="StateNumber">The <see cref="ActiveState.Number"/> of the state that caused the event.</param>
readonly record struct QueuedEvent(double Time, LayerPlayer Layer, long StateNumber)
{
    /// <summary>
    /// Gets the event of a clip, or null if a state or state machine was entered or exited. The other properties only apply to
    /// entries and exits.
    /// </summary>
    public AnimationEvent? Event { get; init; }
    public StateBehaviour? Behaviour { get; init; }
    public AnimatorStateInfo State { get; init; }

    /// <summary>Gets the hash of a state machine's full name, or 0 if the event refers to a state.</summary>
    public int MachineHash { get; init; }
    public bool IsExit { get; init; }

    public void Dispatch(Animator animator)
    {
        if (Event is not null)
        {
            // After a jump to another state, pending clip events of the previous one are dropped.
            if (StateNumber >= Layer.FirstSinceJump)
                Raise(animator, Event);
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

    internal static void Raise(Animator animator, AnimationEvent animationEvent)
    {
        string text = animationEvent.stringParameter ?? "";
        // The method may have a parameter of the other type, even if the event does not set it.
        bool isReceived =
            text == "" ? Send(animationEvent.floatParameter) || Send(text) : Send(text) || Send(animationEvent.floatParameter);
        if (!isReceived && animationEvent.requiresReceiver)
            Debug.LogError(
                $"An animation event calls the method {animationEvent.functionName}, but no component of the object has it.",
                animator
            );

        bool Send(object argument) => animator.sceneObject.SendMessage(animationEvent.functionName, argument);
    }
}
