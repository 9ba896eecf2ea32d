/*
 * Bakes each skybox into a small cubemap when the scene starts, then builds a panel from these
 * previews and selects the first one. The panel calls Select, which changes the sky at once, while
 * the reflections follow in the next RefreshProbe call from Update. The panel shares the
 * component's lifetime: it is shown, hidden and destroyed with it.
 */
using Engine;
using Engine.Rendering;

namespace VOSK.Rendering.GameLight;

/// <summary>
/// Shows a scene with different skyboxes. The screen contains a preview of each skybox, a switch for the sun and a control for
/// the intensity of reflections.
/// </summary>
public sealed class LightDemoController : Component
{
    /// <summary>
    /// The dot product of two rotations is the cosine of half the angle between them, so this value
    /// corresponds to a turn of about 0.16 degrees.
    /// </summary>
    const float RotationTolerance = 0.999999f;

    public Light? sun;
    public ReflectionProbe? reflectionProbe;
    public Material?[] skyboxes = [];

    [NotStored]
    public SkyboxSphere?[] skyboxSpheres = [];

    // The values with which the reflections were last rendered.
    Quaternion probeBakedWithSunRotation = Quaternion.identity;
    /// <summary>
    /// Null until the first refresh, so the skybox selected in Start counts as new and the
    /// reflections are rendered once.
    /// </summary>
    SkyboxSphere? probeBakedWithSkybox;
    SkyboxSphere? selectedSkybox;

    public Shader? skyboxSphereShader;

    /// <summary>The size of a preview in pixels.</summary>
    public float sphereSize = 64f;
    public int cubemapResolution = 64;

    LightDemoPanel? panel;

    public override void Start()
    {
        if (!skyboxSphereShader.Exists())
        {
            DisableWithWarning("no skybox preview shader");
            return;
        }
        skyboxSpheres = new SkyboxSphere?[skyboxes.Length];
        for (int i = 0; i < skyboxes.Length; i++)
        {
            if (skyboxes[i] is not { } sky || !sky.Exists())
            {
                DisableWithWarning("no skybox material specified");
                return;
            }
            skyboxSpheres[i] = new(sky, Bake(sky));
        }
        if (skyboxSpheres.Length == 0)
        {
            enabled = false;
            return;
        }
        // The panel reads skyboxSpheres in its constructor and expects no null entries, so it must
        // be created after the loop.
        panel = new(this, skyboxSphereShader);
        Select(skyboxSpheres[0]!);
        RefreshProbe();
    }

    public override void Update() => RefreshProbe();

    /// <summary>
    /// The panel is null until Start has succeeded.
    /// </summary>
    public override void OnEnable() => panel?.SetActive(true);

    public override void OnDisable() => panel?.SetActive(false);

    public override void OnDestroy()
    {
        panel?.Destroy();
        // Entries are null if Start stopped at a missing material.
        foreach (SkyboxSphere? sphere in skyboxSpheres)
            Destroy(sphere?.cube);
    }

    internal void Select(SkyboxSphere sphere)
    {
        selectedSkybox = sphere;
        SceneLighting.skybox = sphere.skybox;
    }

    void DisableWithWarning(string reason)
    {
        Debug.LogWarning(reason);
        enabled = false;
    }

    /// <summary>Renders a skybox to a small cubemap.</summary>
    Cubemap Bake(Material sky)
    {
        // Inactive, so that the camera renders only when RenderToCubemap is called.
        var cameraObject = new SceneObject("Sky Camera", active: false);
        try
        {
            cameraObject.AddComponent<Skybox>().material = sky;
            Camera camera = cameraObject.AddComponent<Camera>();
            camera.clearFlags = CameraClearFlags.Skybox;
            // An empty mask excludes all layers, which leaves only the sky in the picture.
            camera.cullingMask = default;
            var cube = new Cubemap(cubemapResolution, GraphicsFormat.R8G8B8_SRGB) { name = sky.name };
            camera.RenderToCubemap(cube);
            return cube;
        }
        finally
        {
            DestroyImmediate(cameraObject);
        }
    }

    /// <summary>Updates the reflections if another skybox was selected or the sun was rotated.</summary>
    void RefreshProbe()
    {
        if (!sun.Exists())
            return;
        bool isNewSky = selectedSkybox != probeBakedWithSkybox;
        probeBakedWithSkybox = selectedSkybox;
        Quaternion rotation = sun.transform.rotation;
        // Compares with the last recorded rotation, not with that of the last frame, so that slow
        // turns add up until they pass the tolerance.
        if (Quaternion.Dot(rotation, probeBakedWithSunRotation) <= RotationTolerance)
            probeBakedWithSunRotation = rotation;
        else if (!isNewSky)
            return;
        if (reflectionProbe.Exists() && reflectionProbe.isActiveAndEnabled)
            reflectionProbe.RenderProbe();
    }
}
