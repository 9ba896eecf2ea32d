using Engine;

namespace EngineTests.Objects;

/// <summary>Records all callbacks of a component and can run an action in each of them.</summary>
public class Witness : Component
{
    public static readonly List<string> All = [];

    [NotStored]
    public List<string> calls = [];

    [NotStored]
    public Action<string>? reaction;

    public override void OnCreate() => Note("create");

    public override void OnEnable() => Note("enable");

    public override void Start() => Note("start");

    public override void Update() => Note("update");

    public override void FixedUpdate() => Note("fixed");

    public override void LateUpdate() => Note("late");

    public override void OnDisable() => Note("disable");

    public override void OnDestroy() => Note("destroy");

    public override void OnParentChanged() => Note("parent");

    public override void OnApplicationPause(bool paused) => Note($"pause {paused}");

    public override void OnApplicationQuit() => Note("quit");

    /// <summary>Removes the recorded calls and returns them, separated by spaces.</summary>
    public string TakeCalls()
    {
        string result = string.Join(" ", calls);
        calls.Clear();
        return result;
    }

    void Note(string call)
    {
        calls.Add(call);
        All.Add($"{name} {call}");
        reaction?.Invoke(call);
    }
}
