using System.Diagnostics;
using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using Silk.NET.OpenGL;

namespace Engine.Rendering;

/// <summary>
/// Logs OpenGL errors in debug builds. The driver reports them synchronously, so that the log can contain the stack trace of the
/// faulty call. Performance hints and notifications are ignored.
/// </summary>
static unsafe class DebugOutput
{
    const int MaxStackFrames = 16;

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
        // Shader compile errors are already logged by ProgramCompiler with the correct file names.
        if ((GLEnum)source is GLEnum.DebugSourceShaderCompiler)
            return;
        var callers = new StackTrace(1, true).ToString().Split('\n').Take(MaxStackFrames);
        Debug.LogError($"OpenGL: {Marshal.PtrToStringUTF8((nint)message, length)}\n{string.Join('\n', callers)}");
    }
}
