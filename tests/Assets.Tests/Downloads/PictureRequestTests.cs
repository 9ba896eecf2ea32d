/*
 * Sends an encoded image through a texture request and checks that it comes back as a sprite with
 * the same size and pixels.
 */
using Ambrix.AssetBundles;
using Engine;
using Tests;

namespace Assets.Tests.Downloads;

/// <summary>Pictures that scripts fetch for themselves, such as those of news.</summary>
public sealed class PictureRequestTests : DeviceTest
{
    [Fact]
    public void APictureArrivesAsASprite()
    {
        var picture = new Texture2D(3, 2);
        picture.SetPixel(2, 1, Color.red);
        var sprite = Fetch(picture.EncodeToPNG())!;
        Assert.Equal((new Rect(0, 0, 3, 2), Vector2.zero), (sprite.rect, sprite.pivot));
        Assert.Equal(Color.red, sprite.texture.GetPixel(2, 1));
        // Bytes that are no image still complete the request, but yield null.
        Assert.Null(Fetch("no picture"u8.ToArray()));
    }

    static Sprite? Fetch(byte[] content)
    {
        using var server = new FileServer(_ => content);
        var request = new WebGetRequest(server.UrlOf("a.png"));
        Assert.Null(request.GetTexure());
        request.SendTextureRequest(60);
        RunUntil(request.IsDone);
        // Repeated calls must return the same object and not build a new sprite each time.
        Assert.Same(request.GetTexure(), request.GetTexure());
        return request.GetTexure();
    }
}
