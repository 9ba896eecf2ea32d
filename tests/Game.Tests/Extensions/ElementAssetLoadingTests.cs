/*
 * Checks that images and renderers which get their assets by path show the right one, keep it
 * loaded and let go of it later. The files come from a small set of packed assets, and loads run
 * asynchronously, so tests change elements while loads are pending and then run frames until no
 * provider is left. Textures are told apart by their width, 3 or 5.
 */
using Ambrix.AssetBundles;
using Engine;
using Engine.UI;
using VoskPallad;

namespace GameTests.Extensions;

public sealed class ElementAssetLoadingTests : UITest
{
    readonly PackedAssets assets = new(
        ("Assets/Package/a/picture.texture", CreateTextureFile(3)),
        ("Assets/Package/b/picture.texture", CreateTextureFile(5)),
        ("Assets/Package/c/fur.json", """{"Engine.Material":{"shader":"shaders/UI/Default.shader"}}"""u8.ToArray())
    );

    /// <summary>
    /// The base class cleans up first, while the packed assets still exist.
    /// </summary>
    public override void Dispose()
    {
        base.Dispose();
        assets.Dispose();
    }

    /// <summary>An asset stays loaded while an element shows it, and is unloaded afterwards.</summary>
    [Fact]
    public void ElementShowsLastRequestedAsset()
    {
        Image image = Add<Image>(0f, 0f, 10f, 10f);
        RawImage raw = Add<RawImage>(0f, 0f, 10f, 10f);
        // Both elements request a and then b without waiting, so only b, with its width of 5, may
        // remain.
        foreach (string path in (string[])["a/picture.texture", "b/picture.texture"])
        {
            image.SetImageWithPath(path);
            raw.PackTexture(path);
        }
        // A load that started earlier may also finish later.
        AssetOperationHandle earlyLoad = AssetSystem.LoadAssetSync("b/picture.texture", typeof(Texture2D));
        Assert.Equal(5, image.sprite?.texture.width);
        // The test gives up its own handle, so that from here on only the elements can keep the
        // texture loaded.
        earlyLoad.Release();
        PackedAssets.RunUntil(() => raw.texture is not null && AssetSystem.GetAllProvider().Length == 0);
        UnloadUnusedAssets();
        Assert.Equal((5, 5, 5), (image.sprite!.texture.width, raw.texture!.width, raw.GetTexture2D()!.width));
        Assert.True(raw.texture.Exists());
        // Only the loader of b is left. The texture of a was replaced and must have been unloaded.
        Assert.Equal(1, AssetSystem.GetLoaderCount());

        Engine.Object.DestroyImmediate(image.sceneObject);
        raw.texture = null;
        raw.SetImageWithPath("nowhere.texture");
        PackedAssets.RunUntil(() => AssetSystem.GetAllProvider().Length == 0);
        // A missing file must not leave the load hanging. It is reported as a problem that names
        // the path.
        Assert.Contains("nowhere", TakeProblem());
    }

    [Fact]
    public void TextureAssignedDuringLoadIsKept()
    {
        var assignedTexture = new Texture2D(1, 1);
        RawImage assignedImage = Add<RawImage>(0f, 0f, 10f, 10f),
            clearedImage = Add<RawImage>(0f, 0f, 10f, 10f),
            loadingImage = Add<RawImage>(0f, 0f, 10f, 10f);
        Image image = Add<Image>(0f, 0f, 10f, 10f);
        foreach (RawImage raw in (RawImage[])[assignedImage, clearedImage, loadingImage])
            raw.SetImageWithPath("a/picture.texture");
        image.SetImageWithPath("a/picture.texture");
        assignedImage.texture = assignedTexture;
        // Assigning null is a decision as well: the result of the pending load must not fill the
        // element again.
        clearedImage.texture = null;
        image.sprite = null;
        // The copies are made while the load is pending. The copy of the loading image must
        // receive the texture too, and the copy of the cleared one must stay empty.
        RawImage copy =
                Engine.Object.Instantiate(loadingImage.sceneObject, loadingImage.transform.parent).GetComponent<RawImage>()!,
            copyOfClearedImage =
                Engine.Object.Instantiate(clearedImage.sceneObject, loadingImage.transform.parent).GetComponent<RawImage>()!;
        PackedAssets.RunUntil(() => loadingImage.texture is not null && AssetSystem.GetAllProvider().Length == 0);
        Assert.Equal(
            [assignedTexture, null, loadingImage.texture, null],
            [assignedImage.texture, clearedImage.texture, copy.texture, copyOfClearedImage.texture]
        );
        Assert.Null(image.sprite);
    }

    [Fact]
    public void MaterialIsAddedAndRemovedByPath()
    {
        SkinnedMeshRenderer renderer = new SceneObject("Figure").AddComponent<SkinnedMeshRenderer>();
        Material skin = new(Shader.Find("UI/Default")!),
            cloth = new(skin);
        renderer.sharedMaterials = [skin, cloth];
        // The index of the future slot is returned at once, although the material is added only
        // when it has loaded.
        Assert.Equal(2, renderer.AddMeterial("c/fur.json"));
        PackedAssets.RunUntil(() => renderer.sharedMaterials.Length == 3 && AssetSystem.GetAllProvider().Length == 0);
        UnloadUnusedAssets();
        Assert.Equal("fur", renderer.sharedMaterials[2]!.name);
        Assert.True(renderer.sharedMaterials[2].Exists());
        // An index past the end is ignored, while -1 throws below. Removing index 0 then moves the
        // others down, so fur is at index 1.
        renderer.RemoveMeterial(3);
        renderer.RemoveMeterial(0);
        Assert.Equal(["fur"], renderer.sharedMaterials.Skip(1).Select(material => material!.name));
        Assert.Throws<ArgumentOutOfRangeException>(() => renderer.RemoveMeterial(-1));

        // An effect may end before its material is loaded.
        renderer.RemoveMeterial(renderer.AddMeterial("c/fur.json"));
        PackedAssets.RunUntil(() => AssetSystem.GetAllProvider().Length == 0);
        Assert.Equal(2, renderer.sharedMaterials.Length);
    }

    /// <summary>
    /// Needs all three steps: the request to unload, a poll of the asset system, and a frame that
    /// takes no time, so that pending work is done before the caller asserts.
    /// </summary>
    static void UnloadUnusedAssets()
    {
        AssetSystem.UnloadUnusedAssets();
        AssetSystem.UpdatePoll();
        Frame.Run(0.0);
    }

    static byte[] CreateTextureFile(int size) => StoredFile.Write(new Texture2D(size, size));
}
