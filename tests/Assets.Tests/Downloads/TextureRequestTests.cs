/*
 * Serves encoded images from a local server and checks what a texture request makes of them. One
 * test decodes a valid and an invalid image through DownloadSprite, the other sends the same
 * request again from its own completion handler.
 */
using Ambrix.AssetBundles;
using Engine;
using Tests;

namespace Assets.Tests.Downloads;

/// <summary>Tests images that scripts download directly, such as those of news.</summary>
public sealed class TextureRequestTests : DeviceTest
{
    [Fact]
    public void DownloadedImageIsReturnedAsSprite()
    {
        var texture = new Texture2D(3, 2);
        texture.SetPixel(2, 1, Color.red);
        Sprite sprite = DownloadSprite(texture.EncodeToPNG())!;
        Assert.Equal((new Rect(0, 0, 3, 2), Vector2.zero), (sprite.rect, sprite.pivot));
        Assert.Equal(Color.red, sprite.texture.GetPixel(2, 1));
        // Bytes that are no image still complete the request, with null as the result.
        Assert.Null(DownloadSprite("no image"u8.ToArray()));
    }

    [Fact]
    public void RequestResentInCallbackReturnsNewTexture()
    {
        // The widths 3 and 5 tell the two responses apart, so a texture left over from the first
        // would show up as a second 3.
        byte[][] images = [.. new[] { 3, 5 }.Select(width => new Texture2D(width, 2).EncodeToPNG())];
        int requestCount = 0;
        using var server = new FileServer(_ => images[requestCount++]);
        var request = new WebGetRequest(server.GetUrl("a.png"));
        var widths = new List<int>();
        request.Completed += OnCompleted;
        request.SendTextureRequest(60);
        RunUntil(() => widths.Count == 2);
        Assert.Equal([3, 5], widths);

        void OnCompleted(WebRequestBase _)
        {
            widths.Add(request.GetTexure()!.texture.width);
            // The server has only two images, so the handler must not send a third request.
            if (widths.Count == 2)
                return;
            request.Dispose();
            request.SendTextureRequest(60);
            request.Completed += OnCompleted;
        }
    }

    static Sprite? DownloadSprite(byte[] content)
    {
        using var server = new FileServer(_ => content);
        var request = new WebGetRequest(server.GetUrl("a.png"));
        Assert.Null(request.GetTexure());
        request.SendTextureRequest(60);
        RunUntil(request.IsDone);
        Assert.Same(request.GetTexure(), request.GetTexure());
        return request.GetTexure();
    }
}
