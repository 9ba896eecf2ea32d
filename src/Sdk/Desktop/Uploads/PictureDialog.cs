using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using QSDK;
using SDL;
using static SDL.SDL3;

namespace Sdk.Desktop;

/// <summary>The desktop's own dialog for files, with pictures in it.</summary>
static unsafe class PictureDialog
{
    /// <summary>SDL reads it as long as a dialog is open.</summary>
    static readonly SDL_DialogFileFilter* pictures = MakeFilter();

    static SDL_DialogFileFilter* MakeFilter()
    {
        var filter = (SDL_DialogFileFilter*)NativeMemory.Alloc((nuint)sizeof(SDL_DialogFileFilter));
        filter->name = (byte*)Marshal.StringToCoTaskMemUTF8("Pictures");
        filter->pattern = (byte*)Marshal.StringToCoTaskMemUTF8("png;jpg;jpeg;webp;gif;bmp");
        return filter;
    }

    /// <summary>Ends when the player has chosen a file. Has to be called on the main thread.</summary>
    public static Task<string> Choose()
    {
        var chosen = new TaskCompletionSource<string>(TaskCreationOptions.RunContinuationsAsynchronously);
        SDL_ShowOpenFileDialog(&Take, GCHandle.ToIntPtr(GCHandle.Alloc(chosen)), null, pictures, 1, (byte*)null, false);
        return chosen.Task;
    }

    /// <param name="files">Null when there is no dialog; without a file, or with one that has no name, when the player has closed it.</param>
    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static void Take(nint userData, byte** files, int filter)
    {
        var handle = GCHandle.FromIntPtr(userData);
        var chosen = (TaskCompletionSource<string>)handle.Target!;
        handle.Free();
        if (files == null)
            chosen.SetException(
                new Refusal(ErrorCode.MediaUploadUnsupportedDevice, $"Nothing here shows dialogs: {SDL_GetError()}")
            );
        else if (*files == null || **files == 0)
            chosen.SetException(new Refusal(ErrorCode.MediaUploadLocalAccessCancelled, "No picture was chosen."));
        else
            chosen.SetResult(Marshal.PtrToStringUTF8((nint)(*files))!);
    }
}
