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
        RawImage image = screen.AddComponent<RawImage>();
        VideoPlayer player = screen.AddComponent<VideoPlayer>();
        VideosManager.ObjectRegister(screen, null, null);
        int ends = 0;
        player.endReached += _ => ends++;
        var (wide, high) = (Clips.Make(64, 32), Clips.Make(32, 64));

        VideosManager.PlaySingleVideo(wide, new() { tartget = VideoTarget.RenderTexture });
        // Another object is registered before this clip is ready.
        RawImage other = new SceneObject("Other").AddComponent<RawImage>();
        VideosManager.ObjectRegister(other.sceneObject, null, null);
        FramesUntil(() => player.isPlaying);
        Assert.Null(other.texture);
        VideosManager.ObjectRegister(screen, null, null);
        Assert.Equal((64, 32), (image.texture!.width, image.texture.height));
        Texture last = image.texture;
        VideosManager.PlaySingleVideo(high, null);
        Assert.Same(last, image.texture);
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

    [Fact]
    public void OneThatIsPausedBeforeItIsReadyDoesNotBegin()
    {
        SoundOutput.IsManual = true;
        VideoPlayer player = new SceneObject("Screen").AddComponent<VideoPlayer>();
        VideosManager.ObjectRegister(player.sceneObject, null, null);
        VideosManager.PlaySingleVideo(Clips.Make(64, 32), null);
        VideosManager.PauseSingleVideo();
        FramesUntil(() => player.isPrepared);
        Assert.False(player.isPlaying);
        player.Play();
        Assert.True(player.isPlaying);
        VideosManager.ClearRegister();
    }

    [Fact]
    public void AFilmLeavesTheCameraWhenItsObjectIsSwitchedOffOrAnotherOneIsPrepared()
    {
        SoundOutput.IsManual = true;
        Camera camera = new SceneObject("Camera").AddComponent<Camera>();
        camera.tag = "MainCamera";
        var screen = new SceneObject("Screen");
        screen.AddComponent<VideoPlayer>();
        VideosManager.ObjectRegister(screen, null, null);
        VideoClip clip = Clips.Make(64, 32);

        VideosManager.PlaySingleVideo(clip, null);
        FramesUntil(() => camera.overlay.Exists());
        screen.SetActive(false);
        Assert.Null(camera.overlay);
        screen.SetActive(true);
        Assert.NotNull(camera.overlay);
        // Another scene was loaded in the meantime.
        Engine.Object.DestroyImmediate(camera.sceneObject);
        camera = new SceneObject("Camera") { tag = "MainCamera" }.AddComponent<Camera>();
        FramesUntil(() => camera.overlay.Exists());
        VideosManager.PlaySingleVideo(clip, null);
        Assert.Null(camera.overlay);
        FramesUntil(() => camera.overlay.Exists());
        FramesUntil(() =>
        {
            Frame.Run(0.02);
            return !screen.GetComponent<VideoPlayer>()!.isPlaying;
        });
        screen.SetActive(false);
        screen.SetActive(true);
        Assert.Null(camera.overlay);
        VideosManager.ClearRegister();
    }
}
