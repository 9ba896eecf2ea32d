using Engine;

namespace VoskEngine;

/// <summary>A static copy of a mesh that a character leaves behind. The item owns the mesh and the material.</summary>
public sealed class AfterImageEffectItem(Mesh _Mesh, Matrix4x4 _Matrix, Material _Mat)
{
    static readonly int opacityProperty = Shader.PropertyToID("_Opacity");

    readonly Mesh mesh = _Mesh;
    readonly Matrix4x4 matrix = _Matrix;
    readonly Material material = _Mat;
    float age;

    /// <summary>Gets the progress of the fade-out, from 0 to 1.</summary>
    public float fadeLerp { get; private set; }
    public float alpha { get; private set; } = 1f;

    /// <summary>Gets whether the item is still visible.</summary>
    public bool isValid { get; private set; } = true;

    /// <summary>Updates the age and the opacity. Returns false when the item has faded out.</summary>
    public bool Update(float deltaTime, float lifeTime, float invFadeTime)
    {
        if (!isValid)
            return false;
        age += deltaTime;
        if (age < lifeTime)
            return true;
        fadeLerp = (age - lifeTime) * invFadeTime;
        alpha = Mathf.Clamp01(1f - fadeLerp);
        if (alpha <= 0f)
            Free();
        else
            material.SetFloat(opacityProperty, alpha);
        return isValid;
    }

    /// <summary>Draws the item in the current frame, in all cameras that render the layer.</summary>
    public void Draw(int layer)
    {
        if (!isValid)
            return;
        for (int subMesh = 0; subMesh < mesh.subMeshCount; subMesh++)
            Graphics.DrawMesh(mesh, matrix, material, layer, subMesh);
    }

    public void Free()
    {
        isValid = false;
        Engine.Object.Destroy(mesh);
        Engine.Object.Destroy(material);
    }
}
