using Engine;

namespace HalvornComponent.Rumtime;

/// <summary>Tells the material of an eye, with the shader "Objects/Eye", where it looks and where the light comes from.</summary>
public sealed class EyeManager : Component
{
    static readonly int eyeLightDirection = Shader.PropertyToID("_EyeLightDirection");
    static readonly int facing = Shader.PropertyToID("_fNormal");
    static readonly int frontNormal = Shader.PropertyToID("_frontNormalW");
    static readonly int depthId = Shader.PropertyToID("_depth");
    static readonly int radiusId = Shader.PropertyToID("_Radius");
    static readonly int refraction = Shader.PropertyToID("_IOR");

    Vector3 fNormal;

    public Material? mat;

    /// <summary>The light shines where this looks.</summary>
    public Transform? EyeLightDir;

    /// <summary>The eye looks where this does.</summary>
    public Transform? AimEye_M;

    public float gizmoSize = 0.2f;

    /// <summary>How deep the iris lies, and how large it is.</summary>
    public float depth = 1f;
    public float Radius = 0.098f;

    /// <summary>How much the eye bends the light.</summary>
    public float IOR = 0.58f;

    public override void Update()
    {
        if (!mat.Exists())
            return;
        if (EyeLightDir.Exists())
            mat.SetVector(eyeLightDirection, new(-EyeLightDir.forward, 0f));
        fNormal = -(AimEye_M.Exists() ? AimEye_M.forward : Vector3.forward);
        mat.SetVector(facing, new(fNormal, 0f));
        mat.SetFloat(depthId, depth);
        mat.SetFloat(radiusId, Radius);
        mat.SetFloat(refraction, IOR);
    }

    public override void OnApplicationQuit()
    {
        fNormal = Vector3.back;
        if (mat.Exists())
            mat.SetVector(frontNormal, new(fNormal, 0f));
    }
}
