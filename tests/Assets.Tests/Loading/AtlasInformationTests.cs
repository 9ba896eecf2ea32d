using Ambrix.AssetBundles;
using Engine;

namespace Assets.Tests;

public sealed class AtlasInformationTests : AssetTest
{
    [Fact]
    public void PicturesAreFoundInTheAtlasThatThePackerHasMade()
    {
        MakePicture("red", 40, 30, Color.red);
        MakePicture("blue", 16, 60, Color.blue);
        Folder.File("content/Assets/Package/ui/alone.png", Picture(4, 4, Color.white));
        PackAndStart();
        AtlasInformation atlases = AtlasInformation.instance;
        foreach (
            var (name, size, color) in new[] { ("red", new Vector2(40f, 30f), Color.red), ("blue", new(16f, 60f), Color.blue) }
        )
        {
            string[] found = atlases.GetInfo($"ui/atlases/menu/{name}.png")!;
            Assert.Equal([name, "menu"], found);
            SpriteAtlas atlas = Resources.Load<SpriteAtlas>("UI/ImageTexturePacker/" + found[1])!;
            Sprite sprite = atlas.GetSprite(found[0])!;
            Assert.Equal(size, sprite.rect.size);
            // The border pixels of a sprite are repeated around it.
            Assert.Equal(color, sprite.texture.GetPixel((int)sprite.rect.xMin - 1, (int)sprite.rect.yMax));
            Assert.Null(atlas.GetSprite("green"));
        }
        Assert.Null(atlases.GetInfo("ui/alone.png"));
        atlases.Destroy();
        Assert.NotSame(atlases, AtlasInformation.instance);
        Assert.NotNull(AtlasInformation.instance.GetInfo("Assets/Package/ui/atlases/menu/red.png"));
        AtlasInformation.instance.Destroy();
    }

    void MakePicture(string name, int width, int height, Color color) =>
        Folder.File($"content/Assets/Package/ui/atlases/menu/{name}.png", Picture(width, height, color));

    static byte[] Picture(int width, int height, Color color)
    {
        var texture = new Texture2D(width, height);
        texture.SetPixels([.. Enumerable.Repeat(color, width * height)]);
        return texture.EncodeToPNG();
    }
}
