using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using System.Runtime.Intrinsics;

namespace Engine;

/// <summary>
/// A 4x4 matrix for column vectors. m12 is the element in row 1 and column 2, and (a * b) * v applies b first. The matrix is
/// stored by columns, as the GPU expects. Projection matrices have a depth range from -1 to 1.
/// </summary>
[ScriptApi]
[StructLayout(LayoutKind.Sequential)]
public struct Matrix4x4 : IEquatable<Matrix4x4>
{
    public float m00,
        m10,
        m20,
        m30;
    public float m01,
        m11,
        m21,
        m31;
    public float m02,
        m12,
        m22,
        m32;
    public float m03,
        m13,
        m23,
        m33;

    public Matrix4x4(Vector4 column0, Vector4 column1, Vector4 column2, Vector4 column3)
    {
        this[0] = column0;
        this[1] = column1;
        this[2] = column2;
        this[3] = column3;
    }

    public static Matrix4x4 identity =>
        new()
        {
            m00 = 1f,
            m11 = 1f,
            m22 = 1f,
            m33 = 1f,
        };
    public static Matrix4x4 zero => default;

    public Vector4 this[int column]
    {
        readonly get => GetColumn(column);
        set => SetColumn(column, value);
    }

    public float this[int row, int column]
    {
        readonly get => Unsafe.Add(ref Unsafe.AsRef(in m00), GetElementIndex(row, column));
        set => Unsafe.Add(ref m00, GetElementIndex(row, column)) = value;
    }

    static int GetElementIndex(int row, int column) =>
        (uint)row < 4 && (uint)column < 4
            ? column * 4 + row
            : throw new IndexOutOfRangeException($"no element ({row}, {column})");

    public readonly Vector4 GetColumn(int column) => new(this[0, column], this[1, column], this[2, column], this[3, column]);

    public readonly Vector4 GetRow(int row) => new(this[row, 0], this[row, 1], this[row, 2], this[row, 3]);

    public void SetColumn(int column, Vector4 value)
    {
        this[0, column] = value.x;
        this[1, column] = value.y;
        this[2, column] = value.z;
        this[3, column] = value.w;
    }

    public void SetRow(int row, Vector4 value)
    {
        this[row, 0] = value.x;
        this[row, 1] = value.y;
        this[row, 2] = value.z;
        this[row, 3] = value.w;
    }

    public readonly Matrix4x4 transpose => new(GetRow(0), GetRow(1), GetRow(2), GetRow(3));

    /// <summary>Gets the inverse matrix. All elements are 0 if the matrix cannot be inverted.</summary>
    public readonly Matrix4x4 inverse =>
        System.Numerics.Matrix4x4.Invert(Numerics, out var result)
            ? Unsafe.BitCast<System.Numerics.Matrix4x4, Matrix4x4>(result)
            : default;

    /// <summary>
    /// Gets the same 16 numbers as a .NET matrix. That matrix is for row vectors and therefore the transpose of this one, so its
    /// products have the reverse operand order.
    /// </summary>
    readonly System.Numerics.Matrix4x4 Numerics => Unsafe.BitCast<Matrix4x4, System.Numerics.Matrix4x4>(this);

    /// <summary>Gets the rotation without the scale. If the matrix mirrors, the x axis counts as the mirrored one.</summary>
    public readonly Quaternion rotation =>
        Quaternion.FromAxes(
            ((Vector3)GetColumn(0)).normalized * Handedness,
            ((Vector3)GetColumn(1)).normalized,
            ((Vector3)GetColumn(2)).normalized
        );

    /// <summary>Gets the scale along each axis. The x component is negative if the matrix mirrors.</summary>
    public readonly Vector3 lossyScale =>
        new(((Vector3)GetColumn(0)).magnitude * Handedness, ((Vector3)GetColumn(1)).magnitude, ((Vector3)GetColumn(2)).magnitude);

    readonly float Handedness => Vector3.Dot(Vector3.Cross(GetColumn(0), GetColumn(1)), GetColumn(2)) < 0f ? -1f : 1f;

    public static Matrix4x4 Translate(Vector3 v) => identity with { m03 = v.x, m13 = v.y, m23 = v.z };

    public static Matrix4x4 Scale(Vector3 v) =>
        new()
        {
            m00 = v.x,
            m11 = v.y,
            m22 = v.z,
            m33 = 1f,
        };

    public static Matrix4x4 Rotate(Quaternion q) => TRS(default, q, Vector3.one);

    /// <summary>
    /// Creates a matrix with a single 64-byte write. If it were written in parts, a read that follows immediately would stall the
    /// CPU.
    /// </summary>
    static Matrix4x4 FromColumns(Vector128<float> c0, Vector128<float> c1, Vector128<float> c2, Vector128<float> c3) =>
        Unsafe.BitCast<Vector512<float>, Matrix4x4>(Vector512.Create(Vector256.Create(c0, c1), Vector256.Create(c2, c3)));

