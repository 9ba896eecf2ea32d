/*
 * Checks the whole path from source file to loaded asset. Each test writes content files, then
 * calls PackAndStart, then loads by path, so a file written after that call would not be in the
 * bundles. The first test covers one asset of each kind and the references of a material. The
 * second compares the objects that different ways of loading return.
 */
using System.Text;
using Ambrix.AssetBundles;
using Engine;

namespace Assets.Tests.Loading;

/// <summary>
/// Tests that all asset types can be packed and loaded, including their references to assets in other bundles.
/// </summary>
public sealed class AssetTypeTests : DeviceTest
{
    [Fact]
    public void AllAssetTypesArePackedAndLoaded()
    {
        var texture = new Texture2D(2, 2);
        texture.SetPixel(1, 1, Color.red);
        Write("textures/brick.texture", StoredFile.Write(texture));
        Write("textures/dot.png", texture.EncodeToPNG());
        Write("meshes/corner.mesh", StoredFile.Write(new Mesh { vertices = [new(0, 0, 0), new(0, 2, 0), new(1, 0, 0)] }));
        Write("shaders/Plain.shader", Encoding.UTF8.GetBytes(File.ReadAllText(ContentFolder.GetPath("shaders/Copy.shader"))));
        // The shader is referenced with its extension and the texture without it, although the
        // texture is stored as brick.texture, so both forms of a reference must resolve.
        Write(
            "materials/wall.json",
            """
            {"Engine.Material":{"shader":"Assets/Package/shaders/Plain.shader",
                                "values":{"_MainTex":"Assets/Package/textures/brick"}}}
            """u8
        );
        Write("templates/lamp.json", """{"name":"lamp","children":[{"name":"bulb"}]}"""u8);
        // These bytes are not real audio. The sound is loaded as a TextAsset, which must return
        // them unchanged.
        Write("sounds/step.ogg", [1, 2, 3]);
        PackAndStart();

        Material material = Load<Material>("materials/wall.json");
        Assert.Equal(Color.red, ((Texture2D)material.GetTexture("_MainTex")!).GetPixel(1, 1));
        Assert.True(material.shader.isSupported);
        Assert.Equal(Color.red, Load<Texture2D>("textures/dot.png").GetPixel(1, 1));
        Assert.Equal(3, Load<Mesh>("meshes/corner.mesh").vertexCount);
        Assert.Equal("bulb", Load<SceneObject>("templates/lamp.json").transform.GetChild(0).name);
        Assert.Equal([1, 2, 3], Load<TextAsset>("sounds/step.ogg").bytes);

        AssetSystem.WarmUpAllShader("shader");
        // The lookup uses the name that the loaded shader reports, not its path.
        Assert.Equal(material.shader.name, AssetSystem.FindShader(material.shader.name)!.name);
        Assert.Null(AssetSystem.FindShader("unknown"));
    }

    /// <summary>Scripts can load an asset in four ways. The first call opens the bundle.</summary>
    [Theory]
    [InlineData(0)]
    [InlineData(1)]
    [InlineData(2)]
    [InlineData(3)]
    public void AllLoadMethodsReturnSameAsset(int firstLoader)
    {
        // This shader lies outside Assets/Package, so Write can't be used. It is packed in a
        // bundle named after the file itself, whereas the rock's bundle is named after its
        // directory.
        byte[] text = File.ReadAllBytes(ContentFolder.GetPath("shaders/Copy.shader"));
        Folder.WriteFile("content/shaders/Objects/Plain.shader", text);
        Write("stones/pebble.json", Encoding.UTF8.GetBytes(Rock.Text(1)));
        PackAndStart();

        var openBundles = new List<AssetBundle>();
        // Opens a bundle directly at its offset in the store, without AssetSystem. Each call opens
        // it once more, so the list keeps every instance for unloading at the end.
        AssetBundle Open(string bundle)
        {
            string hash = Patches._localPatchManifest.FindBundle(bundle)!.Hash;
            openBundles.Add(AssetBundle.LoadFromFile(Patches._VFS!.GetStorePath(), (ulong)Patches._VFS.TryGetFileOffset(hash))!);
            return openBundles[^1];
        }
        Func<string, Type, Engine.Object?>[] loaders =
        [
            Resources.Load,
            (name, type) => AssetSystem.LoadAssetSync(name, type).AssetObject,
            (name, type) =>
                Open(type == typeof(Rock) ? "Assets/Package/stones" : "shaders/Objects/Plain.shader").LoadAsset(name, type),
            (name, type) => type == typeof(Shader) ? Shader.Find(name) : Resources.Load(name, type),
        ];
        foreach (
            var (names, type) in new[]
            {
                (new[] { "stones/pebble.json", "stones/pebble" }, typeof(Rock)),
                (["Objects/Plain", "shaders/Objects/Plain.shader", "shaders/Objects/Plain"], typeof(Shader)),
            }
        )
        {
            // The chosen loader goes first, then all four are tried with each name: 2 × 4 = 8
            // comparisons for the rock and 3 × 4 = 12 for the shader. Assert.Same requires one
            // shared object, not equal copies.
            var asset = loaders[firstLoader](names[0], type);
            Assert.NotNull(asset);
            foreach (string name in names)
                Assert.All(loaders, load => Assert.Same(asset, load(name, type)));
        }
        openBundles.ForEach(bundle => bundle.Unload(true));
    }

    void Write(string path, ReadOnlySpan<byte> content) => Folder.WriteFile("content/Assets/Package/" + path, content);

    static T Load<T>(string path)
        where T : Engine.Object => (T)AssetSystem.LoadAssetSync(path, typeof(T)).AssetObject!;
}
