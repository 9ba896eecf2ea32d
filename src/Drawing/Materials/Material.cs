using Engine.Rendering;

namespace Engine;

/// <summary>
/// A shader with values for its properties. Draws read the values when they are executed. Values for undeclared properties are
/// kept, because the shader can be replaced.
/// </summary>
[ScriptApi]
public sealed partial class Material : Object
{
    static readonly int baseMap = Shader.PropertyToID("_BaseMap");
    static readonly int mainTex = Shader.PropertyToID("_MainTex");
    static readonly int baseColor = Shader.PropertyToID("_BaseColor");
    static readonly int alternativeColor = Shader.PropertyToID("_Color");

    [Stored]
    readonly KeywordSet keywords = new();
    readonly BitSet disabledPasses = new();

    [Stored("renderQueue")]
    int customRenderQueue = -1;
    int shaderVersion;
    int maskVersion = -1;
    Shader? maskShader;

    /// <summary>Creates a material without a shader. Until <see cref="shader"/> is set, it draws in magenta.</summary>
    public Material() => shader = Shader.ErrorShader;

    public Material(Shader shader)
    {
        ArgumentNullException.ThrowIfNull(shader);
        this.shader = shader;
        name = shader.name;
    }

    /// <summary>Creates a copy with the same shader, values, keywords, render queue and disabled passes.</summary>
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
        // Files can contain a null shader.
        get => field ?? Shader.ErrorShader;
        set
        {
            ArgumentNullException.ThrowIfNull(value, nameof(shader));
            field = value;
            shaderVersion++;
        }
    }

    /// <summary>
    /// Gets or sets the render queue, which determines the drawing order. The default is that of the shader; -1 restores it.
    /// </summary>
    public int renderQueue
    {
        get => customRenderQueue >= 0 ? customRenderQueue : shader.renderQueue;
        set => customRenderQueue = value;
    }

    /// <summary>Has no effect: draws of equal meshes are always merged. The value is kept for scripts that read it.</summary>
    public bool enableInstancing { get; set; }
    public int passCount => shader.passCount;

    /// <summary>Gets or sets the texture "_MainTex" if the shader declares it, otherwise "_BaseMap".</summary>
    public Texture? mainTexture
    {
        get => GetTexture(HasDeclaration(mainTex) ? mainTex : baseMap);
        set => SetTexture(HasDeclaration(mainTex) ? mainTex : baseMap, value);
    }

    /// <summary>Gets or sets the color "_Color" if the shader declares it, otherwise "_BaseColor".</summary>
    public Color color
    {
        get => GetColor(HasDeclaration(alternativeColor) ? alternativeColor : baseColor);
        set => SetColor(HasDeclaration(alternativeColor) ? alternativeColor : baseColor, value);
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

    /// <summary>
    /// Copies values, keywords and render queue, but not the shader. If the materials have different shaders, existing values
    /// without a counterpart in the source are kept.
    /// </summary>
    public void CopyPropertiesFromMaterial(Material source)
    {
        if (source == this)
            return;
        if (source.shader == shader)
            Values.Clear();
        Values.CopyFrom(source.Values);
        keywords.CopyFrom(source.keywords);
        customRenderQueue = source.customRenderQueue;
    }

    public void EnableKeyword(string keyword) => SetKeyword(keyword, true);

    public void DisableKeyword(string keyword) => SetKeyword(keyword, false);

    public void SetKeyword(string keyword, bool isEnabled) => keywords[KeywordSet.GetId(keyword)] = isEnabled;

    public bool IsKeywordEnabled(string keyword) => keywords[KeywordSet.GetId(keyword)];

    public void ClearKeywords() => keywords.Clear();

    /// <summary>Returns the range of passes that a pass index selects: a single pass, or all passes for -1.</summary>
    internal (int first, int end) GetPassRange(int pass) => pass < 0 ? (0, passCount) : (pass, pass + 1);

    /// <summary>Returns the index of the pass with a name, or -1 if there is none.</summary>
    public int FindPass(string passName) => Array.FindIndex(shader.Passes, pass => pass.Name == passName);

    public string GetPassName(int pass) => shader.Passes[pass].Name;

    /// <summary>Returns the value of a pass tag, such as "LightMode", or an empty string.</summary>
    public string GetPassTag(int pass, string tag) => Shader.TagName(shader.Passes[pass].GetTagValue(Shader.TagToID(tag)));

    /// <summary>
    /// Returns the value of a shader tag, such as "UniversalMaterialType", or the fallback if the shader does not have the tag.
    /// </summary>
    public string GetTag(string tag, string fallback = "") =>
        shader.GetTagValue(Shader.TagToID(tag)) is not 0 and var value ? Shader.TagName(value) : fallback;

    /// <summary>Enables or disables the passes with a "LightMode" tag when renderers are drawn.</summary>
    public void SetShaderPassEnabled(string lightMode, bool enabled) => disabledPasses[Shader.TagToID(lightMode)] = !enabled;

    public bool GetShaderPassEnabled(string lightMode) => IsPassEnabled(Shader.TagToID(lightMode));

    internal bool IsPassEnabled(int lightMode) => !disabledPasses[lightMode];

    [Stored("values")]
    internal PropertySheet Values { get; private set; } = new();
    internal MaterialBlock UniformBlock { get; } = new();

    /// <summary>Gets the renderer for which the material was copied, or null for a shared material.</summary>
    internal Renderer? Owner { get; init; }

    /// <summary>Gets a number that changes when the shader, a value or a keyword changes.</summary>
    internal int Version => Values.Version + keywords.Version + shaderVersion;

    /// <summary>Gets the material's keywords as a mask of the keywords that its shader declares.</summary>
    internal KeywordMask KeywordMask
    {
        get
        {
            if (maskVersion != keywords.Version || maskShader != shader)
            {
                field = shader.Keywords.GetMask(keywords);
                maskVersion = keywords.Version;
                maskShader = shader;
            }
            return field;
        }
    }
}
