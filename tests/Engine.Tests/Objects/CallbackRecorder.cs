/*
 * Logs the callbacks a component receives, so that tests can compare their order with expected
 * text. The overrides pass a short word to RecordCall, which adds it to this recorder's list and,
 * after the object's name, to the shared list All. TakeCalls empties only the recorder's own list,
 * so All grows until a test clears it.
 */
using Engine;

namespace EngineTests.Objects;

/// <summary>Records all callbacks of a component and can run an action in each of them.</summary>
public class CallbackRecorder : Component
{
    public static readonly List<string> All = [];

    [NotStored]
    public List<string> calls = [];

    [NotStored]
    public Action<string>? onCall;

    public override void OnCreate() => RecordCall("create");

    public override void OnEnable() => RecordCall("enable");

    public override void Start() => RecordCall("start");

    public override void Update() => RecordCall("update");

    public override void FixedUpdate() => RecordCall("fixed");

    public override void LateUpdate() => RecordCall("late");

    public override void OnDisable() => RecordCall("disable");

    public override void OnDestroy() => RecordCall("destroy");

    public override void OnParentChanged() => RecordCall("parent");

    public override void OnApplicationPause(bool paused) => RecordCall($"pause {paused}");

    public override void OnApplicationQuit() => RecordCall("quit");

    /// <summary>Removes the recorded calls and returns them, separated by spaces.</summary>
    public string TakeCalls()
    {
        string result = string.Join(" ", calls);
        calls.Clear();
        return result;
    }

    void RecordCall(string call)
    {
        // Both lists are written before the action runs, so a call stays recorded even if onCall
        // throws.
        calls.Add(call);
        All.Add($"{name} {call}");
        onCall?.Invoke(call);
    }
}