    /// <summary>Returns a transform that scales, then rotates, then translates.</summary>
    public static Matrix4x4 TRS(Vector3 position, Quaternion q, Vector3 scale)
    {
        float x = q.x * 2f,
            y = q.y * 2f,
            z = q.z * 2f;
        float xx = q.x * x,
            yy = q.y * y,
            zz = q.z * z;
        float xy = q.x * y,
            xz = q.x * z,
            yz = q.y * z;
        float wx = q.w * x,
            wy = q.w * y,
            wz = q.w * z;
        return FromColumns(
            Vector128.Create(1f - (yy + zz), xy + wz, xz - wy, 0f) * scale.x,
            Vector128.Create(xy - wz, 1f - (xx + zz), yz + wx, 0f) * scale.y,
            Vector128.Create(xz + wy, yz - wx, 1f - (xx + yy), 0f) * scale.z,
            Vector128.Create(position.x, position.y, position.z, 1f)
        );
    }

    /// <summary>
    /// Returns the transform of an object at <paramref name="from"/> whose +z axis points to <paramref name="to"/>.
    /// </summary>
    public static Matrix4x4 LookAt(Vector3 from, Vector3 to, Vector3 up) =>
        TRS(from, Quaternion.LookRotation(to - from, up), Vector3.one);

    /// <summary>
    /// Returns a perspective projection for a view space that looks along -z. The field of view is vertical and in degrees.
    /// </summary>
    public static Matrix4x4 Perspective(float fieldOfView, float aspect, float near, float far)
    {
        double scale = 1.0 / Math.Tan(fieldOfView * Math.PI / 360.0);
        double depth = (double)far - near;
        return new()
        {
            m00 = (float)(scale / aspect),
            m11 = (float)scale,
            m22 = (float)(-((double)far + near) / depth),
            m23 = (float)(-2.0 * far * near / depth),
            m32 = -1f,
        };
    }

    public static Matrix4x4 Ortho(float left, float right, float bottom, float top, float near, float far) =>
        new()
        {
            m00 = 2f / (right - left),
            m11 = 2f / (top - bottom),
            m22 = -2f / (far - near),
            m03 = -(right + left) / (right - left),
            m13 = -(top + bottom) / (top - bottom),
            m23 = -(far + near) / (far - near),
            m33 = 1f,
        };

    /// <summary>Transforms a point and divides the result by w.</summary>
    public readonly Vector3 MultiplyPoint(Vector3 p)
    {
        float w = m30 * p.x + m31 * p.y + m32 * p.z + m33;
        return MultiplyPoint3x4(p) / w;
    }

    /// <summary>Transforms a point without the division by w, for matrices that contain no projection.</summary>
    public readonly Vector3 MultiplyPoint3x4(Vector3 p) =>
        new(
            m00 * p.x + m01 * p.y + m02 * p.z + m03,
            m10 * p.x + m11 * p.y + m12 * p.z + m13,
            m20 * p.x + m21 * p.y + m22 * p.z + m23
        );

    /// <summary>Transforms a direction: applies rotation and scale, but no translation.</summary>
    public readonly Vector3 MultiplyVector(Vector3 v) =>
        new(m00 * v.x + m01 * v.y + m02 * v.z, m10 * v.x + m11 * v.y + m12 * v.z, m20 * v.x + m21 * v.y + m22 * v.z);

    public static Matrix4x4 operator *(in Matrix4x4 a, in Matrix4x4 b)
    {
        System.Numerics.Matrix4x4 product = b.Numerics * a.Numerics;
        return FromColumns(product.X.AsVector128(), product.Y.AsVector128(), product.Z.AsVector128(), product.W.AsVector128());
    }

    public static Vector4 operator *(in Matrix4x4 m, Vector4 v) =>
        new(
            m.m00 * v.x + m.m01 * v.y + m.m02 * v.z + m.m03 * v.w,
            m.m10 * v.x + m.m11 * v.y + m.m12 * v.z + m.m13 * v.w,
            m.m20 * v.x + m.m21 * v.y + m.m22 * v.z + m.m23 * v.w,
            m.m30 * v.x + m.m31 * v.y + m.m32 * v.z + m.m33 * v.w
        );

    public static bool operator ==(in Matrix4x4 a, in Matrix4x4 b) => a.Equals(b);

    public static bool operator !=(in Matrix4x4 a, in Matrix4x4 b) => !a.Equals(b);

    public readonly bool Equals(Matrix4x4 other) => Numerics.Equals(other.Numerics);

    public override readonly bool Equals(object? other) => other is Matrix4x4 m && Equals(m);

    public override readonly int GetHashCode() => Numerics.GetHashCode();

    public override readonly string ToString() => $"{GetRow(0)} {GetRow(1)} {GetRow(2)} {GetRow(3)}";
}
