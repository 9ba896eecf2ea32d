/*
 * Declares the types that the storage and resource tests write and read. Their initial values
 * differ on purpose between type and owner: Entry starts with the key "none", but Everything gives
 * its entry "owner's". That lets tests tell whether a missing value falls back to the owner's
 * value or to the type's. Labels and Mapped convert between a form for memory and one for storage
 * in BeforeStoring and AfterLoading.
 */
using Engine;
using Engine.Events;

namespace EngineTests.Storage;

public enum Mood
{
    Calm,
    Wild,
}

[Stored]
public sealed class Entry
{
    public string key = "none";
    public int count = 7;
    public List<Entry>? below;
}

/// <summary>
/// The parameter list makes new() run the initializers, so from is 2, whereas default(Span) has 0.
/// With the 1 that Everything sets, three starting values can be told apart.
/// </summary>
[Stored]
public struct Span()
{
    public float from = 2f;
    public float to;
}

/// <summary>Contains a set in memory and stores it as a single string.</summary>
[Stored]
public sealed class Labels : IStoreHooks
{
    [Stored]
    string text = "";

    [NotStored]
    public HashSet<string> all = [];

    /// <summary>
    /// The space is the separator, so a label must not contain one: "a" and "b" become "a b".
    /// </summary>
    public void BeforeStoring() => text = string.Join(' ', all);

    /// <summary>
    /// Removing empty entries makes an empty text an empty set and not a set with one empty label.
    /// </summary>
    public void AfterLoading() => all = [.. text.Split(' ', StringSplitOptions.RemoveEmptyEntries)];
}

/// <summary>A component with a field of every type that can be stored.</summary>
public class Everything : Component
{
    public int number = 3;
    /// <summary>
    /// JSON has no number for infinity, so this value needs a spelling of its own if it is written.
    /// </summary>
    public float maxValue = float.PositiveInfinity;
    public string text = "default";
    public Mood mood;
    public Vector3 place;
    public Quaternion rotation = Quaternion.identity;
    public Color color = Color.white;
    public LayerMask layers = LayerMask.All;
    public AnimationCurve curve = AnimationCurve.Constant(1f);
    public Entry entry = new() { key = "owner's" };
    public Span span = new() { from = 1f };
    public Labels labels = new() { all = ["owner's"] };
    public List<Entry> entries = [];
    public List<Span> spans = [];
    public float[] numbers = [];
    public HashSet<int> set = [];
    public SceneObject? target;
    public Everything? other;
    public List<Transform?> path = [];
    public EngineEvent<int> onChange = new();
    public Rules? rules;

    /// <summary>
    /// A private field takes part only through this attribute. Secret gives tests access to it.
    /// </summary>
    [Stored]
    long m_Secret = 1;

    [Stored]
    public double Rate { get; set; } = 0.5;

    [NotStored]
    public int passing = 1;

    /// <summary>A delegate, which cannot be stored.</summary>
    public Action? callback;
    public Dictionary<string, int> map = [];

    public long Secret
    {
        get => m_Secret;
        set => m_Secret = value;
    }
}

/// <summary>Contains a dictionary in memory and stores it as two lists.</summary>
public sealed class Mapped : Component, IStoreHooks
{
    [Stored]
    List<string> keys = [];

    [Stored]
    List<int> values = [];

    public readonly Dictionary<string, int> map = [];

    /// <summary>
    /// Keys and Values of a dictionary enumerate in the same order, so equal indices in the two
    /// lists belong together.
    /// </summary>
    public void BeforeStoring() => (keys, values) = ([.. map.Keys], [.. map.Values]);

    public void AfterLoading()
    {
        map.Clear();
        // A file may hold lists of different length; surplus entries are ignored. Keys ["a", "b"]
        // with values [1] give only a = 1. For a repeated key the last value stays.
        for (int i = 0; i < Math.Min(keys.Count, values.Count); i++)
            map[keys[i]] = values[i];
    }
}

public sealed class Rules : SettingsAsset
{
    public float gravity = 9.81f;
    public Rules? parent;

    /// <summary>
    /// Counts the OnLoad calls of this instance. It is not stored, so a loaded object shows 1 if
    /// the hook ran once.
    /// </summary>
    [NotStored]
    public int loads;

    public override void OnLoad() => loads++;
}
