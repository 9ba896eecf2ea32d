using System.Globalization;
using ScriptHost;

namespace Engine;

/// <summary>
/// Lets scripts implement the behavior of an object. The component provides named objects and values, and notifies the Python
/// module custom_comp_manager of the selected lifecycle events.
/// </summary>
[ScriptApi]
public sealed class CustomComponent : Component
{
    /// <summary>The name by which scripts identify the behavior.</summary>
    [Stored]
    string m_component_name = "";

    [Stored]
    SceneObject[] m_go_list = [];

    /// <summary>The values in the form "key:value".</summary>
    [Stored]
    string[] m_args_list = [];

    [Stored]
    int m_attr = (int)(LIFE_ATTR.AWAKE | LIFE_ATTR.ON_ENABLE | LIFE_ATTR.START | LIFE_ATTR.ON_DISABLE | LIFE_ATTR.ON_DESTROY);

    Dictionary<string, SceneObject>? objectsByName;
    Dictionary<string, string>? valuesByKey;

    /// <summary>Selects the lifecycle events that are reported to scripts. See <see cref="LIFE_ATTR"/>.</summary>
    public void SetAttr(int attr) => m_attr = attr;

    public void AddAttr(int attr) => m_attr |= attr;

    public void DelAttr(int attr) => m_attr &= ~attr;

    public bool HasAttr(int attr) => (m_attr & attr) != 0;

    public string GetCustomComponentName() => m_component_name;

    /// <summary>Prepares the objects and values for access by name. All names must be unique.</summary>
    public void _Init()
    {
        objectsByName = m_go_list.ToDictionary(o => o.name);
        valuesByKey = m_args_list
            .Select(text => text.Split(':'))
            .Where(parts => parts.Length == 2)
            .ToDictionary(p => p[0], p => p[1]);
    }

    public SceneObject? GetObj(string go_name) => EnsureInitialized(objectsByName).GetValueOrDefault(go_name);

    public string GetValue(string key) => EnsureInitialized(valuesByKey).GetValueOrDefault(key, "");

    public bool GetBool(string key) => GetValue(key).Equals("true", StringComparison.OrdinalIgnoreCase);

    /// <summary>Returns a value as an integer without its decimal places, or 0 if it is not a number.</summary>
    public int GetInt(string key) => (int)GetNumber(key);

    public float GetFloat(string key) => (float)GetNumber(key);

    public override void OnCreate() => NotifyScripts(LIFE_ATTR.AWAKE, "_Awake");

    public override void OnEnable() => NotifyScripts(LIFE_ATTR.ON_ENABLE, "_OnEnable");

    public override void Start() => NotifyScripts(LIFE_ATTR.START, "_Start");

    public override void Update() => NotifyScripts(LIFE_ATTR.UPDATE, "_Update");

    public override void FixedUpdate() => NotifyScripts(LIFE_ATTR.FIXED_UPDATE, "_FixedUpdate");

    public override void LateUpdate() => NotifyScripts(LIFE_ATTR.LATE_UPDATE, "_LateUpdate");

    public override void OnDisable() => NotifyScripts(LIFE_ATTR.ON_DISABLE, "_OnDisable");

    public override void OnDestroy() => NotifyScripts(LIFE_ATTR.ON_DESTROY, "_OnDestroy");

    double GetNumber(string key) =>
        double.TryParse(GetValue(key), NumberStyles.Float, CultureInfo.InvariantCulture, out double number) ? number : 0.0;

    static Dictionary<string, T> EnsureInitialized<T>(Dictionary<string, T>? names) =>
        names ?? throw new InvalidOperationException("Call _Init before reading objects and values.");

    void NotifyScripts(LIFE_ATTR lifeEvent, string function)
    {
        if (HasAttr((int)lifeEvent) && VAzavizEnv.isInited)
            VAzavizEnv.PyCall("custom_comp_manager", function, sceneObject.GetInstanceID(), m_component_name);
    }
}

/// <summary>The lifecycle events of a component.</summary>
[ScriptApi]
[Flags]
public enum LIFE_ATTR
{
    AWAKE = 1,
    ON_ENABLE = 2,
    START = 4,
    UPDATE = 8,
    FIXED_UPDATE = 16,
    LATE_UPDATE = 32,
    ON_DISABLE = 64,
    ON_DESTROY = 128,
}
