/*
 * Packs two images of different size and color from one atlas directory and finds them again by
 * path. AtlasInformation turns an image path into a sprite name and an atlas name, which then lead
 * to the atlas and its sprite. The shared instance is destroyed at the end, so that it does not
 * outlive the test.
 */
using Ambrix.AssetBundles;
using Engine;

namespace Assets.Tests;

public sealed class AtlasInformationTests : AssetTest
{
    [Fact]
    public void ImagesAreFoundInPackedAtlas()
    {
        WriteImage("red", 40, 30, Color.red);
        WriteImage("blue", 16, 60, Color.blue);
        Folder.WriteFile("content/Assets/Package/ui/alone.png", CreatePng(4, 4, Color.white));
        PackAndStart();
        AtlasInformation atlases = AtlasInformation.instance;
        foreach (
            var (name, size, color) in new[] { ("red", new Vector2(40f, 30f), Color.red), ("blue", new(16f, 60f), Color.blue) }
        )
        {
            string[] location = atlases.GetInfo($"ui/atlases/menu/{name}.png")!;
            Assert.Equal([name, "menu"], location);
            SpriteAtlas atlas = Resources.Load<SpriteAtlas>("UI/ImageTexturePacker/" + location[1])!;
            Sprite sprite = atlas.GetSprite(location[0])!;
            // The sprite must keep the size of its source image, such as 40 × 30 for red, without
            // the repeated border.
            Assert.Equal(size, sprite.rect.size);
            // The border pixels of a sprite are repeated around it.
            Assert.Equal(color, sprite.texture.GetPixel((int)sprite.rect.xMin - 1, (int)sprite.rect.yMax));
            Assert.Null(atlas.GetSprite("green"));
        }
        // This image was packed too, but it lies outside the atlas directory.
        Assert.Null(atlases.GetInfo("ui/alone.png"));
        atlases.Destroy();
        // After Destroy, the next access creates a new instance, which must also accept the full
        // path.
        Assert.NotSame(atlases, AtlasInformation.instance);
        Assert.NotNull(AtlasInformation.instance.GetInfo("Assets/Package/ui/atlases/menu/red.png"));
        AtlasInformation.instance.Destroy();
    }

    void WriteImage(string name, int width, int height, Color color) =>
        Folder.WriteFile($"content/Assets/Package/ui/atlases/menu/{name}.png", CreatePng(width, height, color));

    static byte[] CreatePng(int width, int height, Color color)
    {
        var texture = new Texture2D(width, height);
        texture.SetPixels([.. Enumerable.Repeat(color, width * height)]);
        return texture.EncodeToPNG();
    }
}
