using Engine.Rendering;

namespace Engine;

/// <summary>
/// A shader with values for its properties. Draws read the values when they execute. Values that the shader does not
/// declare are kept without complaint: another shader may ask for them.
/// </summary>
[ScriptApi]
public sealed partial class Material : Object
{
    static readonly int baseMap = Shader.PropertyToID("_BaseMap");
    static readonly int mainTex = Shader.PropertyToID("_MainTex");
    static readonly int baseColor = Shader.PropertyToID("_BaseColor");
    static readonly int plainColor = Shader.PropertyToID("_Color");

    [Stored]
    readonly KeywordSet keywords = new();
    readonly BitSet disabledPasses = new();

    [Stored("renderQueue")]
    int ownQueue = -1;
    int shaderVersion;
    int maskVersion = -1;
    Shader? maskShader;

    /// <summary>A material that is about to be filled in; without a shader of its own it is loud.</summary>
    public Material() => shader = Shader.Faulty;

    public Material(Shader shader)
    {
        ArgumentNullException.ThrowIfNull(shader);
        this.shader = shader;
        name = shader.name;
    }

    /// <summary>A copy with the same shader, values, keywords and queue.</summary>
    public Material(Material source)
        : this(source.shader)
    {
        name = source.name;
        enableInstancing = source.enableInstancing;
        disabledPasses.CopyFrom(source.disabledPasses);
        CopyPropertiesFromMaterial(source);
    }

    [Stored]
    public Shader shader
    {
        // A file can say that there is none.
        get => field ?? Shader.Faulty;
        set
        {
            ArgumentNullException.ThrowIfNull(value, nameof(shader));
            field = value;
            shaderVersion++;
        }
    }

    /// <summary>Where draws of this material stand in the order: the shader's queue until it is set, and again after -1.</summary>
    public int renderQueue
    {
        get => ownQueue >= 0 ? ownQueue : shader.renderQueue;
        set => ownQueue = value;
    }

    /// <summary>Draws of equal meshes are merged in any case; the flag is kept for those who ask.</summary>
    public bool enableInstancing { get; set; }
    public int passCount => shader.passCount;

    /// <summary>The property "_BaseMap", or "_MainTex" where the shader declares that one.</summary>
    public Texture? mainTexture
    {
        get => GetTexture(Declares(mainTex) ? mainTex : baseMap);
        set => SetTexture(Declares(mainTex) ? mainTex : baseMap, value);
    }

    /// <summary>The property "_BaseColor", or "_Color" where the shader declares that one.</summary>
    public Color color
    {
        get => GetColor(Declares(plainColor) ? plainColor : baseColor);
        set => SetColor(Declares(plainColor) ? plainColor : baseColor, value);
    }

    public string[] shaderKeywords
    {
        get => keywords.Names;
        set
        {
            keywords.Clear();
            foreach (string keyword in value)
                EnableKeyword(keyword);
        }
    }

    /// <summary>Takes over all values, keywords and the queue, not the shader. Values for another shader than the source's stay.</summary>
    public void CopyPropertiesFromMaterial(Material source)
    {
        if (source == this)
            return;
        if (source.shader == shader)
            Values.Clear();
        Values.CopyFrom(source.Values);
        keywords.CopyFrom(source.keywords);
        ownQueue = source.ownQueue;
    }

    public void EnableKeyword(string keyword) => SetKeyword(keyword, true);

    public void DisableKeyword(string keyword) => SetKeyword(keyword, false);

    public void SetKeyword(string keyword, bool on) => keywords[KeywordSet.Id(keyword)] = on;

    public bool IsKeywordEnabled(string keyword) => keywords[KeywordSet.Id(keyword)];

    public void ClearKeywords() => keywords.Clear();

    /// <summary>The passes that a draw means by a number: that one, or all for -1.</summary>
    internal (int first, int end) PassesOf(int pass) => pass < 0 ? (0, passCount) : (pass, pass + 1);

    /// <summary>The pass of that name, -1 when there is none.</summary>
    public int FindPass(string passName) => Array.FindIndex(shader.Passes, pass => pass.Name == passName);

    public string GetPassName(int pass) => shader.Passes[pass].Name;

    /// <summary>The value of a tag of one pass, such as "LightMode"; empty when it has none.</summary>
    public string GetPassTag(int pass, string tag) => Shader.TagName(shader.Passes[pass].Tag(Shader.TagToID(tag)));

    /// <summary>The value of a tag of the shader, e.g. "UniversalMaterialType"; the fallback when it has none.</summary>
    public string GetTag(string tag, string fallback = "") =>
        shader.Tag(Shader.TagToID(tag)) is not 0 and var value ? Shader.TagName(value) : fallback;

    /// <summary>Leaves out the passes with this "LightMode" when renderers are drawn, or takes them in again.</summary>
    public void SetShaderPassEnabled(string lightMode, bool enabled) => disabledPasses[Shader.TagToID(lightMode)] = !enabled;

    public bool GetShaderPassEnabled(string lightMode) => IsPassEnabled(Shader.TagToID(lightMode));

    internal bool IsPassEnabled(int lightMode) => !disabledPasses[lightMode];

    [Stored("values")]
    internal PropertySheet Values { get; private set; } = new();
    internal MaterialBlock Block { get; } = new();

    /// <summary>The renderer that the material was copied for; null for what may be shared.</summary>
    internal Renderer? Owner { get; init; }

    /// <summary>Changes with everything about the material that draws depend on.</summary>
    internal int Version => Values.Version + keywords.Version + shaderVersion;

    /// <summary>The material's own keywords among those that its shader reacts to.</summary>
    internal KeywordMask KeywordMask
    {
        get
        {
            if (maskVersion != keywords.Version || maskShader != shader)
            {
                field = shader.Keywords.Mask(keywords);
                maskVersion = keywords.Version;
                maskShader = shader;
            }
            return field;
        }
    }
}
