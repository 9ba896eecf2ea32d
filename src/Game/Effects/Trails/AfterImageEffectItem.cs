using Engine;

namespace VoskEngine;

/// <summary>A still picture of one mesh that a figure has left behind. It owns its mesh and its material.</summary>
public sealed class AfterImageEffectItem(Mesh _Mesh, Matrix4x4 _Matrix, Material _Mat)
{
    static readonly int opacity = Shader.PropertyToID("_Opacity");

    readonly Mesh mesh = _Mesh;
    readonly Matrix4x4 matrix = _Matrix;
    readonly Material mat = _Mat;
    float age;

    /// <summary>How much of the fading is behind it.</summary>
    public float fadeLerp { get; private set; }
    public float alpha { get; private set; } = 1f;

    /// <summary>It has not faded out yet.</summary>
    public bool isValid { get; private set; } = true;

    /// <summary>Lets it grow older; false when it has faded out.</summary>
    public bool Update(float deltaTime, float lifeTime, float invFadeTime)
    {
        if (!isValid)
            return false;
        age += deltaTime;
        if (age < lifeTime)
            return true;
        fadeLerp = (age - lifeTime) * invFadeTime;
        alpha = Mathf.Clamp01(1f - fadeLerp);
        // Without a time to fade it is no number at the very moment.
        if (alpha > 0f)
            mat.SetFloat(opacity, alpha);
        else
            Free();
        return isValid;
    }

    /// <summary>Has it drawn in this frame, by every camera that sees the layer.</summary>
    public void Draw(int layer)
    {
        if (!isValid)
            return;
        for (int part = 0; part < mesh.subMeshCount; part++)
            Graphics.DrawMesh(mesh, matrix, mat, layer, part);
    }

    public void Free()
    {
        isValid = false;
        Engine.Object.Destroy(mesh);
        Engine.Object.Destroy(mat);
    }
}
