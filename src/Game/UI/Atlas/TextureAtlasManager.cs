using Engine;

namespace VoskPallad;

/// <summary>Manages the atlas that combines images of the UI at run time. Scripts enable it and set its size.</summary>
[ScriptApi]
public sealed class TextureAtlasManager : Component
{
    const string RootName = "MainUIRoot";

    public static int atlasSize = 1024;

    static TextureAtlas? currentAtlas;
    static TextureAtlasManager? currentManager;

    public RenderTextureFormat textureFormat = RenderTextureFormat.ARGB32;

    public static bool UseDynamicTexture { get; set; }

    /// <summary>Gets the existing manager, or creates one.</summary>
    public static TextureAtlasManager instance
    {
        get
        {
            if (!currentManager.Exists())
                currentManager = SceneObject.FindComponent<TextureAtlasManager>();
            return currentManager ??= (SceneObject.Find(RootName) ?? CreateRoot()).AddComponent<TextureAtlasManager>();
        }
    }

    public TextureAtlas textureAtlas => Current ?? (currentAtlas = new(atlasSize, textureFormat));

    /// <summary>Gets the atlas, or null if none was created yet.</summary>
    internal static TextureAtlas? Current => currentAtlas is { IsDestroyed: false } ? currentAtlas : null;

    public static bool IsUsingDynamicTexture() => UseDynamicTexture && DeviceInfo.supportsCopyTexture;

    /// <summary>Sets the width and height of the next atlas in pixels. An existing atlas keeps its size.</summary>
    public static void SetTextureAtlas(int size) => atlasSize = size;

    public static void UsingDynamicTexture(bool flag, int size)
    {
        Release();
        UseDynamicTexture = flag;
        if (flag)
            atlasSize = size;
    }

    /// <summary>
    /// Destroys the atlas and its manager. Elements that displayed images from the atlas stay empty until they get new ones.
    /// </summary>
    public static void Release()
    {
        TextureUtil.Release();
        currentAtlas?.Destroy();
        currentAtlas = null;
        Destroy(currentManager);
        currentManager = null;
    }

    /// <summary>
    /// Creates an object that survives a change of scenes, because the elements of the UI may survive it as well.
    /// </summary>
    static SceneObject CreateRoot()
    {
        var root = new SceneObject(RootName);
        DontDestroyOnLoad(root);
        return root;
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
        if (currentManager.Exists() && currentManager != this)
        {
            Debug.LogWarning("TextureAtlasManager已存在，请勿重复创建!");
            Destroy(this);
        }
        else
            currentManager = this;
    }

    public override void OnDestroy()
    {
        if (currentManager == this)
            Release();
    }
}
