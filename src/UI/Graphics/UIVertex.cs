using System.Runtime.InteropServices;

namespace Engine.UI;

/// <summary>A vertex of an element, in the element's local space.</summary>
[ScriptApi]
[StructLayout(LayoutKind.Sequential)]
public struct UIVertex
{
    public Vector3 position;

    /// <summary>The sRGB color as four bytes, with red in the lowest one. Use <see cref="Color.ToRgba32"/>.</summary>
    public uint color;

    /// <summary>The coordinates in the element's texture.</summary>
    public Vector4 uv0;

    /// <summary>Additional data for materials, for example the position of an icon in a text.</summary>
    public Vector4 uv1;
}
