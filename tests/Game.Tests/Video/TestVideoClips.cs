/*
 * Encodes a plain clip with ffmpeg at 25 frames per second, ten frames in all, and reads its bytes
 * before the temporary folder is disposed on return.
 */
using Engine;
using Engine.Video;
using Tests;

namespace GameTests.Video;

static class TestVideoClips
{
    /// <summary>Creates a green video clip that lasts 0.4 seconds.</summary>
    public static VideoClip CreateClip(int width, int height)
    {
        using var folder = new TempDirectory();
        string path = folder["clip.mp4"];
        Ffmpeg.CreateFile(path, "-f", "lavfi", "-i", $"color=green:s={width}x{height}:r=25:d=0.4", "-pix_fmt", "yuv420p");
        return (VideoClip)AssetFormats.Load(path, File.ReadAllBytes(path), typeof(VideoClip))!;
    }
}
