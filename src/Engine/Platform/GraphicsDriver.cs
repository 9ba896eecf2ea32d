using System.Runtime.InteropServices;

namespace Engine.Platform;

/// <summary>The name, vendor and version that the graphics driver reports.</summary>
public sealed record GraphicsDriver(string Name, string Vendor, string Version)
{
    const int GLVendor = 0x1F00;
    const int GLRenderer = 0x1F01;
    const int GLVersion = 0x1F02;

    /// <summary>
    /// Gets whether the CPU draws the frames, because there is no graphics card. The driver is then Mesa's "llvmpipe".
    /// </summary>
    public bool IsSoftware => Name.Contains("llvmpipe", StringComparison.OrdinalIgnoreCase);

    internal static unsafe GraphicsDriver Read(nint getString)
    {
        var getText = (delegate* unmanaged<int, nint>)getString;
        return new(GetText(GLRenderer), GetText(GLVendor), GetText(GLVersion));

        string GetText(int name) => Marshal.PtrToStringUTF8(getText(name)) ?? "";
    }
}
