namespace Engine.Animation;

/// <summary>
/// What a controller has come by in an evaluation: events of clips, states and machines that were entered and left. It is told when
/// the pose is set, in the order in which it happened. Whoever hears of it may do anything, also play another state.
/// </summary>
sealed class Happenings
{
    readonly List<Happening> waiting = [];
    int first;

    /// <summary>The layer of which somebody hears right now; null while nothing is told.</summary>
    public LayerPlayer? Told { get; private set; }

    /// <summary>Begins an evaluation: what happens in it comes after all that is still waiting.</summary>
    public void Begin() => first = waiting.Count;

    public void Add(in Happening happening)
    {
        int place = waiting.Count;
        while (place > first && waiting[place - 1].At > happening.At)
            place--;
        waiting.Insert(place, happening);
    }

    /// <summary>Tells all of it. Where somebody evaluates the controller meanwhile, that is told by the call that is at it.</summary>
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

/// <param name="At">Seconds from the beginning of the evaluation.</param>
/// <param name="Playing">The number of the state's playing.</param>
readonly record struct Happening(double At, LayerPlayer Layer, long Playing)
{
    /// <summary>Of a clip; the rest does not matter then.</summary>
    public AnimationEvent? Event { get; init; }
    public StateBehaviour? Behaviour { get; init; }
    public AnimatorStateInfo State { get; init; }

    /// <summary>Of a machine; 0 for a state.</summary>
    public int MachineHash { get; init; }
    public bool IsExit { get; init; }

    public void Tell(Animator animator)
    {
        if (Event is not null)
        {
            // After a jump to another state, what lay before the old one does not come any more.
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
        // The method may want the other one, even if the event has none.
        bool isHeard = text == "" ? Send(moment.floatParameter) || Send(text) : Send(text) || Send(moment.floatParameter);
        if (!isHeard && moment.requiresReceiver)
            Debug.LogError($"a clip calls {moment.functionName}, but no component here has such a method", animator);

        bool Send(object argument) => animator.sceneObject.SendMessage(moment.functionName, argument);
    }
}
