using Engine;

namespace VoskPallad;

/// <summary>Has the atlas in which pictures of the UI are packed while the game runs. Scripts switch it on and choose its size.</summary>
[ScriptApi]
public sealed class TextureAtlasManager : Component
{
    const string Root = "MainUIRoot";

    public static int atlasSize = 1024;

    static TextureAtlas? _textureAtlas;
    static TextureAtlasManager? _instance;

    public RenderTextureFormat textureFormat = RenderTextureFormat.ARGB32;

    public static bool UseDynamicTexture { get; set; }

    /// <summary>The one of the scene; without one it is made.</summary>
    public static TextureAtlasManager instance
    {
        get
        {
            if (!_instance.Exists())
                _instance = SceneObject.FindComponent<TextureAtlasManager>();
            return _instance ??= (SceneObject.Find(Root) ?? MakeRoot()).AddComponent<TextureAtlasManager>();
        }
    }

    public TextureAtlas textureAtlas => Current ?? (_textureAtlas = new(atlasSize, textureFormat));

    /// <summary>The atlas, if there is one.</summary>
    internal static TextureAtlas? Current => _textureAtlas is { IsDestroyed: false } ? _textureAtlas : null;

    public static bool IsUsingDynamicTexture() => UseDynamicTexture && DeviceInfo.supportsCopyTexture;

    /// <summary>For the next atlas; the one that is there keeps its size.</summary>
    public static void SetTextureAtlas(int size) => atlasSize = size;

    public static void UsingDynamicTexture(bool flag, int size)
    {
        Release();
        UseDynamicTexture = flag;
        if (flag)
            atlasSize = size;
    }

    /// <summary>Gives up the atlas. The elements that it had pictures for are empty until they get new ones.</summary>
    public static void Release()
    {
        TextureUtil.Release();
        _textureAtlas?.Destroy();
        _textureAtlas = null;
        Destroy(_instance);
        _instance = null;
    }

    /// <summary>Screens may stay when another scene comes, and their pictures with them.</summary>
    static SceneObject MakeRoot()
    {
        var made = new SceneObject(Root);
        DontDestroyOnLoad(made);
        return made;
    }

    [NoVAzaviz]
    public void NewSubTexture(
        SubTextureAgent? agent,
        string path,
        Texture? texture,
        int width,
        int height,
        Action<TextureAtlas, RectInt>? onSuccess
    ) => textureAtlas.NewSubTexture(agent, path, texture, width, height, onSuccess);

    public override void OnCreate()
    {
        if (_instance.Exists() && _instance != this)
        {
            Debug.LogWarning("TextureAtlasManager已存在，请勿重复创建!");
            Destroy(this);
        }
        else
            _instance = this;
    }

    public override void OnDestroy()
    {
        if (_instance == this)
            Release();
    }
}
