using System.Diagnostics;
using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using Silk.NET.OpenGL;

namespace Engine.Rendering;

/// <summary>
/// In debug builds the driver reports while the faulty call still runs, so that the log can name the code that made it.
/// Hints about speed and the like are left out.
/// </summary>
static unsafe class DebugOutput
{
    const int FramesShown = 16;

    [Conditional("DEBUG")]
    public static void Start()
    {
        Device.Gl.Enable(EnableCap.DebugOutput);
        Device.Gl.Enable(EnableCap.DebugOutputSynchronous);
        var callback = (delegate* unmanaged[Cdecl]<uint, uint, uint, uint, int, byte*, void*, void>)&Receive;
        ((delegate* unmanaged[Cdecl]<void*, void*, void>)Device.Gl.Context.GetProcAddress("glDebugMessageCallback"))(
            callback,
            null
        );
    }

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static void Receive(uint source, uint type, uint id, uint severity, int length, byte* message, void* _)
    {
        if ((GLEnum)severity is GLEnum.DebugSeverityNotification or GLEnum.DebugSeverityLow)
            return;
        if ((GLEnum)type is GLEnum.DebugTypePerformance or GLEnum.DebugTypePushGroup or GLEnum.DebugTypePopGroup)
            return;
        // Compilers report through their own logs, with the right file names.
        if ((GLEnum)source is GLEnum.DebugSourceShaderCompiler)
            return;
        var callers = new StackTrace(1, true).ToString().Split('\n').Take(FramesShown);
        Debug.LogError($"OpenGL: {Marshal.PtrToStringUTF8((nint)message, length)}\n{string.Join('\n', callers)}");
    }
}
