using Engine;
using Interpreter.Binding;
using ScriptHost;

namespace VoskEngine;

/// <summary>Has a character run to a place and tells a script when it is there.</summary>
[ScriptApi]
public sealed class BattleStageShowComponent : Component
{
    const float Near = 0.001f;

    public Vector3 targetPosition;

    /// <summary>Units a second.</summary>
    public float speed;

    /// <summary>Free for scripts.</summary>
    public float total_time;

    /// <summary>It is not on its way.</summary>
    [NotStored]
    public bool is_arrived = true;

    /// <summary>It stands when it has arrived; otherwise it runs on the spot.</summary>
    public bool is_arrived_stand;

    /// <summary>What steers the character.</summary>
    [NotStored]
    public MixAnimationMecanim? mixAnimation;

    PyObject? arrived_cb;

    /// <summary>It begins to run as soon as it can: its clips may still be loading.</summary>
    bool isToRun;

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
        Run();
        transform.position = Vector3.MoveTowards(transform.position, targetPosition, speed * Time.deltaTime);
        if (Vector3.Distance(transform.position, targetPosition) < Near)
            Arrive(is_arrived_stand, arrived_cb);
    }

    /// <summary>A script's function mostly holds the character, which could never be freed while it holds that.</summary>
    public override void OnDestroy() => arrived_cb = null;

    /// <summary>
    /// Sends the character somewhere, also when he is on his way to another place already. Of that way nobody hears any more, as he has
    /// not arrived.
    /// </summary>
    /// <param name="total_time">The seconds that it takes, whatever the speed says; 0 to go by the speed.</param>
    /// <param name="arrived_cb">Runs at once when the character is there already, or nothing steers it.</param>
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
        // Who was added in this frame has not begun yet, and what steers a character may be exchanged.
        if (!mixAnimation.Exists())
            mixAnimation = GetComponent<MixAnimationMecanim>();
        if (mixAnimation is { IsDying: true })
            return;
        Vector3 way = targetPosition - transform.position;
        if (way.magnitude < Near || !mixAnimation.Exists())
        {
            Arrive(is_arrived_stand && !is_arrived, arrived_cb);
            return;
        }
        this.targetPosition = targetPosition;
        this.speed = total_time == 0f ? speed : way.magnitude / total_time;
        this.arrived_cb = arrived_cb;
        transform.forward = way;
        (is_arrived, this.is_arrived_stand, isToRun) = (false, is_arrived_stand, true);
        Run();
    }

    /// <summary>The character stays where he is, and nobody is told.</summary>
    internal void BreakOff() => (is_arrived, arrived_cb) = (true, null);

    void Run()
    {
        if (!isToRun || !mixAnimation.Exists() || !mixAnimation.isInited)
            return;
        isToRun = false;
        mixAnimation.Run(1);
    }

    void Arrive(bool stands, PyObject? callback)
    {
        BreakOff();
        if (stands && mixAnimation.Exists())
            mixAnimation.Stand(1);
        callback?.PyObjectCall();
    }
}
