using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using QSDK;
using SDL;
using static SDL.SDL3;

namespace Sdk.Desktop;

/// <summary>The desktop's file dialog for selecting an image.</summary>
static unsafe class ImageDialog
{
    /// <summary>The filter for image files. It is never freed, because SDL reads it while a dialog is open.</summary>
    static readonly SDL_DialogFileFilter* imageFilter = CreateFilter();

    static SDL_DialogFileFilter* CreateFilter()
    {
        var filter = (SDL_DialogFileFilter*)NativeMemory.Alloc((nuint)sizeof(SDL_DialogFileFilter));
        filter->name = (byte*)Marshal.StringToCoTaskMemUTF8("Pictures");
        filter->pattern = (byte*)Marshal.StringToCoTaskMemUTF8("png;jpg;jpeg;webp;gif;bmp");
        return filter;
    }

    /// <summary>
    /// Shows the dialog and returns the path of the selected file. The task fails if the player selects no file. Must be called
    /// on the main thread.
    /// </summary>
    public static Task<string> SelectImage()
    {
        var completion = new TaskCompletionSource<string>(TaskCreationOptions.RunContinuationsAsynchronously);
        SDL_ShowOpenFileDialog(
            &OnSelected,
            GCHandle.ToIntPtr(GCHandle.Alloc(completion)),
            null,
            imageFilter,
            1,
            (byte*)null,
            false
        );
        return completion.Task;
    }

    /// <param name="files">
    /// Null if no dialog can be shown. If the player closed the dialog, there is no file or the first name is empty.
    /// </param>
    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static void OnSelected(nint userData, byte** files, int filter)
    {
        var handle = GCHandle.FromIntPtr(userData);
        var completion = (TaskCompletionSource<string>)handle.Target!;
        handle.Free();
        if (files == null)
            completion.SetException(
                new RequestException(ErrorCode.MediaUploadUnsupportedDevice, $"Cannot show a file dialog: {SDL_GetError()}")
            );
        else if (*files == null || **files == 0)
            completion.SetException(new RequestException(ErrorCode.MediaUploadLocalAccessCancelled, "No image was selected."));
        else
            completion.SetResult(Marshal.PtrToStringUTF8((nint)(*files))!);
    }
}
