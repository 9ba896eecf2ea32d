using System.ComponentModel;
using System.Runtime.InteropServices;
using Engine;
using Engine.Video;
using Microsoft.Win32.SafeHandles;

[assembly: Feature(typeof(ClipFormat))]

namespace Engine.Video;

/// <summary>
/// A film with its sound. It comes out of a bundle, but the program that decodes it needs a file in which it can seek: this one lies in
/// memory and has no name.
/// </summary>
[ScriptApi]
public sealed partial class VideoClip : NativeObject
{
    public static readonly string[] Extensions = [".mp4", ".webm", ".mkv", ".mov"];

    const uint CloseInChildren = 1;

    readonly Task<ClipInfo?> info;

    internal VideoClip(string path, ReadOnlySpan<byte> content)
    {
        int descriptor = memfd_create("video clip", CloseInChildren);
        if (descriptor < 0)
            throw new Win32Exception();
        File = new(descriptor, ownsHandle: true);
        RandomAccess.Write(File, content, 0);
        // Who loads a clip asks for its size a little later.
        info = Task.Run(() => ClipInfo.Read(path, File));
    }

    /// <summary>In pixels; 0 when the clip cannot be read.</summary>
    public int width => Info?.Width ?? 0;
    public int height => Info?.Height ?? 0;

    /// <summary>In seconds.</summary>
    public double length => Info?.Length ?? 0.0;

    /// <summary>What is known of the clip; null when it cannot be read.</summary>
    internal ClipInfo? Info => info.Result;

    internal bool IsKnown => info.IsCompleted;

    internal SafeFileHandle File { get; }

    protected override void FreeNative() => File.Dispose();

    [LibraryImport("libc", StringMarshalling = StringMarshalling.Utf8, SetLastError = true)]
    private static partial int memfd_create(string name, uint flags);
}

sealed class ClipFormat : IAssetFormat
{
    public string[] Extensions => VideoClip.Extensions;

    public Object? Load(string path, ReadOnlyMemory<byte> content, Type type) =>
        type.IsAssignableFrom(typeof(VideoClip)) ? new VideoClip(path, content.Span) : null;
}
