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

    readonly List<Material?> materials = [];
    Renderer[] eyes = [];
    Vector3 fNormal;

    /// <summary>
    /// Other figures may have the same one and look elsewhere: renderers below this object that show it get copies of their own.
    /// </summary>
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
                Tell(material!);
    }

    public override void OnApplicationQuit()
    {
        fNormal = Vector3.back;
        if (mat.Exists())
            mat.SetVector(frontNormal, new(fNormal, 0f));
    }

    /// <summary>The copies that renderers have of a material are told by their names. Not every material has one.</summary>
    bool IsEye(Material? material) =>
        material.Exists() && mat.Exists() && material.shader == mat.shader && material.name.Contains(mat.name);

    void Tell(Material material)
    {
        if (EyeLightDir.Exists())
            material.SetVector(eyeLightDirection, new(-EyeLightDir.forward, 0f));
        material.SetVector(facing, new(fNormal, 0f));
        material.SetFloat(depthId, depth);
        material.SetFloat(radiusId, Radius);
        material.SetFloat(refraction, IOR);
    }
}
