using System.Diagnostics;
using Engine;
using Engine.Sound;
using Engine.UI;
using Engine.Video;
using EngineTests.Rendering;

namespace GameTests.Video;

public sealed class VideosManagerTests : DrawingTest
{
    [Fact]
    public void AClipIsShownByTheImageOfItsObjectAndAnotherOneTakesItsPlace()
    {
        SoundOutput.IsManual = true;
        VideosManager.PlaySingleVideo(null, null);
        Assert.Equal("clip is null", TakeProblem());
        VideosManager.PauseSingleVideo();
        Assert.Equal("img is null", TakeProblem());

        var screen = new SceneObject("Screen");
        var image = screen.AddComponent<RawImage>();
        var player = screen.AddComponent<VideoPlayer>();
        VideosManager.ObjectRegister(screen, null, null);
        int ends = 0;
        player.endReached += _ => ends++;
        var (wide, high) = (MakeClip(64, 32), MakeClip(32, 64));

        VideosManager.PlaySingleVideo(wide, new() { tartget = VideoTarget.RenderTexture });
        FramesUntil(() => player.isPlaying);
        Assert.Equal((64, 32), (image.texture!.width, image.texture.height));
        VideosManager.PlaySingleVideo(high, null);
        Assert.Null(image.texture);
        FramesUntil(() => player.isPlaying);
        Assert.Equal((32, 64), (image.texture!.width, image.texture.height));
        Assert.Same(high, player.clip);
        FramesUntil(() =>
        {
            Frame.Run(0.02);
            return ends > 0;
        });
        Assert.Equal(1, ends);
        VideosManager.ClearRegister();
    }

    static VideoClip MakeClip(int width, int height)
    {
        string path = Path.Combine(Path.GetTempPath(), $"clip-{Guid.NewGuid()}.mp4");
        string source = $"color=green:s={width}x{height}:r=25:d=0.4";
        using var process = Process.Start(
            "ffmpeg",
            ["-nostdin", "-v", "error", "-y", "-f", "lavfi", "-i", source, "-pix_fmt", "yuv420p", path]
        );
        process.WaitForExit();
        byte[] content = File.ReadAllBytes(path);
        File.Delete(path);
        return (VideoClip)AssetFormats.Load(path, content, typeof(VideoClip))!;
    }
}
