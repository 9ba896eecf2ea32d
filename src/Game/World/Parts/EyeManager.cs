using Engine;

namespace HalvornComponent.Rumtime;

/// <summary>
/// Updates the view direction and the light direction in the material of an eye. The material must use the shader "Objects/Eye".
/// </summary>
public sealed class EyeManager : Component
{
    static readonly int eyeLightDirection = Shader.PropertyToID("_EyeLightDirection");
    static readonly int facing = Shader.PropertyToID("_fNormal");
    static readonly int frontNormal = Shader.PropertyToID("_frontNormalW");
    static readonly int depthId = Shader.PropertyToID("_depth");
    static readonly int radiusId = Shader.PropertyToID("_Radius");
    static readonly int refraction = Shader.PropertyToID("_IOR");

    readonly List<Material?> materials = [];
    Renderer[] eyes = [];
    Vector3 fNormal;

    /// <summary>
    /// The material of the eye. Renderers below this object that use it get their own copies, because other characters may use
    /// the same material and look in another direction.
    /// </summary>
    public Material? mat;

    /// <summary>The transform whose forward direction is the direction of the light.</summary>
    public Transform? EyeLightDir;

    /// <summary>The transform whose forward direction is the view direction of the eye.</summary>
    public Transform? AimEye_M;

    public float gizmoSize = 0.2f;

    public float depth = 1f;

    /// <summary>The radius of the iris in texture coordinates.</summary>
    public float Radius = 0.098f;

    /// <summary>The ratio of the refractive indices of the air and the eye's surface.</summary>
    public float IOR = 0.58f;

    public override void Start() =>
        eyes = Array.FindAll(
            sceneObject.GetComponentsInChildren<Renderer>(),
            renderer => Array.Exists(renderer.sharedMaterials, IsEye)
        );

    public override void Update()
    {
        if (!mat.Exists())
            return;
        fNormal = -(AimEye_M.Exists() ? AimEye_M.forward : Vector3.forward);
        materials.Clear();
        materials.Add(mat);
        foreach (Renderer eye in eyes)
            if (eye.Exists())
                eye.GetMaterials(materials);
        foreach (Material? material in materials)
            if (IsEye(material))
                UpdateMaterial(material!);
    }

    public override void OnApplicationQuit()
    {
        fNormal = Vector3.back;
        if (mat.Exists())
            mat.SetVector(frontNormal, new(fNormal, 0f));
    }

    /// <summary>
    /// Returns whether a material is the eye material or a copy of it. Copies contain the name of the original material.
    /// </summary>
    bool IsEye(Material? material) =>
        material.Exists() && mat.Exists() && material.shader == mat.shader && material.name.Contains(mat.name);

    void UpdateMaterial(Material material)
    {
        if (EyeLightDir.Exists())
            material.SetVector(eyeLightDirection, new(-EyeLightDir.forward, 0f));
        material.SetVector(facing, new(fNormal, 0f));
        material.SetFloat(depthId, depth);
        material.SetFloat(radiusId, Radius);
        material.SetFloat(refraction, IOR);
    }
}
