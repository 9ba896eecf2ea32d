using Engine;
using Engine.Rendering;

[assembly: Feature(typeof(ShaderFormat))]

namespace Engine;

/// <summary>
/// A shader with passes, tags, render state, properties and keywords. If it does not compile, the error is logged with file and
/// line, and materials with the shader are drawn in magenta.
/// </summary>
[ScriptApi]
public sealed class Shader : Object
{
    static readonly NameTable properties = new();
    static readonly NameTable tags = new();

    /// <summary>
    /// All shaders by name. The references prevent garbage collection, because destroying a shader would free its programs.
    /// </summary>
    static readonly Dictionary<string, Shader> kept = [];

    readonly Dictionary<int, int> ownTags;

    Shader(string name, ShaderText text)
    {
        this.name = name;
        ownTags = text.Tags;
        renderQueue = text.Queue;
        Keywords = text.Keywords;
        Properties = text.Properties;
        Layout = new(text.Properties);
        Declarations = Layout.Glsl;
        foreach (ShaderProperty property in text.Properties)
            if (property.Type == PropertyType.Texture)
            {
                Declarations += $"uniform {property.Texture.Sampler} {property.Name};\n";
                DefaultTextures.Add(property.Id, property.Texture.Default);
            }
        Passes = [.. text.Passes.Select(pass => new ShaderPass(this, pass))];
    }

    /// <summary>
    /// Returns the shader with a name, which is its path in the shader directory without the extension. Returns null if there is
    /// none. A shader with errors is returned and draws in magenta.
    /// </summary>
    public static Shader? Find(string name) =>
        Resources.LoadAt(ShaderFiles.PathOf(name, ".shader"), typeof(Shader)) as Shader ?? Resources.Load<Shader>(name);

    /// <summary>Returns the ID of a property name. It stays the same until the process ends. 0 is not a valid ID.</summary>
    public static int PropertyToID(string name) => properties.Id(name);

    /// <summary>Returns the ID of a tag name or tag value.</summary>
    public static int TagToID(string name) => tags.Id(name);

    public int renderQueue { get; }
    public int passCount => Passes.Length;

    /// <summary>Gets whether no error has been found in the shader so far.</summary>
    public bool isSupported { get; private set; } = true;

    /// <summary>Returns the ID of a pass tag's value, or 0 if the pass does not have the tag.</summary>
    public int FindPassTagValue(int pass, int tag) => Passes[pass].Tag(tag);

    public static void SetGlobalFloat(int id, float value) => Globals.Set(id, ValueKind.Float, value);

    public static void SetGlobalInt(int id, int value) => Globals.Set(id, ValueKind.Int, value);

    public static void SetGlobalVector(int id, Vector4 value) => Globals.Set(id, ValueKind.Vector, value);

    public static void SetGlobalColor(int id, Color value) => Globals.Set(id, ValueKind.Vector, value);

    public static void SetGlobalMatrix(int id, Matrix4x4 value) => Globals.Set(id, ValueKind.Matrix, value);

    public static void SetGlobalTexture(int id, Texture? value) => Globals.SetResource(id, ValueKind.Texture, value);

    public static void SetGlobalBuffer(int id, ComputeBuffer? value) => Globals.SetResource(id, ValueKind.Buffer, value);

    public static void SetGlobalFloat(string name, float value) => SetGlobalFloat(PropertyToID(name), value);

    public static void SetGlobalInt(string name, int value) => SetGlobalInt(PropertyToID(name), value);

    public static void SetGlobalVector(string name, Vector4 value) => SetGlobalVector(PropertyToID(name), value);

    public static void SetGlobalColor(string name, Color value) => SetGlobalColor(PropertyToID(name), value);

    public static void SetGlobalMatrix(string name, Matrix4x4 value) => SetGlobalMatrix(PropertyToID(name), value);

    public static void SetGlobalTexture(string name, Texture? value) => SetGlobalTexture(PropertyToID(name), value);

    public static void EnableKeyword(string keyword) => Globals.SetKeyword(KeywordSet.Id(keyword), true);

    public static void DisableKeyword(string keyword) => Globals.SetKeyword(KeywordSet.Id(keyword), false);

    public static bool IsKeywordEnabled(string keyword) => Globals.Keywords[KeywordSet.Id(keyword)];

    internal static string TagName(int id) => tags.Name(id);

    internal static string PropertyName(int id) => properties.Name(id);

    internal ShaderPass[] Passes { get; }
    internal List<ShaderProperty> Properties { get; }
    internal KeywordList Keywords { get; }
    internal MaterialLayout Layout { get; }

    /// <summary>Gets the GLSL code that declares the properties.</summary>
    internal string Declarations { get; }

    /// <summary>Gets the names of the default textures by property ID.</summary>
    internal Dictionary<int, string> DefaultTextures { get; } = [];

    /// <summary>Returns a pass by index. If it does not exist, logs an error and returns a pass that draws in magenta.</summary>
    internal ShaderPass Pass(int number)
    {
        if ((uint)number < (uint)Passes.Length)
            return Passes[number];
        if (isSupported)
            Debug.LogError($"{this} has no pass {number}.");
        MarkBroken();
        return Faulty.Passes[0];
    }

    /// <summary>Frees the programs. If materials still use the shader, they are compiled again.</summary>
    protected override void TakeApart()
    {
        foreach (ShaderPass pass in Passes)
            pass.Free();
    }

    internal int Tag(int tag) => ownTags.GetValueOrDefault(tag);

    internal void MarkBroken() => isSupported = false;

    /// <summary>Gets the shader of materials without a shader.</summary>
    internal static Shader Faulty => field ??= new("Faulty", ShaderText.Faulty()) { isSupported = false };

    internal static Object? LoadAsset(string path, ReadOnlyMemory<byte> content, Type type) =>
        type.IsAssignableFrom(typeof(Shader)) ? Parse(path, ShaderFiles.Lines(path, content)) : null;

    /// <summary>Parses a shader. If it contains an error, logs the error and returns a shader that draws in magenta.</summary>
    internal static Shader Parse(string path, IEnumerable<SourceLine> lines)
    {
        string name = ShaderFiles.NameOf(path);
        try
        {
            Shader shader = kept[name] = new(name, ShaderText.Parse(path, lines));
            ShaderVariants.Prepare(shader);
            return shader;
        }
        catch (ShaderException e)
        {
            Debug.LogError($"{name}: {e.Message}");
            return kept[name] = new(name, ShaderText.Faulty()) { isSupported = false };
        }
    }
}

sealed class ShaderFormat : IAssetFormat
{
    public string[] Extensions => [".shader"];

    public Object? Load(string path, ReadOnlyMemory<byte> content, Type type) => Shader.LoadAsset(path, content, type);
}
