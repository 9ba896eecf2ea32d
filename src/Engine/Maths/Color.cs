using System.Globalization;
using System.Runtime.InteropServices;

namespace Engine;

/// <summary>
/// A color with red, green, blue and alpha channels. The range is 0 to 1; values above 1 are brighter than white.
/// </summary>
[ScriptApi]
[StructLayout(LayoutKind.Sequential)]
public struct Color(float r, float g, float b, float a = 1f) : IEquatable<Color>
{
    public float r = r;
    public float g = g;
    public float b = b;
    public float a = a;

    public static Color white => new(1f, 1f, 1f);
    public static Color black => new(0f, 0f, 0f);
    public static Color clear => default;
    public static Color gray => new(0.5f, 0.5f, 0.5f);
    public static Color red => new(1f, 0f, 0f);
    public static Color green => new(0f, 1f, 0f);
    public static Color blue => new(0f, 0f, 1f);
    public static Color yellow => new(1f, 0.92156863f, 0.015686275f);
    public static Color cyan => new(0f, 1f, 1f);
    public static Color magenta => new(1f, 0f, 1f);

    public readonly Color linear => new(Mathf.GammaToLinear(r), Mathf.GammaToLinear(g), Mathf.GammaToLinear(b), a);
    public readonly Color gamma => new(Mathf.LinearToGamma(r), Mathf.LinearToGamma(g), Mathf.LinearToGamma(b), a);

    public static Color Lerp(Color x, Color y, float t) => x + (y - x) * Mathf.Clamp01(t);

    /// <summary>
    /// Returns the channels as 8-bit values, with red in the lowest byte. Values are clamped, and halves are rounded to the
    /// nearest even number.
    /// </summary>
    public readonly uint ToRgba32() => ToByte(r) | ToByte(g) << 8 | ToByte(b) << 16 | ToByte(a) << 24;

    /// <summary>Returns red, green and blue as six upper-case hexadecimal digits.</summary>
    public readonly string ToHex() => $"{ToByte(r):X2}{ToByte(g):X2}{ToByte(b):X2}";

    /// <summary>
    /// Parses "#RRGGBB", "#RRGGBBAA", the short forms "#RGB" and "#RGBA", or the name of a color. Returns false if the text is
    /// invalid; the color is then white.
    /// </summary>
    public static bool TryParse(string text, out Color color)
    {
        if (ColorNames.All.TryGetValue(text, out uint rgba))
        {
            color = FromRgba(rgba);
            return true;
        }
        color = white;
        if (text.Length is 4 or 5 && text[0] == '#')
            text = "#" + string.Concat(text.Skip(1).Select(digit => new string(digit, 2)));
        if (text.Length is not (7 or 9) || text[0] != '#')
            return false;
        if (!uint.TryParse(text.AsSpan(1), NumberStyles.AllowHexSpecifier, CultureInfo.InvariantCulture, out rgba))
            return false;
        color = FromRgba(text.Length == 9 ? rgba : rgba << 8 | 0xFF);
        return true;
    }

    static Color FromRgba(uint rgba) =>
        new((rgba >> 24) / 255f, (rgba >> 16 & 0xFF) / 255f, (rgba >> 8 & 0xFF) / 255f, (rgba & 0xFF) / 255f);

    static uint ToByte(float channel) => (uint)MathF.Round(Mathf.Clamp01(channel) * 255f);

    public static Color operator +(Color x, Color y) => new(x.r + y.r, x.g + y.g, x.b + y.b, x.a + y.a);

    public static Color operator -(Color x, Color y) => new(x.r - y.r, x.g - y.g, x.b - y.b, x.a - y.a);

    public static Color operator *(Color x, Color y) => new(x.r * y.r, x.g * y.g, x.b * y.b, x.a * y.a);

    public static Color operator *(Color x, float y) => new(x.r * y, x.g * y, x.b * y, x.a * y);

    public static Color operator /(Color x, float y) => new(x.r / y, x.g / y, x.b / y, x.a / y);

    public static implicit operator Vector4(Color c) => new(c.r, c.g, c.b, c.a);

    public static implicit operator Color(Vector4 v) => new(v.x, v.y, v.z, v.w);

    public static bool operator ==(Color x, Color y) => (Vector4)x == (Vector4)y;

    public static bool operator !=(Color x, Color y) => !(x == y);

    public readonly bool Equals(Color other) => r.Equals(other.r) && g.Equals(other.g) && b.Equals(other.b) && a.Equals(other.a);

    public override readonly bool Equals(object? other) => other is Color c && Equals(c);

    public override readonly int GetHashCode() => HashCode.Combine(r, g, b, a);

    public override readonly string ToString() =>
        string.Create(CultureInfo.InvariantCulture, $"RGBA({r:F3}, {g:F3}, {b:F3}, {a:F3})");
}
