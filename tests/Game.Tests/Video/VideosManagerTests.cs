/*
 * Tests VideosManager, which plays one clip at a time on the object registered last. A RawImage on
 * that object receives the picture; without one, the main camera's overlay does. Preparation takes
 * several frames, so the tests run frames until a state is reached. The registration is static, so
 * each test ends with ClearRegister to keep its object from reaching the next test.
 */
using Engine;
using Engine.Sound;
using Engine.UI;
using Engine.Video;
using EngineTests.Rendering;

namespace GameTests.Video;

public sealed class VideosManagerTests : DrawingTest
{
    [Fact]
    public void RegisteredImageShowsClipAndItsReplacement()
    {
        SoundOutput.IsManual = true;
        // Nothing is registered yet. Missing arguments and a missing target are reported as
        // problems instead of throwing.
        VideosManager.PlaySingleVideo(null, null);
        Assert.Equal("clip is null", TakeProblem());
        VideosManager.PauseSingleVideo();
        Assert.Equal("img is null", TakeProblem());

        var screen = new SceneObject("Screen");
        RawImage image = screen.AddComponent<RawImage>();
        VideoPlayer player = screen.AddComponent<VideoPlayer>();
        VideosManager.ObjectRegister(screen, null, null);
        int endCount = 0;
        player.endReached += _ => endCount++;
        var (wideClip, tallClip) = (TestVideoClips.CreateClip(64, 32), TestVideoClips.CreateClip(32, 64));

        VideosManager.PlaySingleVideo(wideClip, new() { tartget = VideoTarget.RenderTexture });
        // Another object is registered before this clip is ready.
        RawImage other = new SceneObject("Other").AddComponent<RawImage>();
        // The running request stays bound to the object that was registered when it was made, so
        // the new object gets no texture.
        VideosManager.ObjectRegister(other.sceneObject, null, null);
        RunFramesUntil(() => player.isPlaying);
        Assert.Null(other.texture);
        VideosManager.ObjectRegister(screen, null, null);
        Assert.Equal((64, 32), (image.texture!.width, image.texture.height));
        Texture previousTexture = image.texture;
        VideosManager.PlaySingleVideo(tallClip, null);
        // The old picture stays until the replacement is ready, so the image does not go blank in
        // between.
        Assert.Same(previousTexture, image.texture);
        RunFramesUntil(() => player.isPlaying);
        Assert.Equal((32, 64), (image.texture!.width, image.texture.height));
        Assert.Same(tallClip, player.clip);
        // Each check advances the time by a further 0.02 seconds, so the 0.4 second clip reaches
        // its end after a limited number of rounds.
        RunFramesUntil(() =>
        {
            Frame.Run(0.02);
            return endCount > 0;
        });
        Assert.Equal(1, endCount);
        VideosManager.ClearRegister();
    }

    [Fact]
    public void VideoPausedDuringPreparationDoesNotStart()
    {
        SoundOutput.IsManual = true;
        VideoPlayer player = new SceneObject("Screen").AddComponent<VideoPlayer>();
        VideosManager.ObjectRegister(player.sceneObject, null, null);
        VideosManager.PlaySingleVideo(TestVideoClips.CreateClip(64, 32), null);
        // The pause arrives before the clip is prepared and must cancel the pending start. An
        // explicit Play still works afterwards.
        VideosManager.PauseSingleVideo();
        RunFramesUntil(() => player.isPrepared);
        Assert.False(player.isPlaying);
        player.Play();
        Assert.True(player.isPlaying);
        VideosManager.ClearRegister();
    }

    [Fact]
    public void CameraOverlayIsRemovedWhenVideoStops()
    {
        SoundOutput.IsManual = true;
        Camera camera = new SceneObject("Camera").AddComponent<Camera>();
        camera.tag = "MainCamera";
        var screen = new SceneObject("Screen");
        // The object has no RawImage, so the clip is shown on the camera tagged MainCamera.
        screen.AddComponent<VideoPlayer>();
        VideosManager.ObjectRegister(screen, null, null);
        VideoClip clip = TestVideoClips.CreateClip(64, 32);

        VideosManager.PlaySingleVideo(clip, null);
        RunFramesUntil(() => camera.overlay.Exists());
        // Hiding the object removes the overlay at once, and showing it again during playback
        // restores it without waiting for a frame.
        screen.SetActive(false);
        Assert.Null(camera.overlay);
        screen.SetActive(true);
        Assert.NotNull(camera.overlay);
        // Another scene was loaded in the meantime.
        Engine.Object.DestroyImmediate(camera.sceneObject);
        camera = new SceneObject("Camera") { tag = "MainCamera" }.AddComponent<Camera>();
        RunFramesUntil(() => camera.overlay.Exists());
        VideosManager.PlaySingleVideo(clip, null);
        // A new request clears the overlay immediately. It returns when the clip is prepared
        // again.
        Assert.Null(camera.overlay);
        RunFramesUntil(() => camera.overlay.Exists());
        RunFramesUntil(() =>
        {
            Frame.Run(0.02);
            return !screen.GetComponent<VideoPlayer>()!.isPlaying;
        });
        // The clip has ended, so reactivating the object must not bring the overlay back.
        screen.SetActive(false);
        screen.SetActive(true);
        Assert.Null(camera.overlay);
        VideosManager.ClearRegister();
    }
}
