using Engine;
using Engine.Rendering;

[assembly: Feature(typeof(ShaderFormat))]

namespace Engine;

/// <summary>
/// What a material draws with: passes with tags, fixed state and programs, declared properties and keywords. A shader
/// that does not compile draws in a loud colour and names file and line in the log.
/// </summary>
[ScriptApi]
public sealed class Shader : Object
{
    static readonly NameTable properties = new();
    static readonly NameTable tags = new();

    /// <summary>By their names. Programs are freed when their shader is destroyed, so it stays also while no material uses it.</summary>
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
    /// The shader of that name: a file of the content's shader folder, without its ending. Null when there is none. A
    /// faulty one is there, and loud.
    /// </summary>
    public static Shader? Find(string name) =>
        Resources.LoadAt(ShaderFiles.PathOf(name, ".shader"), typeof(Shader)) as Shader ?? Resources.Load<Shader>(name);

    /// <summary>The number that stands for a property name for the rest of the run; 0 is no property.</summary>
    public static int PropertyToID(string name) => properties.Id(name);

    /// <summary>The number that stands for a tag's name or value.</summary>
    public static int TagToID(string name) => tags.Id(name);

    public int renderQueue { get; }
    public int passCount => Passes.Length;

    /// <summary>False once a part of it has turned out to be faulty.</summary>
    public bool isSupported { get; private set; } = true;

    /// <summary>The value of a pass's tag as an id, 0 when the pass lacks it.</summary>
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

    /// <summary>The GLSL that declares the properties.</summary>
    internal string Declarations { get; }

    /// <summary>Names of the textures that stand in for missing ones, by property.</summary>
    internal Dictionary<int, string> DefaultTextures { get; } = [];

    /// <summary>A pass by its number; for one that does not exist there is a loud one.</summary>
    internal ShaderPass Pass(int number)
    {
        if ((uint)number < (uint)Passes.Length)
            return Passes[number];
        if (isSupported)
            Debug.LogError($"{this} has no pass {number}");
        MarkBroken();
        return Faulty.Passes[0];
    }

    /// <summary>Gives back the programs. Materials that still use the shader make them anew.</summary>
    protected override void TakeApart()
    {
        foreach (ShaderPass pass in Passes)
            pass.Free();
    }

    internal int Tag(int tag) => ownTags.GetValueOrDefault(tag);

    internal void MarkBroken() => isSupported = false;

    /// <summary>What materials draw with that have none.</summary>
    internal static Shader Faulty => field ??= new("Faulty", ShaderText.Faulty()) { isSupported = false };

    internal static Object? LoadAsset(string path, ReadOnlyMemory<byte> content, Type type) =>
        type.IsAssignableFrom(typeof(Shader)) ? Parse(path, ShaderFiles.Lines(path, content)) : null;

    /// <summary>A shader from text.</summary>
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
