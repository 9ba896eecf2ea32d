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
    static readonly NameTable propertyNames = new();
    static readonly NameTable tagNames = new();

    /// <summary>
    /// All shaders by name. The references prevent garbage collection, because destroying a shader would free its programs.
    /// </summary>
    static readonly Dictionary<string, Shader> loadedShaders = [];

    readonly Dictionary<int, int> shaderTags;

    Shader(string name, ShaderSource source)
    {
        this.name = name;
        shaderTags = source.Tags;
        renderQueue = source.Queue;
        Keywords = source.Keywords;
        Properties = source.Properties;
        Layout = new(source.Properties);
        Declarations = Layout.Glsl;
        foreach (ShaderProperty property in source.Properties)
            if (property.Type == PropertyType.Texture)
            {
                Declarations += $"uniform {property.Texture.Sampler} {property.Name};\n";
                DefaultTextures.Add(property.Id, property.Texture.Default);
            }
        Passes = [.. source.Passes.Select(pass => new ShaderPass(this, pass))];
    }

    /// <summary>
    /// Returns the shader with a name, which is its path in the shader directory without the extension. Returns null if there is
    /// none. A shader with errors is returned and draws in magenta.
    /// </summary>
    public static Shader? Find(string name) =>
        Resources.LoadAt(ShaderFiles.GetPath(name, ".shader"), typeof(Shader)) as Shader ?? Resources.Load<Shader>(name);

    /// <summary>Returns the ID of a property name. It stays the same until the process ends. 0 is not a valid ID.</summary>
    public static int PropertyToID(string name) => propertyNames.GetId(name);

    /// <summary>Returns the ID of a tag name or tag value.</summary>
    public static int TagToID(string name) => tagNames.GetId(name);

    public int renderQueue { get; }
    public int passCount => Passes.Length;

    /// <summary>Gets whether no error has been found in the shader so far.</summary>
    public bool isSupported { get; private set; } = true;

    /// <summary>Returns the ID of a pass tag's value, or 0 if the pass does not have the tag.</summary>
    public int FindPassTagValue(int pass, int tag) => Passes[pass].GetTagValue(tag);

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

    public static void EnableKeyword(string keyword) => Globals.SetKeyword(KeywordSet.GetId(keyword), true);

    public static void DisableKeyword(string keyword) => Globals.SetKeyword(KeywordSet.GetId(keyword), false);

    public static bool IsKeywordEnabled(string keyword) => Globals.Keywords[KeywordSet.GetId(keyword)];

    internal static string TagName(int id) => tagNames.GetName(id);

    internal static string PropertyName(int id) => propertyNames.GetName(id);

    internal ShaderPass[] Passes { get; }
    internal List<ShaderProperty> Properties { get; }
    internal KeywordList Keywords { get; }
    internal MaterialLayout Layout { get; }

    /// <summary>Gets the GLSL code that declares the properties.</summary>
    internal string Declarations { get; }

    /// <summary>Gets the names of the default textures by property ID.</summary>
    internal Dictionary<int, string> DefaultTextures { get; } = [];

    /// <summary>Returns a pass by index. If it does not exist, logs an error and returns a pass that draws in magenta.</summary>
    internal ShaderPass GetPass(int index)
    {
        if ((uint)index < (uint)Passes.Length)
            return Passes[index];
        if (isSupported)
            Debug.LogError($"{this} has no pass {index}.");
        MarkFaulty();
        return ErrorShader.Passes[0];
    }

    /// <summary>Frees the programs. They are compiled again if materials still use the shader.</summary>
    protected override void DestroyCore()
    {
        foreach (ShaderPass pass in Passes)
            pass.Free();
    }

    internal int GetTagValue(int tag) => shaderTags.GetValueOrDefault(tag);

    internal void MarkFaulty() => isSupported = false;

    /// <summary>Gets the shader for materials that have none. It draws in magenta.</summary>
    internal static Shader ErrorShader => field ??= new("Faulty", ShaderSource.CreateErrorShader()) { isSupported = false };

    internal static Object? LoadAsset(string path, ReadOnlyMemory<byte> content, Type type) =>
        type.IsAssignableFrom(typeof(Shader)) ? Parse(path, ShaderFiles.SplitLines(path, content)) : null;

    /// <summary>Parses a shader. If it contains an error, logs the error and returns a shader that draws in magenta.</summary>
    internal static Shader Parse(string path, IEnumerable<SourceLine> lines)
    {
        string name = ShaderFiles.GetName(path);
        try
        {
            Shader shader = loadedShaders[name] = new(name, ShaderSource.Parse(path, lines));
            ShaderVariants.Prepare(shader);
            return shader;
        }
        catch (ShaderException e)
        {
            Debug.LogError($"{name}: {e.Message}");
            return loadedShaders[name] = new(name, ShaderSource.CreateErrorShader()) { isSupported = false };
        }
    }
}

sealed class ShaderFormat : IAssetFormat
{
    public string[] Extensions => [".shader"];

    public Object? Load(string path, ReadOnlyMemory<byte> content, Type type) => Shader.LoadAsset(path, content, type);
}
