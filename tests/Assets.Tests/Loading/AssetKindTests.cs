/*
 * Writes one source file for each kind of asset, packs them into bundles and loads them back
 * through the asset system. The files lie in separate folders, and the material refers to a shader
 * and a texture in two of them, so loading it also covers references between bundles.
 */
using System.Text;
using Ambrix.AssetBundles;
using Engine;

namespace Assets.Tests.Loading;

/// <summary>Everything that can be packed comes out again as what it was, with what it refers to in other bundles.</summary>
public sealed class AssetKindTests : DeviceTest
{
    [Fact]
    public void EveryKindOfAssetIsPackedAndLoaded()
    {
        var texture = new Texture2D(2, 2);
        // Only this pixel is set, so finding red at (1, 1) later shows that the pixels survived,
        // both in the stored texture and in the PNG.
        texture.SetPixel(1, 1, Color.red);
        Write("textures/brick.texture", StoredFile.Write(texture));
        Write("textures/dot.png", texture.EncodeToPNG());
        Write("meshes/corner.mesh", StoredFile.Write(new Mesh { vertices = [new(0, 0, 0), new(0, 2, 0), new(1, 0, 0)] }));
        Write("shaders/Plain.shader", Encoding.UTF8.GetBytes(File.ReadAllText(ContentFolder.PathOf("shaders/Copy.shader"))));
        // The shader is named with its extension and the texture without it. Both forms must
        // resolve.
        Write(
            "materials/wall.json",
            """
            {"Engine.Material":{"shader":"Assets/Package/shaders/Plain.shader",
                                "values":{"_MainTex":"Assets/Package/textures/brick"}}}
            """u8
        );
        Write("templates/lamp.json", """{"name":"lamp","children":[{"name":"bulb"}]}"""u8);
        Write("sounds/step.ogg", [1, 2, 3]);
        PackAndStart();

        var material = Load<Material>("materials/wall.json");
        Assert.Equal(Color.red, ((Texture2D)material.GetTexture("_MainTex")!).GetPixel(1, 1));
        Assert.True(material.shader.isSupported);
        Assert.Equal(Color.red, Load<Texture2D>("textures/dot.png").GetPixel(1, 1));
        Assert.Equal(3, Load<Mesh>("meshes/corner.mesh").vertexCount);
        Assert.Equal("bulb", Load<SceneObject>("templates/lamp.json").transform.GetChild(0).name);
        // A sound is delivered as a text asset with its raw bytes, so the three bytes need not be
        // valid audio.
        Assert.Equal([1, 2, 3], Load<TextAsset>("sounds/step.ogg").bytes);

        // The shader is found by the name it declares, not by its path, and an unknown name gives
        // null.
        AssetSystem.WarmUpAllShader("shader");
        Assert.Equal(material.shader.name, AssetSystem.FindShader(material.shader.name)!.name);
        Assert.Null(AssetSystem.FindShader("unknown"));
    }

    void Write(string path, ReadOnlySpan<byte> content) => Folder.File("content/Assets/Package/" + path, content);

    static T Load<T>(string path)
        where T : Engine.Object => (T)AssetSystem.LoadAssetSync(path, typeof(T)).AssetObject!;
}
