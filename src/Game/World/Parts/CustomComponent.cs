using System.Globalization;
using ScriptHost;

namespace Engine;

/// <summary>
/// Lets scripts give an object its behaviour: it holds objects and values for them by name, and tells the module custom_comp_manager of
/// the steps of its life that are asked for.
/// </summary>
[ScriptApi]
public sealed class CustomComponent : Component
{
    /// <summary>What scripts know the behaviour by.</summary>
    [Stored]
    string m_component_name = "";

    [Stored]
    SceneObject[] m_go_list = [];

    /// <summary>Each is written as "key:value".</summary>
    [Stored]
    string[] m_args_list = [];

    [Stored]
    int m_attr = (int)(LIFE_ATTR.AWAKE | LIFE_ATTR.ON_ENABLE | LIFE_ATTR.START | LIFE_ATTR.ON_DISABLE | LIFE_ATTR.ON_DESTROY);

    Dictionary<string, SceneObject>? m_go_dic;
    Dictionary<string, string>? m_args_dic;

    /// <summary>Chooses the steps that scripts hear of, see <see cref="LIFE_ATTR"/>.</summary>
    public void SetAttr(int attr) => m_attr = attr;

    public void AddAttr(int attr) => m_attr |= attr;

    public void DelAttr(int attr) => m_attr &= ~attr;

    public bool HasAttr(int attr) => (m_attr & attr) != 0;

    public string GetCustomComponentName() => m_component_name;

    /// <summary>Makes objects and values known by their names, of which there may be one each.</summary>
    public void _Init()
    {
        m_go_dic = m_go_list.ToDictionary(o => o.name);
        m_args_dic = m_args_list
            .Select(text => text.Split(':'))
            .Where(parts => parts.Length == 2)
            .ToDictionary(p => p[0], p => p[1]);
    }

    public SceneObject? GetObj(string go_name) => Known(m_go_dic).GetValueOrDefault(go_name);

    public string GetValue(string key) => Known(m_args_dic).GetValueOrDefault(key, "");

    public bool GetBool(string key) => GetValue(key).Equals("true", StringComparison.OrdinalIgnoreCase);

    /// <summary>The number without what stands behind its point; 0 for what is none.</summary>
    public int GetInt(string key) => (int)GetNumber(key);

    public float GetFloat(string key) => (float)GetNumber(key);

    public override void OnCreate() => Tell(LIFE_ATTR.AWAKE, "_Awake");

    public override void OnEnable() => Tell(LIFE_ATTR.ON_ENABLE, "_OnEnable");

    public override void Start() => Tell(LIFE_ATTR.START, "_Start");

    public override void Update() => Tell(LIFE_ATTR.UPDATE, "_Update");

    public override void FixedUpdate() => Tell(LIFE_ATTR.FIXED_UPDATE, "_FixedUpdate");

    public override void LateUpdate() => Tell(LIFE_ATTR.LATE_UPDATE, "_LateUpdate");

    public override void OnDisable() => Tell(LIFE_ATTR.ON_DISABLE, "_OnDisable");

    public override void OnDestroy() => Tell(LIFE_ATTR.ON_DESTROY, "_OnDestroy");

    double GetNumber(string key) =>
        double.TryParse(GetValue(key), NumberStyles.Float, CultureInfo.InvariantCulture, out double number) ? number : 0.0;

    static Dictionary<string, T> Known<T>(Dictionary<string, T>? names) =>
        names ?? throw new InvalidOperationException("the component has no names before _Init");

    void Tell(LIFE_ATTR step, string function)
    {
        if (HasAttr((int)step) && VAzavizEnv.isInited)
            VAzavizEnv.PyCall("custom_comp_manager", function, sceneObject.GetInstanceID(), m_component_name);
    }
}

/// <summary>The steps of a component's life.</summary>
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
