using Engine;
using Interpreter.Binding;
using ScriptHost;

namespace VoskEngine;

/// <summary>Lets a character run to a position and notifies a script when the character arrives.</summary>
[ScriptApi]
public sealed class BattleStageShowComponent : Component
{
    const float ArrivalDistance = 0.001f;

    public Vector3 targetPosition;

    /// <summary>The speed in units per second.</summary>
    public float speed;

    /// <summary>Not used by the client. Scripts can store a value here.</summary>
    public float total_time;

    /// <summary>Whether the character is not moving to a target position.</summary>
    [NotStored]
    public bool is_arrived = true;

    /// <summary>Whether the character stands still after its arrival. Otherwise, the running animation continues.</summary>
    public bool is_arrived_stand;

    /// <summary>The component that controls the character's animations.</summary>
    [NotStored]
    public MixAnimationMecanim? mixAnimation;

    PyObject? arrived_cb;

    /// <summary>Whether the running animation still has to start. It starts when the clips of the character are loaded.</summary>
    bool isRunPending;

    [ScriptApi]
    public override void Start()
    {
        if (HotFix.Replaces(267, this))
            return;
        mixAnimation = GetComponent<MixAnimationMecanim>();
    }

    [ScriptApi]
    public override void Update()
    {
        if (HotFix.Replaces(268, this))
            return;
        if (is_arrived)
            return;
        StartRunning();
        transform.position = Vector3.MoveTowards(transform.position, targetPosition, speed * Time.deltaTime);
        if (Vector3.Distance(transform.position, targetPosition) < ArrivalDistance)
            CompleteMovement(is_arrived_stand, arrived_cb);
    }

    /// <summary>
    /// Releases the callback, because script functions often reference the character and would keep it in memory.
    /// </summary>
    public override void OnDestroy() => arrived_cb = null;

    /// <summary>
    /// Lets the character run to a position. If it is already moving to another position, that movement ends without calling
    /// its callback. Does nothing while the character is dying.
    /// </summary>
    /// <param name="total_time">The duration of the movement in seconds, which replaces the speed; 0 to use the speed.</param>
    /// <param name="arrived_cb">
    /// The function that is called on arrival. It is called immediately if the character is already there or has no
    /// <see cref="MixAnimationMecanim"/>.
    /// </param>
    public void SetTargetPosition(
        Vector3 targetPosition,
        float speed,
        float total_time,
        bool is_arrived_stand,
        PyObject? arrived_cb
    )
    {
        if (HotFix.Replaces(269, this, targetPosition, speed, total_time, is_arrived_stand, arrived_cb))
            return;
        // The component may not have started yet, and scripts may replace the component that controls the animations.
        if (!mixAnimation.Exists())
            mixAnimation = GetComponent<MixAnimationMecanim>();
        if (mixAnimation is { IsDying: true })
            return;
        Vector3 offset = targetPosition - transform.position;
        if (offset.magnitude < ArrivalDistance || !mixAnimation.Exists())
        {
            CompleteMovement(is_arrived_stand && !is_arrived, arrived_cb);
            return;
        }
        this.targetPosition = targetPosition;
        this.speed = total_time == 0f ? speed : offset.magnitude / total_time;
        this.arrived_cb = arrived_cb;
        transform.forward = offset;
        (is_arrived, this.is_arrived_stand, isRunPending) = (false, is_arrived_stand, true);
        StartRunning();
    }

    /// <summary>Stops the movement without calling the callback. The character stays where it is.</summary>
    internal void CancelMovement() => (is_arrived, arrived_cb) = (true, null);

    void StartRunning()
    {
        if (!isRunPending || !mixAnimation.Exists() || !mixAnimation.isInited)
            return;
        isRunPending = false;
        mixAnimation.Run(1);
    }

    void CompleteMovement(bool standsStill, PyObject? callback)
    {
        CancelMovement();
        if (standsStill && mixAnimation.Exists())
            mixAnimation.Stand(1);
        callback?.PyObjectCall();
    }
}
