using Ambrix.AssetBundles;
using Engine;
using Engine.UI;
using VoskPallad;

namespace GameTests.Extensions;

public sealed class ShownAssetTests : UITest
{
    readonly PackedAssets assets = new(
        ("Assets/Package/a/picture.texture", Picture(3)),
        ("Assets/Package/b/picture.texture", Picture(5)),
        ("Assets/Package/c/fur.json", """{"Engine.Material":{"shader":"shaders/UI/Default.shader"}}"""u8.ToArray())
    );

    public override void Dispose()
    {
        base.Dispose();
        assets.Dispose();
    }

    /// <summary>An asset stays loaded while an element shows it, and is unloaded afterwards.</summary>
    [Fact]
    public void TheNewestWishIsShown()
    {
        Image image = Add<Image>(0f, 0f, 10f, 10f);
        RawImage raw = Add<RawImage>(0f, 0f, 10f, 10f);
        foreach (string path in (string[])["a/picture.texture", "b/picture.texture"])
        {
            image.SetImageWithPath(path);
            raw.PackTexture(path);
        }
        // A load that started earlier may also finish later.
        AssetOperationHandle early = AssetSystem.LoadAssetSync("b/picture.texture", typeof(Texture2D));
        Assert.Equal(5, image.sprite?.texture.width);
        early.Release();
        PackedAssets.RunUntil(() => raw.texture is not null && AssetSystem.GetAllProvider().Length == 0);
        Unload();
        Assert.Equal((5, 5, 5), (image.sprite!.texture.width, raw.texture!.width, raw.GetTexture2D()!.width));
        Assert.True(raw.texture.Exists());
        Assert.Equal(1, AssetSystem.GetLoaderCount());

        Engine.Object.DestroyImmediate(image.sceneObject);
        raw.texture = null;
        raw.SetImageWithPath("nowhere.texture");
        PackedAssets.RunUntil(() => AssetSystem.GetAllProvider().Length == 0);
        Assert.Contains("nowhere", TakeProblem());
    }

    [Fact]
    public void APictureGivenMeanwhileStaysAndACopyWaitsToo()
    {
        var own = new Texture2D(1, 1);
        RawImage given = Add<RawImage>(0f, 0f, 10f, 10f),
            emptied = Add<RawImage>(0f, 0f, 10f, 10f),
            waiting = Add<RawImage>(0f, 0f, 10f, 10f);
        Image image = Add<Image>(0f, 0f, 10f, 10f);
        foreach (RawImage raw in (RawImage[])[given, emptied, waiting])
            raw.SetImageWithPath("a/picture.texture");
        image.SetImageWithPath("a/picture.texture");
        given.texture = own;
        emptied.texture = null;
        image.sprite = null;
        RawImage copy = Engine.Object.Instantiate(waiting.sceneObject, waiting.transform.parent).GetComponent<RawImage>()!,
            copyOfEmptied = Engine.Object.Instantiate(emptied.sceneObject, waiting.transform.parent).GetComponent<RawImage>()!;
        PackedAssets.RunUntil(() => waiting.texture is not null && AssetSystem.GetAllProvider().Length == 0);
        Assert.Equal([own, null, waiting.texture, null], [given.texture, emptied.texture, copy.texture, copyOfEmptied.texture]);
        Assert.Null(image.sprite);
    }

    [Fact]
    public void AFigureGetsAnotherMaterial()
    {
        SkinnedMeshRenderer figure = new SceneObject("Figure").AddComponent<SkinnedMeshRenderer>();
        Material skin = new(Shader.Find("UI/Default")!),
            cloth = new(skin);
        figure.sharedMaterials = [skin, cloth];
        Assert.Equal(2, figure.AddMeterial("c/fur.json"));
        PackedAssets.RunUntil(() => figure.sharedMaterials.Length == 3 && AssetSystem.GetAllProvider().Length == 0);
        Unload();
        Assert.Equal("fur", figure.sharedMaterials[2]!.name);
        Assert.True(figure.sharedMaterials[2].Exists());
        figure.RemoveMeterial(3);
        figure.RemoveMeterial(0);
        Assert.Equal(["fur"], figure.sharedMaterials.Skip(1).Select(material => material!.name));
        Assert.Throws<ArgumentOutOfRangeException>(() => figure.RemoveMeterial(-1));

        // An effect may end before its material is loaded.
        figure.RemoveMeterial(figure.AddMeterial("c/fur.json"));
        PackedAssets.RunUntil(() => AssetSystem.GetAllProvider().Length == 0);
        Assert.Equal(2, figure.sharedMaterials.Length);
    }

    static void Unload()
    {
        AssetSystem.UnloadUnusedAssets();
        AssetSystem.UpdatePoll();
        Frame.Run(0.0);
    }

    static byte[] Picture(int size) => StoredFile.Write(new Texture2D(size, size));
}
