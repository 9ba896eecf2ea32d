/*
 * Has ffmpeg encode ten frames at 25 per second into a temporary folder and loads the clip from
 * the bytes before the folder is disposed.
 */
using Engine;
using Engine.Video;
using Tests;

namespace GameTests.Video;

static class Clips
{
    /// <summary>A green one of less than half a second.</summary>
    public static VideoClip Make(int width, int height)
    {
        using var folder = new TempFolder();
        string path = folder["clip.mp4"];
        Ffmpeg.Make(path, "-f", "lavfi", "-i", $"color=green:s={width}x{height}:r=25:d=0.4", "-pix_fmt", "yuv420p");
        return (VideoClip)AssetFormats.Load(path, File.ReadAllBytes(path), typeof(VideoClip))!;
    }
}
