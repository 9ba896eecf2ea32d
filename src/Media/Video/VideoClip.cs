using System.ComponentModel;
using System.Runtime.InteropServices;
using Engine;
using Engine.Video;
using Microsoft.Win32.SafeHandles;

[assembly: Feature(typeof(ClipFormat))]

namespace Engine.Video;

/// <summary>
/// A video clip with its sound. The decoder needs a file in which it can seek, but clips are loaded from bundles. The content is
/// therefore copied to an anonymous file in memory.
/// </summary>
[ScriptApi]
public sealed partial class VideoClip : NativeObject
{
    public static readonly string[] Extensions = [".mp4", ".webm", ".mkv", ".mov"];

    const uint CloseInChildren = 1;

    readonly Task<ClipInfo?> infoTask;

    internal VideoClip(string path, ReadOnlySpan<byte> content)
    {
        int descriptor = memfd_create("video clip", CloseInChildren);
        if (descriptor < 0)
            throw new Win32Exception();
        FileHandle = new(descriptor, ownsHandle: true);
        RandomAccess.Write(FileHandle, content, 0);
        // Read the properties in the background, because scripts usually request the size shortly after loading.
        infoTask = Task.Run(() => ClipInfo.Read(path, FileHandle));
    }

    /// <summary>Gets the width in pixels, or 0 if the clip cannot be read.</summary>
    public int width => Info?.Width ?? 0;
    public int height => Info?.Height ?? 0;

    /// <summary>Gets the duration in seconds, or 0 if the clip cannot be read.</summary>
    public double length => Info?.Length ?? 0.0;

    /// <summary>Gets the properties of the clip, or null if it cannot be read. Waits until they are available.</summary>
    internal ClipInfo? Info => infoTask.Result;

    internal bool IsInfoAvailable => infoTask.IsCompleted;

    internal SafeFileHandle FileHandle { get; }

    protected override void FreeNative() => FileHandle.Dispose();

    [LibraryImport("libc", StringMarshalling = StringMarshalling.Utf8, SetLastError = true)]
    private static partial int memfd_create(string name, uint flags);
}

sealed class ClipFormat : IAssetFormat
{
    public string[] Extensions => VideoClip.Extensions;

    public Object? Load(string path, ReadOnlyMemory<byte> content, Type type) =>
        type.IsAssignableFrom(typeof(VideoClip)) ? new VideoClip(path, content.Span) : null;
}
