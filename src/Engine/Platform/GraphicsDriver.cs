using System.Runtime.InteropServices;

namespace Engine.Platform;

/// <summary>The name, vendor and version that the graphics driver reports.</summary>
public sealed record GraphicsDriver(string Name, string Vendor, string Version)
{
    const int VendorText = 0x1F00;
    const int RendererText = 0x1F01;
    const int VersionText = 0x1F02;

    /// <summary>Gets whether the CPU draws, with Mesa's renderer "llvmpipe", because there is no graphics card.</summary>
    public bool IsSoftware => Name.Contains("llvmpipe", StringComparison.OrdinalIgnoreCase);

    internal static unsafe GraphicsDriver Read(nint getString)
    {
        var read = (delegate* unmanaged<int, nint>)getString;
        return new(Text(RendererText), Text(VendorText), Text(VersionText));

        string Text(int which) => Marshal.PtrToStringUTF8(read(which)) ?? "";
    }
}
