using System.Runtime.InteropServices;

namespace Engine.UI;

/// <summary>A corner of what an element draws, in the element's own space.</summary>
[ScriptApi]
[StructLayout(LayoutKind.Sequential)]
public struct UIVertex
{
    public Vector3 position;

    /// <summary>Four bytes as seen on the screen, red lowest: what <see cref="Color.ToRgba32"/> gives.</summary>
    public uint color;

    /// <summary>Where the corner lies in the element's texture.</summary>
    public Vector4 uv0;

    /// <summary>For materials that read more: the icon in a text, for one.</summary>
    public Vector4 uv1;
}
