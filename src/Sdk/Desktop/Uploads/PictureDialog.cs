using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using QSDK;
using SDL;
using static SDL.SDL3;

namespace Sdk.Desktop;

/// <summary>The desktop's file dialog for selecting an image.</summary>
static unsafe class PictureDialog
{
    /// <summary>The filter for image files. It is never freed, because SDL reads it while a dialog is open.</summary>
    static readonly SDL_DialogFileFilter* pictures = MakeFilter();

    static SDL_DialogFileFilter* MakeFilter()
    {
        var filter = (SDL_DialogFileFilter*)NativeMemory.Alloc((nuint)sizeof(SDL_DialogFileFilter));
        filter->name = (byte*)Marshal.StringToCoTaskMemUTF8("Pictures");
        filter->pattern = (byte*)Marshal.StringToCoTaskMemUTF8("png;jpg;jpeg;webp;gif;bmp");
        return filter;
    }

    /// <summary>Shows the dialog and returns the path of the selected file. Must be called on the main thread.</summary>
    public static Task<string> Choose()
    {
        var chosen = new TaskCompletionSource<string>(TaskCreationOptions.RunContinuationsAsynchronously);
        SDL_ShowOpenFileDialog(&Take, GCHandle.ToIntPtr(GCHandle.Alloc(chosen)), null, pictures, 1, (byte*)null, false);
        return chosen.Task;
    }

    /// <param name="files">
    /// Null if no dialog can be shown. If the player closed the dialog, there is no file or the first name is empty.
    /// </param>
    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static void Take(nint userData, byte** files, int filter)
    {
        var handle = GCHandle.FromIntPtr(userData);
        var chosen = (TaskCompletionSource<string>)handle.Target!;
        handle.Free();
        if (files == null)
            chosen.SetException(
                new Refusal(ErrorCode.MediaUploadUnsupportedDevice, $"Cannot show a file dialog: {SDL_GetError()}")
            );
        else if (*files == null || **files == 0)
            chosen.SetException(new Refusal(ErrorCode.MediaUploadLocalAccessCancelled, "No image was selected."));
        else
            chosen.SetResult(Marshal.PtrToStringUTF8((nint)(*files))!);
    }
}
